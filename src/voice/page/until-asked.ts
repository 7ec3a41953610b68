import { type Message, message } from '../../toolkit/page/ui.ts'

type Said = Pick<Message, 'title' | 'text'>

/** Returns the title and text of a message as one line. */
export const wordsOf = ({ title, text }: Said) => [title, text].filter(Boolean).join(' — ')

/**
 * Waits until an action of the page ends, or until the page asks the user something. Returns the action's result as `ended`, or the question as `asks`. After
 * the user's answer the action goes on. `opens`: the id of a popup that the action opens without asking anything.
 */
export async function untilAsked<Answer>(action: Promise<Answer>, opens = 'accountingModal'): Promise<{ ended: Answer } | { asks: Said }> {
  const heard = new AbortController()
  try {
    return await Promise.race([
      action.then(ended => ({ ended })),
      new Promise<{ asks: Said }>(asked => {
        const stop = message.whenShown(said => asked({ asks: said }))
        heard.signal.addEventListener('abort', stop)
        // Some ask in a pop-up of their own.
        document.addEventListener(
          'shown.bs.modal',
          ({ target }) => {
            const { id } = target as HTMLElement
            const title = (target as HTMLElement).querySelector('.modal-title')?.textContent?.trim()
            if (id !== 'accountingModal' && id !== opens) asked({ asks: { title: title || 'Please answer on the screen', text: '' } })
          },
          { signal: heard.signal },
        )
      }),
    ])
  } finally {
    heard.abort()
  }
}
