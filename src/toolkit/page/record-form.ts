// A record's fields as a table: from it come the boxes, filling them, reading them, emptying them and their checks.
import { html, type Markup } from '../rules/html.ts'
import { focusQuietly } from './controls.ts'
import { the } from './dom.ts'
import { pictureBox, showPicture } from './picture-box.ts'
import { secretBox } from './secret-box.ts'
import { ui } from './ui.ts'

export interface Option {
  value: string | number
  text: string
  /** A figure that goes with the choice, under this name in its `data-…`. */
  data?: Record<string, number>
}

export interface Field<R> {
  name: keyof R & string
  label: string
  /** The box's id where others know it by another name than the field's. */
  id?: string
  kind?: 'text' | 'lines' | 'amount' | 'date' | 'choice' | 'switch' | 'picture' | 'secret' | 'hidden'
  /** What a new record holds. A field that starts with a number is read as a number. */
  start?: string | number
  options?: readonly Option[]
  /** What a switch stands for when it is off and when it is on, by the id of the word. */
  sides?: Record<string, string>
  /** A picture that is kept as it is, a JPG; or any, but as a JPEG. */
  kept?: 'whole' | 'jpeg'
  /** Of the 12 columns that the form has. */
  wide?: number
  required?: boolean
  longest?: number
  /** In the empty box. */
  hint?: string
  /** Behind an info mark beside the label. */
  help?: string
  /** A zero shows as an empty box. */
  blank?: true
  /** The block around label and box, for hiding it whole. */
  blockId?: string
}

/** What is wrong with a record, in words that the user can act on. */
export interface Fault {
  title: string
  text: string
  field?: string
  icon?: 'warning' | 'error'
}
/** True: something is wrong, and the user was told. */
type Found = Fault | boolean | undefined
export type Check<R> = (record: R) => Found | Promise<Found>

type Box = HTMLInputElement | HTMLSelectElement
const isSwitch = (box: Box): box is HTMLInputElement => box instanceof HTMLInputElement && box.type === 'checkbox'

const dataOf = ({ data = {} }: Option) => html`${Object.entries(data).map(([name, figure]) => html` data-${name}="${figure}"`)}`
const optionList = (options: readonly Option[]) =>
  html`${options.map(option => html`<option value="${option.value}"${dataOf(option)}>${option.text}</option>`)}`

export const infoMark = (help: string) => html` <i class="bi bi-info-circle help" data-help="${help}"></i>`

export type RecordForm<R> = ReturnType<typeof recordForm<R>>

interface RecordFormOptions<R> {
  /** Keeps the ids of two forms on one page apart. */
  prefix?: string
  checks?: Check<R>[]
  /** Brings a box into view that may be out of sight, before the cursor goes there. */
  reveal?: (box: HTMLElement) => void
}

