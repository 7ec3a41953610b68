// Loads the photos of many visits: only those that come into view, a few at a time, and each once.
import { ask } from '../../toolkit/page/ask.ts'

const atOnce = 3
const NEAR = '300px'

/**
 * Loads the photos of visits when they come into view. Call `startAnew` whenever other visits are shown, then `watch` with each visit's card. In the card, each
 * element for a photo has the photo's id in `data-photo`. `show` must put the loaded photo into that element. `root`: the element in which the cards scroll.
 */
export function photoLoader(root: HTMLElement, show: (element: HTMLElement, image: string) => void) {
  const known = new Map<number, string>()
  let waiting: { id: number; done: (image?: string) => void }[] = []
  let running = 0
  let watcher: IntersectionObserver | undefined

  function pump() {
    while (running < atOnce && waiting.length > 0) {
      const { id, done } = waiting.shift()!
      if (known.has(id)) {
        done(known.get(id))
        continue
      }
      running++
      void ask('beatPhotoGet', { id })
        .then(
          photo => photo?.image,
          () => undefined,
        )
        .then(image => {
          if (image) known.set(id, image)
          running--
          done(image)
          pump()
        })
    }
  }
  /** Returns a photo. Undefined when it can't be read; then the next call asks again. */
  const get = async (id: number) =>
    known.get(id) ??
    new Promise<string | undefined>(done => {
      waiting.push({ id, done })
      pump()
    })
  async function load(element: HTMLElement) {
    const image = await get(Number(element.dataset.photo))
    if (image) show(element, image)
  }

  return {
    get,
    /** Forgets the watched elements, and the photos that are still waiting. */
    startAnew() {
      watcher?.disconnect()
      for (const { done } of waiting.splice(0)) done()
      waiting = []
      watcher = new IntersectionObserver(
        seen => {
          for (const { isIntersecting, target } of seen) {
            if (!isIntersecting) continue
            watcher!.unobserve(target)
            void load(target as HTMLElement)
          }
        },
        { root, rootMargin: NEAR },
      )
    },
    /** Loads the photos within an element as they come into view. */
    watch(within: Element) {
      for (const element of within.querySelectorAll('[data-photo]')) watcher!.observe(element)
    },
  }
}
