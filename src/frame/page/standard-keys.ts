// The keyboard standard: what Alt and a letter do on every screen. A screen's own row for a key is used before it (toolkit/page/keys.ts). `data-kbd="save"` on
// a control makes it the one that the key presses.
import { firstUsable, rendered, type Target, targetNow, useControl } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go, isBuilt } from '../../toolkit/page/go.ts'
import { addKeys, documentOfKey, type KeyRow, labelledKeys, pressKey, toFocus } from '../../toolkit/page/keys.ts'
import { hasList, openFilter } from '../../toolkit/page/list-filter.ts'
import { isOpen, topModal } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { screenAt } from '../../toolkit/rules/screens.ts'
import { showKeyList, toggleKeyList } from './key-list.ts'
import { menuToggle } from './menu.ts'

interface Action {
  key: string
  /** The text on the shortcut rail. */
  label: string
  /** The text in the key list. */
  says: string
  group?: string
  /** Selectors of the controls that the key usually acts on. */
  places?: string[]
  /** Finds the control otherwise, or returns what to do on a screen without one. */
  seek?: () => HTMLElement | (() => unknown) | undefined
}

let pageType = screenAt(document.body.dataset.screen ?? '')?.kind ?? 'entry'
/** True on a report, but not in a pop-up over it. */
const isReport = () => pageType === 'report' && !topModal()

const own = <E extends HTMLElement>(selector: string) => [...(topModal() ?? the('#page')).querySelectorAll<E>(selector)]
const matches = (pattern: RegExp, ...texts: (string | null)[]) => pattern.test(texts.join(' '))

const plainButtons = ':is(button, a, [role=button]):is(.btn, :not([class])), input[type=button], input[type=submit]'
/**
 * Finds a button of the screen by its text, but not a tile or a name: Alt+E would sell "Surf Excel". A disabled one is returned too if there is no other: its
 * key then does nothing. `kinds`: the selector of what counts as a button. `among` returns those to choose from.
 */
export const written =
  (pattern: RegExp, kinds = plainButtons, among = own<HTMLInputElement>) =>
  () => {
    const found = among(kinds).filter(
      control =>
        control.checkVisibility({ visibilityProperty: true }) && matches(pattern, control.textContent, control.value, control.title, control.ariaLabel),
    )
    return found.find(control => !control.disabled) ?? found[0]
  }

/**
 * Matches the text of a button that saves such a file on this PC: not one that shares or imports it, or gives an empty template. "Excel-style" names a look, no
 * file.
 */
export const fileNamed = (kind: string) => new RegExp(`^(?!.*\\b(share|import|upload|template|sample)\\b).*${kind}(?!-)`, 'is')

export const searchBox = () =>
  own<HTMLInputElement>('input[type=search], input[type=text], input:not([type])').find(
    box =>
      box.checkVisibility({ visibilityProperty: true }) &&
      (box.type === 'search' || matches(/search|party|find|customer|supplier/i, box.name, box.ariaLabel, box.dataset.for ?? `${box.id} ${box.placeholder}`)), // a select's own box always says "search"
  )

/** The boxes for dates, also those that add-ons make with a date widget of their own. */
export const dates = () =>
  own<HTMLInputElement>('input:is([type=date], [id*=date i], [data-for*=date i], .datepicker, .flatpickr-input, .hasDatepicker)').filter(
    box => !box.disabled && rendered(box),
  )
export const year = () => firstUsable(['#fySelect', 'select[id*=fy i]', 'select[id*=year i]'])

/** Finds the print button of the list's current row, else of the screen. */
const printing = () => {
  const ofRow = own('tr.current button').find(button => button.checkVisibility() && matches(/\bprint\b/i, button.textContent))
  return ofRow ?? written(/\bprint\b/i)() ?? (isReport() ? () => print() : undefined)
}

/** Finds the button that runs a report. A report without one runs when a date changes. */
export function run() {
  const last = dates().at(-1)
  return written(/\b(run|show|apply|go|load|refresh)\b/i)() ?? (last && (() => last.dispatchEvent(new Event('change', { bubbles: true }))))
}

/** Finds the button that removes the line with the cursor. */
const removeOfLine = () =>
  [...(document.activeElement?.closest('tr:has(:is(input, select, textarea):focus)')?.querySelectorAll<HTMLElement>('button, a') ?? [])].find(control =>
    matches(/remove|delete|[×✕]/i, control.textContent, control.title, control.ariaLabel),
  )

const pickers = (...words: string[]) => words.map(word => `:is(input:not(.list-search, [type=checkbox], [type=radio]), select)[id*=${word} i]`)

