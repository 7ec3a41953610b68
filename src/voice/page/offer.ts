// Offers voice billing in the title bar of the Sales page. Its code loads when it is first wanted.
import { type OpenedSale, salesPage } from '../../billing/page/sales-page.ts'
import { addTitleIcon } from '../../frame/page/title-bar.ts'
import { renewed } from '../../toolkit/page/lifetime.ts'
import type { Ear } from './ear.ts'
import { resumes } from './kept.ts'

type Session = ReturnType<typeof import('./session.ts').openSession>

const resumeMs = 180_000
const afterMs = 1500

/**
 * Adds the button for voice billing to the title bar. Turns voice billing on again when it was on before the page loaded anew, after a save or for another
 * bill. `ear` loads the code that hears.
 */
export function offerVoice(ear: () => Promise<Ear>) {
  if (Object.hasOwn(window, '__voiceBillingLoaded')) return
  Object.assign(window, { __voiceBillingLoaded: true })

  let shown: OpenedSale
  let isShown = () => {}
  const aBill = new Promise<void>(done => void (isShown = done))
  let session: Session | undefined
  let opening: Promise<Session> | undefined
  async function open() {
    const [{ openSession }, hears] = await Promise.all([import('./session.ts'), ear(), aBill])
    session = openSession(hears, button)
    session.follow(shown)
    return session
  }
  const use = async (act: (session: Session) => unknown) => act(await (opening ??= open()))
  const button = addTitleIcon({
    id: 'voiceBillingBtn',
    icon: 'bi-mic',
    title: 'Voice billing',
    key: 'Alt+9',
    press: () => void use(({ toggle }) => toggle()),
  })

  salesPage.on(opened => {
    shown = opened
    isShown()
    session?.follow(opened)
  })
  renewed.on(() => session?.renewed())

  const leftAt = Number(resumes.read()) || 0
  resumes.write(null)
  if (Date.now() - leftAt < resumeMs) setTimeout(() => void use(({ start }) => start(true)), afterMs)
}
