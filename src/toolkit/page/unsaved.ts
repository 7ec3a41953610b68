// Warns the user before something is lost that he has entered and not saved.
//
// Screens do nothing for it: what the user enters is marked, and a successful `write` operation removes the marks in the part of the page where the user
// started it. The page is one part; a pop-up (`.modal`) and a card or button with a save of its own (`data-own-save`) are others.
//   data-saves-page   on a pop-up: its save completes the page's document
//   data-no-unsaved   on an element: nothing in it counts as an entry
//   saveFirst(() => …)  while this returns true the page can't be left at all, because something must be saved first; while it returns
//                       "ask", because the server doesn't take it, the user may give it up
import { screenAt } from '../rules/screens.ts'
import { watchSaves } from './ask.ts'
import { wordsOn } from './dom.ts'
import { framedIn, framedWindows } from './framed.ts'
import { atEnd } from './lifetime.ts'
import { publish } from './publish.ts'
import { isBusy, type Question, ui, workEnded } from './ui.ts'

/** The boxes that the user has changed, each with the number of its latest change. */
const marks = new Map<Element, number>()
const rules = new Map<() => boolean | 'ask', string>()
let changes = 0
let asking = false

/**
 * Keeps the user on the page while `mustSave` returns true. While `mustSave` returns 'ask', the user may leave after a question. `reason`: what the browser is
 * told when it asks whether the page may be closed.
 */
export function saveFirst(mustSave: () => boolean | 'ask', reason = '') {
  rules.set(mustSave, reason)
  atEnd(() => rules.delete(mustSave))
}

const notEntries = '[data-no-unsaved], .swal2-container, #tf-root, .tf-dialog, .tf-bar, .tf-backdrop'
const noEntryTypes = new Set(['search', 'button', 'submit', 'reset', 'file', 'hidden', 'image', 'range', 'color'])
const filterWords = /search|filter|find|lookup|query|txfrom|txto|fromdate|todate|from_date|to_date|daterange|period|fyselect|pagesize|page-size|[ft]d\b/i
const saveWords = /\b(save|generate|submit|update|create|post|book|convert|settle|receive|pay)\b/i

/** True when what is typed into a field counts as an entry. `entersDocument`: on such a page, search boxes count, for they bring lines into the document. */
function isEntry(field: Element, entersDocument: boolean) {
  if (!(field instanceof HTMLElement) || field.closest(notEntries)) return false
  if (!field.matches('input, textarea, select') && !field.isContentEditable) return false
  const type = field instanceof HTMLInputElement ? field.type : ''
  if (noEntryTypes.has(type)) return false
  if (entersDocument && type !== 'date' && type !== 'month') return true
  const hint = [field.id, field.getAttribute('name'), field.className, field.getAttribute('placeholder'), field.getAttribute('aria-label')].join(' ')
  return !filterWords.test(hint)
}

/**
 * False on a page without any button that saves: nothing can be lost there. The answer is kept, for looking through a long page takes too long at every key.
 */
let saves = false
const canSave = () =>
  (saves ||=
    document.querySelector('form button:not([type]), form [type=submit]') !== null ||
    [...document.querySelectorAll<HTMLElement>('button, input[type=submit], input[type=button], a.btn')].some(button =>
      saveWords.test(wordsOn(button).trim() || (button as HTMLInputElement).value || button.title),
    ))

const partOf = (element: Element | null) => element?.closest('.modal:not([data-saves-page]), [data-own-save]') ?? document

function isDirty() {
  for (const field of marks.keys()) if (!field.isConnected) marks.delete(field)
  return (marks.size > 0 && canSave()) || [...rules.keys()].some(mustSave => mustSave() === 'ask')
}

const holding = () => [...rules].find(([mustSave]) => mustSave() === true)
const isHeld = () => holding() !== undefined
/** A page inside this one. It says whether it may be left, and asks the user itself. */
interface Guarded {
  nivraIsStopped?: () => boolean
  nivraMayLeave?: typeof mayLeave
}
const stoppedInside = () => (framedWindows() as Guarded[]).find(inside => inside.nivraIsStopped?.())
const isStopped = () => isDirty() || isHeld() || isBusy() || stoppedInside() !== undefined

/** Counts `element` as changed by the user until its part of the page is saved. For changes that type into no box, such as a removed line. */
export const markChanged = (element: Element) => void marks.set(element, ++changes)

/** True when leaving the page would lose something, or something must be saved first. */
export const isUnsaved = () => isDirty() || isHeld()

/** True while something that the user has entered into this form isn't saved. */
export const isUnsavedIn = (form: Element) => [...marks.keys()].some(field => form.contains(field))

/** Asks the user before another record replaces what he has typed into a form. Returns true if he agrees, or has typed nothing there. */
export async function mayReplace(form: Element) {
  if (!isUnsavedIn(form)) return true
  return ui.ask({
    title: 'Discard changes?',
    text: 'What you have typed into the form is not saved yet.',
    yes: 'Discard',
    no: 'Keep editing',
    loses: true,
    startsOnNo: true,
  })
}