export function recordForm<R>(fields: readonly Field<R>[], { prefix = '', checks = [], reveal }: RecordFormOptions<R> = {}) {
  const id = (name: string) => prefix + (fields.find(field => field.name === name)?.id ?? name)
  const box = (name: keyof R & string) => the<Box & HTMLElement>(`#${CSS.escape(id(name))}`)
  const start = ({ kind, start, options }: Field<R>) =>
    start ?? (kind === 'choice' ? (options?.[0]?.value ?? '') : kind === 'switch' || kind === 'amount' ? 0 : '')

  function control({ name, kind = 'text', options = [], required, longest, hint, kept, sides = {} }: Field<R>): Markup {
    const marks = html`id="${id(name)}" name="${name}"${required ? html` required` : ''}${longest ? html` maxlength="${longest}"` : ''}${hint ? html` placeholder="${hint}"` : ''}`
    if (kind === 'choice') return html`<select class="form-select" ${marks}>${optionList(options)}</select>`
    if (kind === 'switch') {
      const [off, on] = Object.entries(sides).map(([id, text]) => html`<span id="${prefix}${id}">${text}</span>`)
      return html`<div class="form-check form-switch ${off && 'sides'}"><input class="form-check-input" type="checkbox" role="switch" ${marks}>${off}${on}</div>`
    }
    if (kind === 'picture') return pictureBox(id(name), name, kept)
    if (kind === 'secret') return secretBox(html`${marks} autocomplete="new-password"`)
    if (kind === 'date') return html`<input class="form-control" type="date" ${marks}>`
    if (kind === 'lines') return html`<textarea class="form-control" rows="3" ${marks}></textarea>`
    if (kind === 'amount') return html`<input class="form-control amount" type="number" step="any" ${marks}>`
    return html`<input class="form-control" type="text" autocomplete="off" ${marks}>`
  }

  const write = (field: Field<R>, value: unknown) => {
    const target = box(field.name)
    if (field.kind === 'picture') return showPicture(target as HTMLInputElement, String(value ?? ''))
    if (isSwitch(target)) target.checked = Number(value) === 1
    else target.value = field.blank && Number(value) === 0 ? '' : String(value ?? start(field))
  }
  const taken = (field: Field<R>) => {
    const source = box(field.name)
    if (isSwitch(source)) return source.checked ? 1 : 0
    const text = source.value
    return typeof start(field) === 'number' ? Number(text || start(field)) : text
  }

  const block = (field: Field<R>) =>
    field.kind === 'hidden'
      ? html`<input type="hidden" id="${id(field.name)}" name="${field.name}">`
      : html`<div class="col-${field.wide ?? 3}" id="${field.blockId && prefix + field.blockId}"><label for="${id(field.name)}">${field.label}${
          field.required && html` <span class="needed">*</span>`
        }${field.help && infoMark(field.help)}</label>${control(field)}</div>`

  /** Takes away what was marked as wrong, too. */
  const clear = () => box(fields[0]!.name).form?.reset()

  const form = {
    fields,
    box,
    /** The boxes, in the order of the table. */
    markup: html`<div class="row g-3">${fields.map(block)}</div>`,
    /** Some of the boxes side by side, for a form with an order of its own. They share the line: when one is hidden, the others widen. */
    line: (...names: (keyof R & string)[]) => html`<div class="row g-3 line">${names.map(name => block(fields.find(field => field.name === name)!))}</div>`,
    /** Writes the boxes, and leaves alone what else stands in the same HTML form. */
    put(record: Partial<R>) {
      for (const field of fields) write(field, record[field.name])
    },
    fill(record: Partial<R>) {
      clear()
      form.put(record)
    },
    reset() {
      clear()
      for (const field of fields) write(field, start(field))
    },
    collect: () => Object.fromEntries(fields.map(field => [field.name, taken(field)])) as R,
    /** Replaces a choice's options and keeps what was chosen, when it is still there. */
    setOptions(name: keyof R & string, options: readonly Option[]) {
      const list = box(name)
      const chosen = list.value
      list.innerHTML = optionList(options).text
      if (options.some(({ value }) => String(value) === chosen)) list.value = chosen
    },
    /** Hides or shows a field with its label; a hidden box is never required. */
    showField(name: keyof R & string, on: boolean) {
      const target = box(name)
      const place = target.closest('[class*=col-]')!
      place.classList.toggle('d-none', !on)
      const line = place.closest<HTMLElement>('.line')
      if (line) line.hidden = !line.querySelector(':scope > :not(.d-none)')
      target.toggleAttribute('required', on && fields.find(field => field.name === name)!.required === true)
    },
    /** Takes the user to the first box; what is typed there replaces what it holds. */
    focus() {
      const first = box(fields.find(({ kind }) => kind !== 'hidden')!.name)
      focusQuietly(first)
      if (first instanceof HTMLInputElement) first.select()
    },
    /** Names the first thing that is wrong and takes the user there. */
    async approved(record: R) {
      for (const check of checks) {
        const fault = await check(record)
        if (!fault) continue
        if (fault === true) return false
        await ui.alert(fault.title, fault.text, fault.icon ?? 'warning')
        if (fault.field) {
          const faulty = box(fault.field as keyof R & string)
          reveal?.(faulty)
          faulty.focus()
        }
        return false
      }
      return true
    },
  }
  return form
}
