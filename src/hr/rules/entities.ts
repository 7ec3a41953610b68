// The lists that HR keeps. Each row describes one: `page/entity-list.ts` draws its list and its form from the row, the server takes from it the table, the
// rights, and which records can't be deleted because others use them.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { type Column, circle } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { AnyField, Field } from '../../toolkit/rules/record-fields.ts'
import type { HrRight } from '../../toolkit/rules/screens.ts'
import { asset } from './assets.ts'
import { type Boot, type Branch, type Department, type Designation, type EmpType, isWorking, type Shift } from './boot.ts'
import { boxTexts } from './employee.ts'
import { growth } from './growth.ts'
import { hiring } from './hiring.ts'
import { paperwork } from './paperwork.ts'
import { pill, type Tone } from './tones.ts'
import { dayText, hoursAndMinutes, timeOfDay } from './words.ts'

/** The lists of `Boot` that fields choose from: the field with the stored value, and the one with the name. */
export const lists = {
  employees: { key: 'emp_id', name: 'emp_name' },
  departments: { key: 'id', name: 'dept_name' },
  designations: { key: 'id', name: 'desig_name' },
  emp_types: { key: 'type_code', name: 'type_name' },
  branches: { key: 'id', name: 'branch_name' },
  shifts: { key: 'id', name: 'shift_name' },
  leave_types: { key: 'id', name: 'lt_name' },
} as const
export type ListName = keyof typeof lists

interface InHr {
  from?: ListName
  /** The text of the empty choice. Without it the user must choose. */
  none?: string
  /** The type in the database, where the field's kind doesn't decide it. */
  stored?: 'whole' | 'money' | 'text'
  /** The tones of a choice's values. With them its column shows pills. */
  tones?: Record<string, Tone>
}
export type HrField<R> = Field<R> & InHr
export type AnyHrField = AnyField & InHr

export interface Entity<R> {
  /** The name of one record: "Department". */
  word: string
  icon: string
  table: string
  /** The list of `Boot` that has these records, so no page asks for them separately. */
  list?: ListName
  /** The order in which the server returns the records: "eff_date DESC". */
  order?: string
  fields: readonly HrField<R>[]
  /** What a new record begins with, in boxes that mean 0 when the user empties them. */
  begins?: Partial<R>
  columns: (boot: Boot) => Column<R>[]
  /** The form has the full width. */
  isWide?: true
  /** The text of the empty list, where "No departments yet" doesn't fit. */
  empty?: string
  /**
   * The right to read the list; without it everybody may. Of records that name an employee, `own` shows each user only theirs, `team` also those of their
   * people.
   */
  sees?: HrRight | 'own' | 'team'
  /** True when the employee may see the record about them. Until then only HR and managers do. */
  tells?: (row: R) => boolean
  /** The right to add and change records, HR's by default. */
  edits?: HrRight
  /** The field that no two records share. */
  unique?: keyof R & string
  /** Two records may be identical. Without this, an identical one counts as the same, sent twice. */
  alike?: true
  /** Columns without a field in the form, by their type. */
  more?: { whole?: string; money?: string; text?: string }
  /** Returns fields that are worked out from the record, not stored. */
  follows?: (row: R) => Partial<R>
}

/** Returns a record's name; '' when the list doesn't have the id. */
const nameIn = <L extends ListName>(boot: Boot, list: L, id: unknown) => {
  const { key, name } = lists[list]
  const row = (boot[list] as unknown as Record<string, unknown>[]).find(row => String(row[key]) === String(id))
  return row ? String(row[name]) : ''
}
/** Returns how many working employees have this value, such as a department's id. */
const staffOf = (boot: Boot, field: 'dept_id' | 'desig_id' | 'branch_id' | 'shift_id' | 'emp_type', value: unknown) =>
  boot.employees.filter(employee => isWorking(employee) && employee[field] === value).length

const withCode = (name: string, code: string) => html`<span class="text-nowrap"><b>${name}</b>${code && html` <span class="muted">${code}</span>`}</span>`
const minutes = (start: number) => ({ kind: 'amount', min: 0, start, wide: 4, stored: 'whole' }) as const
/** Kept as a text, for an amount has only two decimals. */
const degrees = { kind: 'amount', step: '0.0000001', start: '', wide: 4, stored: 'text' } as const

