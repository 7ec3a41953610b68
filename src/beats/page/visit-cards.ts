// The Visit Summary: figures, and a card for each visit. Cards are built only as they come into view.
import { printPage } from '../../print/page/print-page.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { VisitCard } from '../operations.ts'
import { figuresOf, visitCard } from '../rules/visit-cards.ts'
import { cardsOnPaper } from '../rules/visit-paper.ts'
import { photoLoader } from './photo-loader.ts'

const atOnce = 20
const NEAR = '600px'

/** Returns two functions. `show` draws the figures and cards of visits into the element. `print` prints all visits that are shown, with their photos. */
export function visitCards(into: HTMLElement) {
  let rows: readonly VisitCard[] = []
  let built = 0
  into.innerHTML = html`<div class="visit-figures"></div><div class="visit-list"></div><p class="muted" id="moreVisits">Loading more…</p>`.text
  const [figures, list, more] = [the('.visit-figures', into), the('.visit-list', into), the('#moreVisits', into)]
  const photos = photoLoader(into, (element, image) => {
    element.style.backgroundImage = `url(${image})`
  })
  const thumbnail = (id: number, says: string) => html`<button type="button" tabindex="-1" class="thumbnail" data-photo="${id}" aria-label="${says}"></button>`

  function build() {
    const from = built
    built = Math.min(built + atOnce, rows.length)
    list.insertAdjacentHTML('beforeend', html`${rows.slice(from, built).map((row, place) => visitCard(row, from + place + 1, thumbnail))}`.text)
    for (const card of [...list.children].slice(from)) photos.watch(card)
    more.hidden = built >= rows.length
  }
  const end = new IntersectionObserver(
    ([last]) => {
      if (!last!.isIntersecting || built >= rows.length) return
      build()
      end.unobserve(more) // it may still be near: then it is told again
      end.observe(more)
    },
    { root: into, rootMargin: NEAR },
  )
  end.observe(more)

  list.addEventListener('click', async ({ target }) => {
    const thumbnail = (target as Element).closest<HTMLElement>('[data-photo]')
    if (!thumbnail) return
    const image = await photos.get(Number(thumbnail.dataset.photo))
    const title = thumbnail.ariaLabel!
    if (image) await ui.form({ title, content: html`<img class="photo-whole" src="${image}" alt="${title}">`, read: () => false })
  })

  return {
    show(now: readonly VisitCard[]) {
      rows = now
      built = 0
      photos.startAnew()
      into.scrollTop = 0
      figures.innerHTML = html`${figuresOf(rows).map(([caption, value]) => html`<div><span>${caption}</span><b>${value}</b></div>`)}`.text
      list.innerHTML = rows.length > 0 ? '' : '<p class="muted">No visits in this period.</p>'
      build()
    },
    /** Prints all visits, also with photos that were never on the screen. */
    async print(title: string) {
      const wanted = rows.flatMap(row => row.photos.map(({ id }) => id))
      const images = new Map(
        await ui.busy('Loading photos...', () => Promise.all(wanted.map(async (id): Promise<[number, string | undefined]> => [id, await photos.get(id)]))),
      )
      await printPage(cardsOnPaper(title, rows, id => images.get(id)))
    },
  }
}
