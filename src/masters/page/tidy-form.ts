// Tidies a form that an add-on has put on the page in rows of Bootstrap's grid. Nivra's own forms need none of this.
import { infoMark } from '../../toolkit/page/record-form.ts'

/** Returns how many of the 12 parts of a line a column takes; 0 for what keeps its width, as the parts of a form in steps do. */
const spanOf = (column: Element) =>
  column.matches('.q-step-panel, .q-step-nav, .q-stepper') ? 0 : Number(/\bcol(?:-[a-z]+)?-(\d+)\b/.exec(column.className)?.[1] ?? 0)
const isDisplayed = (element: Element) => getComputedStyle(element).display !== 'none'
const hasText = ({ childNodes }: Element) => [...childNodes].some(node => node instanceof Text && node.data.trim() !== '')
const isSeen = (column: Element) => isDisplayed(column) && (column.children.length === 0 || hasText(column) || [...column.children].some(isDisplayed))

/** Lets the visible columns share the width of the hidden ones, where equal columns would fill a line. */
function closeGaps(row: Element) {
  const lines: HTMLElement[][] = [[]]
  for (const column of row.children as HTMLCollectionOf<HTMLElement>) {
    const [line, span] = [lines.at(-1)!, spanOf(column)]
    if (line[0] && spanOf(line[0]) === span && (line.length + 1) * span <= 12) line.push(column)
    else lines.push([column])
  }
  for (const line of lines) {
    const seen = line.length > 1 && line.length * spanOf(line[0]!) === 12 ? line.filter(isSeen) : []
    for (const column of line.filter(spanOf)) {
      const width = seen.includes(column) ? `${(100 / seen.length).toFixed(4)}%` : ''
      Object.assign(column.style, { width, maxWidth: width, flexBasis: width })
    }
  }
}

/** Shows a text below a box as an info mark, which tells it under the mouse. */
function foldHint(hint: HTMLElement) {
  hint.insertAdjacentHTML('beforebegin', infoMark('').text)
  const mark = hint.previousElementSibling as HTMLElement
  const tell = () => {
    mark.dataset.help = hint.textContent.trim()
    mark.hidden = !mark.dataset.help
  }
  new MutationObserver(tell).observe(hint, { childList: true, characterData: true, subtree: true })
  hint.hidden = true
  tell()
}

const tidied = new WeakSet<Element>()
/** Closes the gaps that hidden columns leave in a form, now and whenever a column is hidden or shown, and folds its hints into info marks. */
export function tidyForm(form: HTMLElement) {
  if (tidied.has(form)) return
  tidied.add(form)
  for (const hint of form.querySelectorAll<HTMLElement>('.option-subtitle, .form-text, :is(small, .small).text-muted')) foldHint(hint)
  for (const row of form.querySelectorAll('.row')) closeGaps(row)
  const changes = new MutationObserver(changed => {
    for (const row of new Set(changed.map(({ target }) => (target as Element).closest('.row')))) if (row) closeGaps(row)
    changes.takeRecords() // the widths just written
  })
  changes.observe(form, { attributes: true, attributeFilter: ['class', 'style', 'hidden'], subtree: true })
}
