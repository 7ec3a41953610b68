// Fills letters in from templates: markup with placeholders, such as {{name}}.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { escaped, html } from '../../toolkit/rules/html.ts'
import type { Entity } from './entities.ts'
import { pill } from './tones.ts'

export const letterTypes: Record<string, string> = {
  offer: 'Offer',
  appointment: 'Appointment',
  experience: 'Experience',
  relieving: 'Relieving',
  warning: 'Warning',
  increment: 'Increment',
  custom: 'Custom',
}
export const typePill = (type: string) => pill(Object.hasOwn(letterTypes, type) ? letterTypes[type]! : type, 'violet')

export interface Template {
  id: number
  tpl_name: string
  tpl_type: string
  subject: string
  body: string
}
/** An issued letter, as lists have it. */
export interface Issued {
  id: number
  letter_no: string
  letter_type: string
  letter_date: Day
  subject: string
  /** One of the two ids is 0. */
  emp_id: number
  cand_id: number
  emp_name: string
  cand_name: string
}

const names = [
  'name',
  'emp_code',
  'designation',
  'department',
  'doj',
  'lwd',
  'ctc',
  'join_date',
  'offer_ctc',
  'phone',
  'address',
  'org_name',
  'org_address',
  'date',
  'letter_no',
] as const
/** The values for the placeholders. */
export type Known = Partial<Record<(typeof names)[number], string>>
export const placeholderHint = `Placeholders: ${names.map(name => `{{${name}}}`).join(' ')}`

/**
 * Stands for a value that is missing, so that the user sees the gap before issuing the letter. Only {{letter_no}} stays, for the number is given when the
 * letter is issued.
 */
const GAP = '________'
const filled = (text: string, known: Known, shown: (value: string) => string) =>
  text.replace(/\{\{\s*(\w+)\s*\}\}/g, (mark, name: string) =>
    name === 'letter_no' && !known.letter_no ? '{{letter_no}}' : names.includes(name as never) ? shown(known[name as keyof Known] || GAP) : mark,
  )
/** Returns a plain text with its placeholders, such as {{name}}, filled in. A missing value leaves a gap to see. */
export const filledText = (text: string, known: Known) => filled(text, known, value => value)
/**
 * Returns markup with its placeholders, such as {{name}}, filled in. Values are escaped, so they can't add markup of their own. A missing value leaves a gap to
 * see.
 */
export const filledMarkup = (markup: string, known: Known) => filled(markup, known, value => escaped(value).replaceAll('\n', '<br>'))

export const letterTemplate: Entity<Template> = {
  word: 'Letter template',
  icon: 'bi-file-earmark-richtext',
  table: 'harlo_letter_tpl',
  sees: 'hr',
  empty: 'No templates',
  isWide: true,
  fields: [
    { name: 'tpl_name', label: 'Template name', required: true, wide: 8, longest: 80 },
    {
      name: 'tpl_type',
      label: 'Type',
      kind: 'choice',
      options: Object.entries(letterTypes).map(([value, text]) => ({ value, text })),
      start: 'custom',
      wide: 4,
    },
    { name: 'subject', label: 'Subject', wide: 12, longest: 200 },
    { name: 'body', label: 'Body (HTML allowed — use {{placeholders}})', kind: 'lines', wide: 12 },
  ],
  columns: () => [
    { name: 'tpl_name', head: 'Template', show: ({ tpl_name }) => html`<b>${tpl_name}</b>` },
    { name: 'tpl_type', head: 'Type', value: ({ tpl_type }) => letterTypes[tpl_type] ?? tpl_type, show: ({ tpl_type }) => typePill(tpl_type) },
    { name: 'subject', head: 'Subject', rest: true },
  ],
}

const letter = (...paragraphs: string[]) => paragraphs.map(text => `<p>${text}</p>`).join('\n')
const to = '<b>{{name}}</b><br>{{address}}'
const sign = 'For {{org_name}}<br><br><br>Authorised signatory'
/** The templates that a new company has. */
export const firstTemplates: Omit<Template, 'id'>[] = [
  {
    tpl_name: 'Offer letter',
    tpl_type: 'offer',
    subject: 'Offer of employment — {{designation}}',
    body: letter(
      '<b>{{name}}</b><br>{{phone}}',
      'Dear {{name}},',
      'We are pleased to offer you the position of {{designation}} at {{org_name}}.',
      '</p><table><tr><th>Department</th><td>{{department}}</td></tr><tr><th>Date of joining</th><td>{{join_date}}</td></tr><tr><th>Annual cost to company</th><td>{{offer_ctc}}</td></tr></table><p>',
      'Please sign and return a copy of this letter to accept the offer.',
      sign,
    ),
  },
  {
    tpl_name: 'Appointment letter',
    tpl_type: 'appointment',
    subject: 'Letter of appointment',
    body: letter(
      to,
      'Dear {{name}},',
      'You are appointed as {{designation}} in our {{department}} department from {{doj}}. Your employee code is {{emp_code}}, and your annual cost to company {{ctc}}.',
      'Your work follows the rules of the company as they are in force. Either side may end the employment in writing, with the notice that these rules name.',
      sign,
    ),
  },
  {
    tpl_name: 'Experience letter',
    tpl_type: 'experience',
    subject: 'Experience certificate',
    body: letter(
      'To whom it may concern',
      'This is to certify that {{name}} ({{emp_code}}) worked with {{org_name}} as {{designation}} from {{doj}} to {{lwd}}.',
      'We found the work sincere and wish every success for the future.',
      sign,
    ),
  },
  {
    tpl_name: 'Relieving letter',
    tpl_type: 'relieving',
    subject: 'Relieving letter',
    body: letter(
      to,
      'Dear {{name}},',
      'Your resignation is accepted. You are relieved of your duties as {{designation}} at the close of work on {{lwd}}.',
      'We thank you for your time with {{org_name}}.',
      sign,
    ),
  },
  {
    tpl_name: 'Warning letter',
    tpl_type: 'warning',
    subject: 'Letter of warning',
    body: letter(to, 'Dear {{name}},', 'It has come to our notice that …', 'Please see to it that this does not happen again.', sign),
  },
  {
    tpl_name: 'Increment letter',
    tpl_type: 'increment',
    subject: 'Revision of your salary',
    body: letter(to, 'Dear {{name}},', 'In recognition of your work your annual cost to company is now {{ctc}}.', 'We look forward to working with you.', sign),
  },
]