const actions = {
  new: { key: 'N', label: 'New', says: 'Start a new entry', group: 'Go to', places: ['[href="#create"]', '#newBtn'] },
  list: { key: 'L', label: 'List', says: 'Open the list', group: 'Go to', places: ['[href="#list"]', '#listBtn'] },
  save: {
    key: 'S',
    label: 'Save',
    says: 'Save',
    places: ['#saveBtn'],
    seek: () => (isReport() ? undefined : own('form :is([type=submit], button:not([type]))').find(rendered)),
  },
  find: { key: 'F', label: 'Search / Party', says: 'Go to the search box', seek: searchBox },
  go: { key: 'G', label: 'Generate', says: 'Generate', places: ['#generateInvoiceBtn'], seek: () => (isReport() ? run() : undefined) },
  excel: { key: 'E', label: 'Export Excel', says: 'Export to Excel', places: ['#excelBtn'], seek: written(fileNamed('excel')) },
  pdf: { key: 'D', label: 'Export PDF', says: 'Export as PDF', places: ['#pdfBtn'], seek: written(fileNamed('pdf')) },
  print: { key: 'P', label: 'Print', says: 'Print', places: ['#printBtn'], seek: printing },
  date1: {
    key: '1',
    label: 'Date',
    says: 'Go to the date',
    places: ['#from_date', '#fromDate'],
    seek: () => dates()[0] ?? year(),
  },
  date2: { key: '2', label: 'To Date', says: 'Go to the second date', places: ['#toDate', '#to_date'], seek: () => dates()[1] },
  customer: { key: 'C', label: 'Customer / Party', says: 'Choose the customer or party', places: pickers('customer', 'party', 'supplier') },
  item: { key: 'I', label: 'Item', says: 'Choose the item, product or invoice', places: pickers('product', 'item', 'invoice') },
  add: { key: 'A', label: 'Add', says: 'Add the line or party being entered', places: ['#addBtn', '#addItemBtn'] },
  removeRow: { key: 'R', label: 'Remove line', says: 'Remove the line that has the cursor', seek: removeOfLine },
  menu: { key: 'M', label: 'Side Menu', says: 'Open or close the side menu', group: 'Everywhere', seek: menuToggle },
  home: { key: 'H', label: 'Home', says: 'Open the home screen', group: 'Everywhere', seek: () => (isBuilt('home') ? () => go('home') : undefined) },
  help: { key: 'K', label: 'All Shortcuts', says: 'Show or hide this list', group: 'Everywhere', seek: () => toggleKeyList },
} satisfies Record<string, Action>
type ActionName = keyof typeof actions

/** Returns the action of a key that means the same on every screen, such as "Alt+S". */
const actionOf = (key: string) => (Object.keys(actions) as ActionName[]).find(name => key === `Alt+${actions[name].key}`)

/** The targets that add-ons of a screen have set for actions, in place of the usual ones. */
const named: Partial<Record<ActionName, Target>> = {}
/** False for what no key can act on, such as the null that an add-on gets for a control that isn't on the page. */
const isTarget = (what: unknown): what is Target => typeof what === 'function' || typeof what === 'string' || Array.isArray(what) || what instanceof HTMLElement

/**
 * Sets what the standard keys act on in this screen. `targets` has a control or a function for each action, such as `save` for Alt+S. With anything else, the
 * key does what it usually does.
 */
export function register(targets: typeof named) {
  for (const [name, target] of Object.entries(targets ?? {})) named[name as ActionName] = isTarget(target) ? target : undefined
}

/** True when an add-on has set what a standard key such as "Alt+S" acts on. */
export const isSetByAddOn = (key: string) => (Object.keys(named) as ActionName[]).some(name => named[name] !== undefined && `Alt+${actions[name]?.key}` === key)

/** The selector of a control that an add-on has marked for an action. Nivra's own buttons show their key: the screen says itself what it does. */
const markedByAddOn = (name: ActionName) => `[data-kbd=${name}]:not(:has(.key))`

function targetOf(name: ActionName) {
  const { places = [], seek }: Action = actions[name]
  const target = named[name] ?? firstUsable([markedByAddOn(name), `[data-kbd=${name}]`, ...places]) ?? seek?.()
  return typeof target === 'function' ? () => void target() : target // the function's result is dropped, for false would leave the key to others
}

/** The keys that add-ons have set themselves, such as "Alt+Q", each with the function that removes it. They come before all actions. */
const keysOfAddOns = new Map<string, () => void>()
/** True for a key of an add-on that also works while any pop-up is open. */
export const worksInPopups = (key: string) => keysOfAddOns.has(key) && !actionOf(key)

/** Returns the rows for a key that an add-on has set. In a pop-up, Alt+S saves the pop-up's own form, if it has one. */
function rowsOfAddOn(row: KeyRow): KeyRow[] {
  const name = actionOf(row.key)
  if (!name) return [{ ...row, when: () => true }]
  return [row, { key: row.key, layer: 'standard', when: () => topModal() !== undefined && !(targetOf(name) instanceof HTMLElement), act: row.act }]
}

