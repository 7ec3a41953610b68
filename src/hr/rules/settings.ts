// The company's settings of HR: texts under their keys. A row says what a key is called, and what holds until somebody changes it.
import type { HrField } from './entities.ts'

export interface OnboardTask {
  task: string
  cat: string
}
export interface TaxSlab {
  from: number
  to: number
  amt: number
}
/** A slab that ends above this has no end. */
export const NO_END = 9_000_000

type SettingField = HrField<Record<string, string | number>>
const number = { kind: 'amount', wide: 4 } as const

/** Plain keys, by the tab that they stand on. */
export const settingFields = {
  time: [
    { name: 'default_week_off', label: 'Weekly off', kind: 'weekdays', start: '0', wide: 12 },
    { name: 'late_count_halfday', label: 'Late marks that cost half a day', start: 3, ...number },
    { name: 'notice_days_default', label: 'Notice period (days)', start: 30, ...number },
  ],
  stat: [
    { name: 'pf_rate', label: 'PF, employee (%)', start: 12, ...number },
    { name: 'pf_wage_ceiling', label: 'PF wage ceiling (₹)', start: 15_000, ...number },
    { name: 'min_wage_monthly', label: 'Minimum monthly wage (₹, 0 = not set)', start: 0, ...number },
    { name: 'esi_rate', label: 'ESI, employee (%)', start: 0.75, ...number },
    { name: 'esi_gross_ceiling', label: 'ESI up to a gross of (₹)', start: 21_000, ...number },
  ],
} satisfies Record<string, SettingField[]>

const counts = ['late_count_halfday', 'notice_days_default']
/** Why something can't be kept. */
export function settingFault(name: string, value: unknown) {
  const field = (Object.values(settingFields).flat() as SettingField[]).find(field => field.name === name)
  if (field?.kind !== 'amount') return
  if (!(Number(value) >= 0)) return `${field.label}: must be 0 or more`
  if (counts.includes(name) && !Number.isInteger(Number(value))) return `${field.label}: must be a whole number`
}

const lists = {
  exit_checklist: ['Laptop and phone returned', 'Keys returned', 'Work handed over', 'Advances settled', 'Full and final statement signed'],
  onboard_checklist: [
    { task: 'Collect Aadhaar, PAN and bank details', cat: 'Documents' },
    { task: 'Sign the appointment letter', cat: 'Documents' },
    { task: 'Create the login', cat: 'IT' },
    { task: 'Show the workplace', cat: 'General' },
  ] satisfies OnboardTask[],
  pt_slabs: [
    { from: 0, to: 24_999, amt: 0 },
    { from: 25_000, to: 99_999_999, amt: 200 },
  ] satisfies TaxSlab[],
}

export const firstSettings: Record<string, string> = {
  ...Object.fromEntries(Object.values(settingFields).flatMap(fields => fields.map(({ name, start }) => [name, String(start)]))),
  ...Object.fromEntries(Object.entries(lists).map(([name, value]) => [name, JSON.stringify(value)])),
}

/** A list that a setting holds; one that can't be read is empty. */
export function listIn<Item>(text: string | undefined): Item[] {
  try {
    const list = JSON.parse(text || '[]')
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

const lines = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)

/** One task a line. */
export const exitTasks = lines
/** "Task | Category" */
export const onboardTasks = (text: string): OnboardTask[] =>
  lines(text).map(line => {
    const [task = '', cat = ''] = line.split('|').map(part => part.trim())
    return { task, cat: cat || 'General' }
  })
export const onboardText = (tasks: OnboardTask[]) => tasks.map(({ task, cat }) => `${task} | ${cat}`).join('\n')

/** As they are kept, from what was typed. */
export const slabs = (typed: Record<keyof TaxSlab, string>[]): TaxSlab[] =>
  typed.map(({ from, to, amt }) => ({ from: Number(from) || 0, to: Number(to) || 0, amt: Number(amt) || 0 })).sort((a, b) => a.from - b.from)