const department: Entity<Department> = {
  word: 'Department',
  icon: 'bi-building',
  table: 'department_mas',
  list: 'departments',
  unique: 'dept_name',
  fields: [
    { name: 'dept_name', label: 'Department name', required: true, wide: 8, longest: 60 },
    { name: 'dept_code', label: 'Code', wide: 4, longest: 20 },
    { name: 'parent_id', label: 'Parent department', kind: 'choice', from: 'departments', none: '— None —', wide: 6, start: 0 },
    { name: 'head_emp_id', label: 'Department head', kind: 'choice', from: 'employees', none: '— None —', wide: 6, start: 0 },
    { name: 'descr', label: 'Description', wide: 12, longest: 200 },
  ],
  columns: boot => [
    { name: 'dept_name', head: 'Department', wide: true, show: ({ dept_name, dept_code }) => withCode(dept_name, dept_code) },
    { name: 'parent_id', head: 'Parent', value: ({ parent_id }) => nameIn(boot, 'departments', parent_id) || '—' },
    {
      name: 'head_emp_id',
      head: 'Head',
      value: ({ head_emp_id }) => nameIn(boot, 'employees', head_emp_id) || '—',
      show: ({ head_emp_id }) => {
        const name = nameIn(boot, 'employees', head_emp_id) || '—'
        return head_emp_id ? html`<div class="party-name">${circle(name)}<span>${name}</span></div>` : name
      },
    },
    { name: 'staff', head: 'Employees', kind: 'count', value: ({ id }) => staffOf(boot, 'dept_id', id) },
    { name: 'descr', head: 'Description', rest: true },
  ],
}

const designation: Entity<Designation> = {
  word: 'Designation',
  icon: 'bi-award',
  table: 'designation_mas',
  list: 'designations',
  unique: 'desig_name',
  fields: [
    { name: 'desig_name', label: 'Designation', required: true, wide: 6, longest: 60 },
    { name: 'dept_id', label: 'Department', kind: 'choice', from: 'departments', none: '— Any —', wide: 6, start: 0 },
    { name: 'grade', label: 'Grade / band', wide: 6, longest: 20 },
    { name: 'level_no', label: 'Level (1 = top)', kind: 'amount', start: 0, blank: true, wide: 6, stored: 'whole' },
  ],
  columns: boot => [
    { name: 'desig_name', head: 'Designation', rest: true, show: ({ desig_name }) => html`<b>${desig_name}</b>` },
    { name: 'dept_id', head: 'Department', value: ({ dept_id }) => nameIn(boot, 'departments', dept_id) || 'Any' },
    { name: 'grade', head: 'Grade' },
    { name: 'level_no', head: 'Level', kind: 'count', words: ({ level_no }) => (level_no ? String(level_no) : '') },
    { name: 'staff', head: 'Employees', kind: 'count', value: ({ id }) => staffOf(boot, 'desig_id', id) },
  ],
}

const empType: Entity<EmpType> = {
  word: 'Employee Type',
  icon: 'bi-tags',
  table: 'emp_type_mas',
  list: 'emp_types',
  unique: 'type_name',
  fields: [{ name: 'type_name', label: 'Employee Type', required: true, wide: 12, longest: 60 }],
  columns: boot => [
    { name: 'type_name', head: 'Employee Type', rest: true, show: ({ type_name }) => html`<b>${type_name}</b>` },
    { name: 'staff', head: 'Employees', kind: 'count', value: ({ type_code }) => staffOf(boot, 'emp_type', type_code) },
  ],
}

