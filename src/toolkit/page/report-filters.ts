// The boxes above a report, which say what it is read for. Each has the name of its field in the request.
import { formatDisplayDate } from '../rules/calendar.ts'
import { html, type Markup } from '../rules/html.ts'
import { nameMatch } from '../rules/names.ts'
import { focusQuietly, leaveBox } from './controls.ts'
import { the } from './dom.ts'
import { addKeys } from './keys.ts'
import { findChoices } from './selects.ts'
import { type Suggestions, suggest } from './suggest.ts'

export interface ReportFilter<Value> {
  markup: Markup
  /** Called once the box is on the page. `changed` reads the report again. */
  placed?(changed: () => unknown): void
  value(): Value
}

/** Returns the period in the date boxes of an element, for the head of a file: "01 Apr 2026 to 24 Dec 2026". Where there is a single box, returns its day. */
export function periodIn(above: Element) {
  const [from = '', to] = [...above.querySelectorAll<HTMLInputElement>('[type=date]')].map(({ value }) => formatDisplayDate(value))
  if (from && to) return `${from} to ${to}`
  return to ? `Up to ${to}` : from && to === '' ? `From ${from}` : from
}

/** Returns a date box for a report. Its value is a day, or an empty text. `begins`: the day at first. */
export const dayFilter = ({ id, label, begins }: { id: string; label: string; begins: string }): ReportFilter<string> => ({
  markup: html`<label for="${id}">${label}</label><input type="date" class="form-control" id="${id}" value="${begins}" data-no-unsaved>`,
  placed(changed) {
    const box = the<HTMLInputElement>(`#${id}`)
    const left = () => void (box.value || changed())
    // A half-typed date has an empty value, with which the report would have all days. It counts only if the user leaves it like this.
    box.addEventListener('change', () => void (box.validity.badInput ? box.addEventListener('focusout', left, { once: true }) : changed()))
  },
  value: () => the<HTMLInputElement>(`#${id}`).value,
})

/** A choice of a filter. `hint`: a pale text behind it in the list. `listed`: its text there, where the closed box says another one. */
export type Choice = [value: string, text: string, hint?: string, listed?: string]

/**
 * Returns a select for a report. Its value is that of the chosen option. Any choice but the first gets an × that goes back to the first. `says`: the name for
 * screen readers. `added`: a promise of more choices. Call the returned `offer` to replace all choices but the first.
 */
export function choiceFilter({
  id,
  label = '',
  says,
  choices,
  added,
  find,
  searched = find !== undefined,
  best = false,
  tips = false,
}: {
  id: string
  label?: string
  says: string
  choices: Choice[]
  added?: Promise<Choice[]>
  /** Finds the other choices, where there may be thousands: those that fit the typed text, all for an empty one. */
  find?: (typed: string) => Promise<readonly Choice[]>
  /** The choices are searched by typing, because there may be many. */
  searched?: boolean
  /** Choices that begin with the typed text come first, and Enter takes the first one. */
  best?: boolean
  /** The mouse over the box tells what it is for, and what is chosen. */
  tips?: boolean
}) {
  const box = () => the<HTMLSelectElement>(`#${id}`)
  function mark(select: HTMLSelectElement) {
    const isSet = select.selectedIndex > 0
    the('.take-off', select.parentElement!).hidden = !isSet
    select.parentElement!.classList.toggle('set', isSet)
    if (tips) select.title = isSet ? `${says}: ${select.selectedOptions[0]!.text}` : `Select ${says}`
  }
  const options = (given: Choice[]) =>
    html`${given.map(([value, text, hint, listed]) => html`<option value="${value}"${hint && html` data-hint="${hint}"`}${listed && html` data-listed="${listed}"`}>${text}</option>`)}`
  return {
    markup: html`<label class="filter" data-no-unsaved>${label}<select class="form-select" id="${id}" ${searched ? html`data-keep-blank-option="true"${best && html` data-marks-best="true"`}` : html`data-no-search="true"`} aria-label="${says}">${options(choices)}</select><button
      type="button" class="take-off" tabindex="-1" aria-label="${choices[0]![1]}" hidden>×</button></label>`,
    placed(changed: () => unknown) {
      const select = box()
      mark(select)
      const off = the<HTMLButtonElement>('.take-off', select.parentElement!)
      const choose = () => {
        mark(select)
        void changed()
      }
      select.addEventListener('change', choose)
      off.addEventListener('click', event => {
        event.preventDefault()
        select.selectedIndex = 0
        choose()
      })
      if (find)
        findChoices(select, async typed => {
          const few = choices.filter(([, text]) => nameMatch(text, typed))
          return [...few, ...(await find(typed))].map(([value, text]) => ({ value, text }))
        })
      void added?.then(given => select.insertAdjacentHTML('beforeend', options(given).text))
    },
    value: () => box().value,
    /** Replaces all choices but the first. What was chosen stays if it is among them. */
    offer(given: Choice[]) {
      const select = box()
      const chosen = select.value
      select.innerHTML = options([choices[0]!, ...given]).text
      if (given.some(([value]) => value === chosen)) select.value = chosen
      mark(select)
    },
  } satisfies ReportFilter<string> & { offer: (given: Choice[]) => void }
}