/** Returns the row by which an add-on's target for an action comes before the screen's own key. Pop-ups keep their own keys. */
const namedRow = (name: ActionName): KeyRow => {
  const key = `Alt+${actions[name].key}`
  return {
    key,
    layer: 'frame',
    when: () => (named[name] ?? firstUsable(markedByAddOn(name))) !== undefined && !keysOfAddOns.has(key) && !topModal(),
    act() {
      const target = targetNow(targetOf(name)!)
      if (!target) return toFocus // the key doesn't do what it usually does
      return typeof target === 'function' ? target() : useControl(target)
    },
  }
}

/** Other texts for actions, where the usual ones don't fit the kind of page. */
const wordsOn: Partial<Record<typeof pageType, Partial<Record<ActionName, Partial<Action>>>>> = {
  report: {
    go: { label: 'Run Report', says: 'Run the report' },
    date1: { label: 'From Date', says: 'Focus the From-date' },
  },
  master: { find: { label: 'Search' } },
}

const standardRow = (name: ActionName): KeyRow[] => {
  const { key, label, says, group }: Action = actions[name]
  const row: KeyRow = { key: `Alt+${key}`, layer: 'standard', label, says, group, act: { seek: () => targetOf(name) } }
  const words = wordsOn[pageType]?.[name]
  if (!words) return [row]
  return [
    { ...row, ...words, when: () => !topModal() },
    { ...row, when: () => topModal() !== undefined },
  ]
}

export const altOnly = ({ altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent) => altKey && !ctrlKey && !metaKey && !shiftKey
const messageShown = () => document.querySelector('.swal2-container, .say-toast') !== null

const quietKeys: KeyRow[] = [
  // The screen behind the payment box gets no keys.
  { key: '*', layer: 'dialog', when: () => topModal()?.id === 'accountingModal', act: event => altOnly(event) && event.key !== 'Alt', keeps: /^Alt\+/ },
  // F5 and F11 are left to the browser.
  { key: '*', layer: 'last', act: ({ key }: KeyboardEvent) => /^F\d+$/.test(key) && key !== 'F5' && key !== 'F11' },
  // While the payment has no use for this key, the browser would print the page behind it.
  { key: 'Ctrl+P', layer: 'last', when: () => isOpen('accountingModal'), act: () => {} },
  // The browser would go back a page. The menu and some screens use these keys.
  ...['Alt+ArrowLeft', 'Alt+ArrowRight'].map((key): KeyRow => ({ key, layer: 'last', act: () => {} })),
  ...[...'TBLEGKMUDI'].map((letter): KeyRow => ({ key: `Ctrl+${letter}`, layer: 'last', when: () => !topModal() && !messageShown(), act: () => {} })),
]

/** What some keys do on a screen that lacks their control. The rail doesn't list these. */
const fallbacks: KeyRow[] = [
  { key: 'Ctrl+S', layer: 'last', when: () => !isReport(), makes: () => documentOfKey('Alt+S'), act: () => pressKey('Alt+S') },
  { key: 'Alt+P', layer: 'standard', says: 'Print the screen', when: () => !named.print, act: () => print() },
  { key: 'Alt+2', layer: 'standard', says: actions.date1.says, act: { seek: () => dates()[0] } },
  { key: 'Alt+F', layer: 'standard', says: 'Filter this list', when: hasList, act: () => void openFilter('basic') },
]

const standardRows = () => (Object.keys(actions) as ActionName[]).flatMap(standardRow)

const runOf = (target: Target | { label?: string; run: Target } | null) =>
  typeof target === 'object' && target !== null && 'run' in target ? target : { label: undefined, run: target }

/** Returns the standard's functions for add-ons of other makers, as `window.KBNav`. */
function face() {
  let remove = addKeys(standardRows())
  return {
    register,
    registerKeys(targets: Record<string, Target | { label?: string; run: Target }>) {
      if (typeof targets !== 'object' || targets === null) return
      const known = labelledKeys('screen')
      for (const [letter, target] of Object.entries(targets)) {
        const key = `Alt+${letter.length === 1 ? letter.toUpperCase() : letter}` // "Enter" keeps its name
        const { label, run } = runOf(target)
        const act = typeof run === 'function' ? () => void run() : isTarget(run) ? run : []
        keysOfAddOns.get(key)?.()
        const says = label || known.find(row => row.key === key)?.says || '(this page)'
        keysOfAddOns.set(key, addKeys(rowsOfAddOn({ key, says, act })))
      }
    },
    setPageType(type: 'entry' | 'report') {
      pageType = type
      remove()
      remove = addKeys(standardRows())
    },
    showHelp: showKeyList,
  }
}

/** Adds the keys that mean the same on every screen, such as Alt+S to save, and publishes `window.KBNav` for the add-ons of other makers. */
export function installStandardKeys() {
  addKeys([...quietKeys, ...fallbacks, ...(Object.keys(actions) as ActionName[]).map(namedRow)])
  publish({ KBNav: face() })
}
