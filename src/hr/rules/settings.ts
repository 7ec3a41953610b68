// The company's settings for HR. They are stored as texts; a row has a setting's label, and the value that holds until somebody changes it.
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
/** A slab up to more than this has no upper limit. */
export const NO_END = 9_000_000
/** The upper limit that Nivra enters for such a slab. */
export const NO_LIMIT = 99_999_999

type SettingField = HrField<Record<string, string | number>>
const number = { kind: 'amount', wide: 4 } as const

/** Settings with a single value, by the tab that shows them. */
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
/** Returns why a setting can't have this value; undefined when it can. */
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
    { from: 25_000, to: NO_LIMIT, amt: 200 },
  ] satisfies TaxSlab[],
}

/** The settings of a new company. */
export const firstSettings: Record<string, string> = {
  ...Object.fromEntries(Object.values(settingFields).flatMap(fields => fields.map(({ name, start }) => [name, String(start)]))),
  ...Object.fromEntries(Object.entries(lists).map(([name, value]) => [name, JSON.stringify(value)])),
}

/** Returns the list in a setting's text, which is JSON. Empty when the text can't be read. */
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

/** Returns the tasks of an exit from a text with one in each line. */
export const exitTasks = lines
/** Returns the onboarding tasks in a text that has one in each line: "Task | Category". Without a category it is "General". */
export const onboardTasks = (text: string): OnboardTask[] =>
  lines(text).map(line => {
    const [task = '', cat = ''] = line.split('|').map(part => part.trim())
    return { task, cat: cat || 'General' }
  })
/** Returns the text for onboarding tasks, with one in each line: "Task | Category". */
export const onboardText = (tasks: OnboardTask[]) => tasks.map(({ task, cat }) => `${task} | ${cat}`).join('\n')

/** Returns the slabs of professional tax from the typed texts, lowest first. */
export const slabs = (typed: Record<keyof TaxSlab, string>[]): TaxSlab[] =>
  typed.map(({ from, to, amt }) => ({ from: Number(from) || 0, to: Number(to) || 0, amt: Number(amt) || 0 })).sort((a, b) => a.from - b.from)
