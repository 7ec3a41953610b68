// The sections of the Settings screen, of which one is open at a time, with their tabs and the search.
import { sections } from '../../core/rules/settings.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ignoreSecondClick } from '../../toolkit/page/double-tap.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { html } from '../../toolkit/rules/html.ts'

const MOST = 8

const panels = () => document.querySelectorAll<HTMLElement>('.settings section')
const tabs = () => document.querySelectorAll<HTMLElement>('[data-tab]')
const head = (panel: HTMLElement) => the('.panel-head', panel)
const isOpen = (panel: HTMLElement) => head(panel).ariaExpanded === 'true'

function setOpen(panel: HTMLElement, open: boolean) {
  head(panel).ariaExpanded = String(open)
  the('.panel-body', panel).hidden = !open
}

function placeIndicator() {
  const active = document.querySelector<HTMLElement>('[data-tab].active')
  if (active) Object.assign(the('#tabIndicator').style, { left: `${active.offsetLeft}px`, width: `${active.offsetWidth}px` })
}

/** Opens a section of Settings, by its key, and closes all others. `scroll`: true to bring the section to the top of the window. */
export function openSection(section: string, scroll = true) {
  const panel = the(`#${section}Section`)
  for (const each of panels()) setOpen(each, each === panel)
  for (const tab of tabs()) tab.classList.toggle('active', tab.dataset.tab === section)
  placeIndicator()
  ignoreSecondClick() // a switch may now stand where the head of the section was
  if (scroll) panel.scrollIntoView({ block: 'start', behavior: 'smooth' })
}

/** Makes the tabs of Settings open their sections, and the head of each section open or close it. */
export function installSections() {
  for (const tab of tabs()) tab.addEventListener('click', () => openSection(tab.dataset.tab!))
  for (const panel of panels())
    head(panel).addEventListener('click', () => (isOpen(panel) ? setOpen(panel, false) : openSection(panel.id.replace('Section', ''), false)))
  addEventListener('resize', placeIndicator)
}

interface Found {
  section: keyof typeof sections
  label: string
  row: HTMLElement
  /** The text that is searched. */
  words: string
}

/** Shows a found setting, and marks it for a moment. A hidden setting is represented by the switch that opens it. */
function jump({ section, row }: Found) {
  openSection(section, false)
  const shown = row.hidden ? the(`#${row.dataset.under}`).closest<HTMLElement>('.setting')! : row
  setTimeout(() => {
    shown.scrollIntoView({ block: 'center', behavior: 'smooth' })
    shown.classList.add('found')
    setTimeout(() => shown.classList.remove('found'), 1600)
  }, 60)
}

/** Makes the box search the settings. A setting that the user chooses is shown in its section. */
export function installSearch(box: HTMLInputElement) {
  const index = [...panels()].flatMap(panel =>
    [...panel.querySelectorAll<HTMLElement>('.setting')].map((row): Found => {
      const section = panel.id.replace('Section', '') as Found['section']
      const [label, about] = [row.querySelector('label')!.textContent, row.querySelector('small')?.textContent ?? '']
      return { section, row, label, words: [label, about, sections[section]].join('\n').toLowerCase() }
    }),
  )
  const matches = (typed: string) => {
    const text = typed.trim().toLowerCase()
    return text ? index.filter(({ words }) => words.includes(text)).slice(0, MOST) : []
  }
  const pick = (found: Found | undefined) => {
    if (!found) return
    box.value = ''
    box.blur()
    jump(found)
  }
  suggest(box, {
    rows: matches,
    text: ({ label }) => label,
    line: ({ label, section }) => html`${label} <small class="muted">${sections[section]}</small>`,
    pick,
    first: true,
    get nothing() {
      return box.value.trim() ? `No settings found for "${box.value}"` : undefined
    },
    enter: () => pick(matches(box.value)[0]),
  })
  addKeys([{ key: 'Escape', layer: 'popup', when: () => document.activeElement === box, act: () => box.blur() }])
}