const branch: Entity<Branch> = {
  word: 'Branch',
  icon: 'bi-geo-alt',
  table: 'branch_mas',
  list: 'branches',
  unique: 'branch_name',
  empty: 'No branchs yet',
  fields: [
    { name: 'branch_name', label: 'Branch name', required: true, wide: 8, longest: 60 },
    { name: 'branch_code', label: 'Code', wide: 4, longest: 20 },
    { name: 'address', label: 'Address', wide: 12, longest: 200 },
    { name: 'lat', label: 'Latitude (geo-fence)', ...degrees, hint: '12.3051828' },
    { name: 'lng', label: 'Longitude', ...degrees, hint: '76.6551205' },
    { name: 'geo_radius_m', label: 'Clock-in radius (m, 0 = off)', ...minutes(0) },
  ],
  columns: boot => [
    { name: 'branch_name', head: 'Branch', wide: true, show: ({ branch_name, branch_code }) => withCode(branch_name, branch_code) },
    { name: 'address', head: 'Address', rest: true },
    {
      name: 'geo_radius_m',
      head: 'Geo-fence',
      value: ({ geo_radius_m }) => (geo_radius_m ? `${geo_radius_m} m` : 'Off'),
      show: ({ geo_radius_m }) => (geo_radius_m ? pill(`${geo_radius_m} m`, 'info') : 'Off'),
    },
    { name: 'staff', head: 'Employees', kind: 'count', value: ({ id }) => staffOf(boot, 'branch_id', id) },
  ],
}

const shift: Entity<Shift> = {
  word: 'Shift',
  icon: 'bi-clock',
  table: 'shift_mas',
  list: 'shifts',
  unique: 'shift_name',
  fields: [
    { name: 'shift_name', label: 'Shift name', required: true, wide: 6, longest: 40 },
    { name: 'start_time', label: 'Start', kind: 'time', required: true, wide: 3 },
    { name: 'end_time', label: 'End', kind: 'time', required: true, wide: 3 },
    { name: 'grace_min', label: 'Late grace (min)', ...minutes(0) },
    { name: 'early_grace_min', label: 'Early-out grace (min)', ...minutes(0) },
    { name: 'break_min', label: 'Unpaid break (min)', ...minutes(0) },
    { name: 'full_day_min', label: 'Full day after worked (min)', ...minutes(480) },
    { name: 'half_day_min', label: 'Half day after worked (min)', ...minutes(240) },
    { name: 'ot_after_min', label: 'Overtime after in-office (min)', ...minutes(540) },
    { name: 'color', label: 'Colour', kind: 'colour', start: '#4f46e5', wide: 3 },
    { name: 'is_night', label: 'Night shift (ends next day)', kind: 'switch', start: 0, wide: 9 },
  ],
  begins: { grace_min: 10, early_grace_min: 10, break_min: 60 },
  columns: boot => [
    {
      name: 'shift_name',
      head: 'Shift',
      rest: true,
      show: ({ shift_name, color, is_night }) =>
        html`<i class="swatch" style="--tint: ${color}"></i> <b>${shift_name}</b>${is_night === 1 && html` ${pill('Night', 'violet')}`}`,
    },
    { name: 'timing', head: 'Timing', wide: true, value: ({ start_time, end_time }) => `${timeOfDay(start_time)} – ${timeOfDay(end_time)}` },
    { name: 'grace', head: 'Grace', value: ({ grace_min, early_grace_min }) => `${grace_min}m late · ${early_grace_min}m early` },
    { name: 'break_min', head: 'Break', value: ({ break_min }) => `${break_min}m` },
    { name: 'full', head: 'Full / half day', value: ({ full_day_min, half_day_min }) => `${hoursAndMinutes(full_day_min)} / ${hoursAndMinutes(half_day_min)}` },
    { name: 'ot_after_min', head: 'OT after', value: ({ ot_after_min }) => hoursAndMinutes(ot_after_min) },
    { name: 'staff', head: 'Employees', kind: 'count', value: ({ id }) => boot.employees.filter(({ shift_id }) => shift_id === id).length },
  ],
}

export interface Holiday {
  id: number
  hol_date: Day
  hol_name: string
  hol_type: string
  /** 0 for all branches. */
  branch_id: number
}
export const holidayTypes = {
  national: { label: 'National', color: '#4f46e5' },
  festival: { label: 'Festival', color: '#d97706' },
  company: { label: 'Company', color: '#0d9488' },
  optional: { label: 'Optional / restricted', color: '#64748b' },
} as const
/** Returns the `label` and `color` of a type of holiday, such as "national". An unknown type is shown as it is. */
export const holidayType = (type: string) =>
  (Object.hasOwn(holidayTypes, type) ? holidayTypes[type as keyof typeof holidayTypes] : undefined) ?? {
    label: type || 'Holiday',
    color: holidayTypes.festival.color,
  }