/** Lets the user leave the page without a question, whatever he has typed. The boxes keep their texts. */
export function forgetUnsaved() {
  marks.clear()
  rules.clear()
}

const mustSaveFirst = () =>
  ui.alert('Please save first', 'Some details on this screen must be saved first (for example the Accounts popup). Please save them before leaving.', 'info')

/** Asks the user whether he gives up what he has entered; true when the page may be left. Running saves are awaited first. */
async function mayLeave(closing = false): Promise<boolean> {
  if (asking) return false
  const inside = stoppedInside()
  if (inside) return (await inside.nivraMayLeave!(closing)) && (!isStopped() || mayLeave(closing))
  asking = true
  const how = closing ? 'close' : 'leave'
  try {
    if (isBusy()) {
      await workEnded()
      if (!isHeld() && !isDirty()) return true
    }
    if (isHeld() || !isDirty()) {
      await mustSaveFirst()
      return false
    }
    const leaves = await ui.ask({
      title: closing ? 'Close without saving?' : 'Leave without saving?',
      text: `You have entered details on this screen that are not saved yet. If you ${how} now, what you entered will be lost.`,
      yes: `Yes, ${how} (Y)`,
      no: 'No, stay (N)',
      loses: true,
      startsOnNo: true,
    })
    if (leaves) forgetUnsaved()
    return leaves
  } finally {
    asking = false
  }
}

/** True when the page, or a part of it, may be replaced. If something would be lost, the user is asked. */
export const mayGo = async () => !isStopped() || mayLeave()

interface Leave {
  alwaysAsks?: boolean
  mayLose?: Element
  leaving?: () => void
}
/**
 * Opens the page at `address`. If typed texts would be lost, asks `question` first. With `alwaysAsks`, asks in any case. If something must be saved first, only
 * tells the user so. `mayLose`: a box whose text may be lost. `leaving`: runs just before the page is left.
 */
export async function leaveFor(address: URL, question: Question, { alwaysAsks = false, mayLose, leaving }: Leave = {}) {
  if (isHeld()) return mustSaveFirst()
  if (mayLose) marks.delete(mayLose)
  if ((isDirty() || alwaysAsks) && !(await ui.ask({ ...question, loses: true, startsOnNo: true }))) return
  forgetUnsaved()
  leaving?.()
  location.assign(address)
}

/** Asks the user before the page's own links lead away. For all other ways the browser asks (`beforeunload`). */
async function navigates(event: NavigateEvent) {
  const { cancelable, hashChange, downloadRequest, navigationType, destination } = event
  if (!cancelable || hashChange || downloadRequest !== null || navigationType === 'traverse' || destination.sameDocument || !isStopped()) return
  event.preventDefault()
  if (!(await mayLeave())) return
  if (navigationType === 'reload') location.reload()
  else if (navigationType === 'replace') location.replace(destination.url)
  else location.assign(destination.url)
}

/** Asks the user before he leaves the page and loses something unsaved. */
export function installUnsaved() {
  const isFramed = framedIn() !== undefined
  if (window.top !== window && !isFramed) return
  const entersDocument = screenAt(document.body.dataset.screen!)?.document ?? false
  /** Where the user last pressed or typed: a save belongs to that part of the page, also when a question comes between. */
  let acted: Element | null = null
  for (const event of ['click', 'keydown', 'change']) {
    addEventListener(
      event,
      ({ isTrusted, target }) => {
        if (isTrusted && target instanceof Element && !target.closest('.swal2-container')) acted = target
      },
      true,
    )
  }
  // Typing sends `input`; `change` also comes from a box that was saved with the cursor in it, when it is left. What the user picks from a
  // list or a calendar is written by page code, and marked as theirs.
  const isTheirs = (event: Event) => (event.isTrusted ? event.type === 'input' : '__userPick' in event)
  for (const type of ['input', 'change']) {
    addEventListener(
      type,
      event => {
        const field = event.target
        if (!isTheirs(event) || !(field instanceof Element)) return
        if (!marks.has(field)) {
          if (!isEntry(field, entersDocument)) return
          canSave() // its button may be gone when the page is left
        }
        marks.set(field, ++changes)
      },
      true,
    )
  }
  // What was typed into a pop-up that closed, or a form that was emptied, is gone with it.
  for (const gone of ['hidden.bs.modal', 'reset']) {
    addEventListener(gone, ({ target }) => {
      for (const field of marks.keys()) if ((target as Element).contains(field)) marks.delete(field)
    })
  }
  watchSaves(() => {
    const part = partOf(acted)
    const until = changes // what the user enters while the save is under way is not in it
    return () => {
      for (const [field, change] of marks) if (change <= until && partOf(field) === part) marks.delete(field)
    }
  })
  if (!isFramed)
    addEventListener('beforeunload', event => {
      if (!isStopped()) return
      event.preventDefault()
      event.returnValue = holding()?.[1] ?? ''
    })
  window.navigation.addEventListener('navigate', event => void navigates(event))
  publish({ __unsavedGuardIsDirty: isDirty, __unsavedGuardClear: () => marks.clear(), nivraIsStopped: isStopped, nivraMayLeave: mayLeave })
}