/**
 * Returns a search box for a party, for a report. Its value is the party's id, or null for all parties. Call the returned `choose` to set a party from
 * elsewhere and read the report again, or `tell` to say below the box why none was found there.
 */
export function partyFilter<Found extends { id: number }>({
  id,
  label,
  hint,
  says,
  find,
  name,
  line,
  beside,
  narrows = false,
  none = '',
  wrap,
  first,
}: {
  id: string
  label?: string
  hint: string
  says: string
  find: (typed: string) => Promise<readonly Found[]>
  name: (found: Found) => string
  /** The page itself searches for the typed text: it stays, also when no party is chosen. */
  narrows?: boolean
  /** The list shows this text when no party fits; without it, the list closes. */
  none?: string
} & Pick<Suggestions<Found>, 'line' | 'beside' | 'wrap' | 'first'>): ReportFilter<number | null> & {
  choose: (found: Found) => void
  tell: (why: string) => void
  drop: () => void
} {
  let chosen: number | null = null
  let take: (found: Found) => void
  let why: string | undefined
  let showWhy: () => void
  return {
    markup: html`${label && html`<label for="${id}">${label}</label>`}<input type="search" class="form-control party" id="${id}" placeholder="${hint}" aria-label="${says}">`,
    placed(changed) {
      const box = the<HTMLInputElement>(`#${id}`)
      const pick = (found: Found) => {
        chosen = found.id
        void changed()
      }
      const list = suggest<Found>(box, {
        id: /Search$/.test(id) ? id.replace(/Search$/, 'Dropdown') : undefined, // "customerDropdown": add-ons of other makers look for it
        rows: typed => (typed.trim() ? find(typed.trim()) : []),
        text: name,
        line,
        beside,
        key: found => found.id,
        wrap,
        upLeaves: true,
        first,
        pick,
        nothing: typed => why ?? (typed.trim() && none),
        escape: () => narrows || leaveBox(box), // the next keys are for the report
      })
      showWhy = () => {
        focusQuietly(box)
        list.close() // it may still show the reason before this one
        list.toggle()
      }
      take = found => {
        list.close()
        list.settle(name(found))
        pick(found)
      }
      box.addEventListener('input', () => {
        chosen = null
        why = undefined
        if (!box.value.trim()) void changed()
      })
      box.addEventListener('blur', () => {
        if (narrows || chosen !== null || !box.value.trim() || document.activeElement === box) return
        list.settle('') // nobody was chosen: the report is everybody's, and the box says so
        void changed()
      })
      addKeys([{ key: 'Alt+F', label: says, act: `#${id}` }])
    },
    value: () => chosen,
    /** Chooses a party that was found elsewhere. */
    choose: found => take(found),
    /** Shows a text in the list of the empty box, until the user types. */
    tell(text) {
      why = text
      showWhy()
    },
    /** Nobody is chosen any more, but the name stays in the box. */
    drop: () => void (chosen = null),
  }
}
