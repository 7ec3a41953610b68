// Add-ons of other makers may append rows to the shortcut rail: `<div class="sc-row"><span>Quick Labels</span><b>ALT+Q</b></div>`. When nothing else uses the
// key, it does what the row's label says.
import { type Target, useControl } from '../../toolkit/page/controls.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { hasList, openFilter } from '../../toolkit/page/list-filter.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { altOnly, dates, fileNamed, isSetByAddOn, run, searchBox, written, year } from './standard-keys.ts'

const filter = () => (hasList() ? () => openFilter('basic') : undefined)
/** Saves the list on show as a file: for screens without a button for that. */
const exported = (format: 'excel' | 'pdf') => () =>
  (window as unknown as { TallyFilter?: { exportTable: (format: string) => boolean } }).TallyFilter?.exportTable(format)

/** What a label stands for. The first row that matches decides, even if it finds nothing. */
const meanings: [label: RegExp, find: () => Exclude<Target, string | string[]> | undefined][] = [
  [/excel/i, () => written(fileNamed('excel'))() ?? exported('excel')],
  [/pdf/i, () => written(fileNamed('pdf'))() ?? exported('pdf')],
  [/xml/i, written(/xml/i)],
  [/print/i, written(/\bprint\b/i)],
  [/^home$/i, written(/^\s*(home|dashboard)\b/i)],
  [/back/i, written(/\bback\b/i)],
  [/to date|end date/i, () => dates()[1] ?? dates()[0]],
  [/from date|start date|^date$/i, () => dates()[0]],
  [/year/i, () => year() ?? dates()[0] ?? filter()],
  [/run report|show \/ run|^(show|go)$/i, run],
  [/search|party|find/i, () => searchBox() ?? filter()],
]

/** Returns what add-ons have put beside the page, such as a button that floats over it. */
const besidePage = (kinds: string) =>
  topModal()
    ? []
    : [...document.querySelectorAll<HTMLInputElement>(kinds)].filter(one => !one.closest('#page, .frame, .side-menu, .shortcut-panel, #kbnav-overlay'))

/** Finds the button whose text contains the whole label: "Quick Labels" presses "Print Quick Labels", but not "Labels". */
function labelled(label: string) {
  if (label.length < 3) return
  const words = label.split(' ').map(word => word.replace(/[^\p{L}\d]/gu, '\\$&'))
  const whole = new RegExp(`(^|\\W)${words.join('\\s+')}(\\W|$)`, 'i')
  const anyLook = 'button, a, [role=button]' // an add-on's own button may have a look of its own
  return written(whole)() ?? written(whole, anyLook)() ?? written(whole, anyLook, besidePage)()
}

/**
 * Returns the label of the first row on the shortcut rail that names this key with Alt, or with a Mac's Option. A row of Nivra's own counts only when an add-on
 * has set its key: this is asked when the control that the add-on named isn't there.
 */
function labelOf(key: string) {
  const badge = new RegExp(`(alt|opt|⌥)[^+]*\\+\\s*${key}\\s*$`, 'i')
  const row = [...document.querySelectorAll<HTMLElement>('.sc-row')].find(
    row => (!row.dataset.key || isSetByAddOn(row.dataset.key)) && badge.test(row.querySelector('b, kbd')?.textContent ?? ''),
  )
  return row?.querySelector('span')?.textContent.replaceAll('&amp;', '&').replace(/\s+/g, ' ').trim()
}

function act(event: KeyboardEvent) {
  const label = altOnly(event) && /^[a-z\d]$/i.test(event.key) && labelOf(event.key)
  if (!label) return false
  const meaning = meanings.find(([pattern]) => pattern.test(label))
  const target = meaning ? meaning[1]() : labelled(label)
  if (!target) return false
  return typeof target === 'function' ? target() !== false : useControl(target)
}

/** Makes the keys work that add-ons have written on the shortcut rail. */
export const installRailKeys = () => addKeys([{ key: '*', layer: 'last', act }])