const holiday: Entity<Holiday> = {
  word: 'Holiday',
  icon: 'bi-calendar-heart',
  table: 'harlo_holiday',
  order: 'hol_date',
  fields: [
    { name: 'hol_date', label: 'Date', kind: 'date', required: true, wide: 6 },
    { name: 'hol_name', label: 'Holiday name', hint: 'e.g. Diwali', required: true, wide: 6, longest: 80 },
    {
      name: 'hol_type',
      label: 'Type',
      kind: 'choice',
      options: Object.entries(holidayTypes).map(([value, { label }]) => ({ value, text: label })),
      keeps: true,
      start: 'festival',
      wide: 6,
    },
    { name: 'branch_id', label: 'Applies to', kind: 'choice', from: 'branches', none: 'All branches', start: 0, wide: 6 },
  ],
  columns: boot => [
    { name: 'hol_date', head: 'Date', kind: 'date', show: ({ hol_date }) => dayText(hol_date) },
    { name: 'hol_name', head: 'Holiday', rest: true },
    { name: 'hol_type', head: 'Type', value: ({ hol_type }) => holidayType(hol_type).label },
    { name: 'branch_id', head: 'Branch', value: ({ branch_id }) => nameIn(boot, 'branches', branch_id) || 'All branches' },
  ],
}

export const entities = { department, designation, emp_type: empType, branch, shift, holiday, ...hiring, ...growth, asset, ...paperwork }
export type EntityName = keyof typeof entities
export type RowOf<Name extends EntityName> = { [One in Name]: (typeof entities)[One] extends Entity<infer R> ? R : never }[Name]

/** Returns the description of HR's list with this name, such as "shift"; undefined when there is no such list. */
export const entityNamed = (name: unknown) =>
  typeof name === 'string' && Object.hasOwn(entities, name) ? (entities[name as EntityName] as unknown as Entity<{ id: number }>) : undefined

/** Returns the type of a field's column in the database: "money", "whole" or "text", unless the field names another. */
export const storedAs = ({ kind, start, stored }: AnyHrField) =>
  stored ?? (kind === 'amount' ? 'money' : kind === 'switch' || typeof start === 'number' ? 'whole' : 'text')

/** Returns a record of one of HR's lists with all its fields. Servers leave out what is 0 or empty, and as the lists differ, the host doesn't fill it in. */
export function wholeRow<Name extends EntityName>(name: Name, told: object): RowOf<Name> {
  const { fields, follows } = entities[name] as unknown as Entity<object>
  const empty = (fields as readonly AnyHrField[]).flatMap(field => (field.kind === 'section' ? [] : [[field.name, storedAs(field) === 'text' ? '' : 0]]))
  const row = { ...Object.fromEntries(empty), ...told }
  return { ...follows?.(row), ...row } as RowOf<Name>
}

/** Returns a record from the form of one of HR's lists as servers take it: each value is the text of its box; a switch is 0 or 1. */
export function rowSent(list: EntityName, row: object) {
  const boxes = (entities[list].fields as readonly AnyHrField[]).filter(({ kind = 'text' }) => !['section', 'switch', 'hidden'].includes(kind))
  const typed = Object.fromEntries(Object.entries(row).filter(([name]) => boxes.some(box => box.name === name)))
  const isEmptyAt0 = (name: string) => {
    const { blank, kind, options = [] } = boxes.find(box => box.name === name)!
    return blank || (kind === 'choice' && !options.some(({ value }) => value === 0))
  }
  return { ...row, ...boxTexts(typed, isEmptyAt0) }
}

/**
 * Returns all fields whose choices come from `list`, such as "departments". Each has its `table` and `column`, and in `word` what a record of that table is
 * called, such as "Job opening". A record that is chosen in such a field can't be deleted.
 */
export const fieldsChoosingFrom = (list: ListName) =>
  Object.values(entities).flatMap(({ table, word, fields }) =>
    (fields as readonly AnyHrField[]).flatMap(({ name, from }) => (from === list ? [{ table, word, column: name }] : [])),
  )
