// The company's assets, and to which employee each is issued.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { wholeRupees } from '../../toolkit/rules/inr.ts'
import type { Entity } from './entities.ts'
import { figure } from './number-boxes.ts'
import { pill } from './tones.ts'
import { dayText } from './words.ts'

export interface Asset {
  id: number
  asset_name: string
  asset_type: string
  asset_code: string
  serial_no: string
  purchase_date: Day
  asset_value: number
  cond: string
  /** "allocated" while an employee has the asset. */
  status: string
  remarks: string
  /** The employee who has the asset. */
  emp_name?: string
}
/** The issue of an asset to an employee. */
export interface Allocation {
  id: number
  asset_id: number
  emp_id: number
  emp_name: string
  asset_name: string
  asset_type: string
  asset_code: string
  serial_no: string
  issued_on: Day
  issue_cond: string
  remarks: string
  /** Empty while the employee still has the asset. */
  returned_on: Day
  return_cond: string
}

/** An issued asset, with what the employee sees of it. */
export type OwnAsset = Pick<Allocation, 'asset_name' | 'asset_type' | 'asset_code' | 'serial_no' | 'issued_on' | 'returned_on'> & { id?: number }

const assetTypes: Record<string, string> = {
  laptop: 'Laptop',
  desktop: 'Desktop',
  phone: 'Mobile phone',
  sim: 'SIM card',
  idcard: 'ID card',
  accesscard: 'Access card',
  vehicle: 'Vehicle',
  tools: 'Tools',
  uniform: 'Uniform',
  furniture: 'Furniture',
  other: 'Other',
}
/** Returns the label of an asset's type. A type of another system keeps its own word. */
export const typeOf = (type: string) => (Object.hasOwn(assetTypes, type) ? assetTypes[type]! : type)
export const conditions = { new: 'New', good: 'Good', fair: 'Fair', damaged: 'Damaged' }
/** Returns the status of an asset after its return in the condition `cond`: "repair" when it is damaged, otherwise "available". */
export const afterReturn = (cond: string) => (cond === 'damaged' ? 'repair' : 'available')
/** Joins the texts that aren't empty: "Laptop · NB-07". */
export const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')

const options = (texts: Record<string, string>) => Object.entries(texts).map(([value, text]) => ({ value, text }))

export const asset: Entity<Asset> = {
  word: 'Asset',
  icon: 'bi-laptop',
  table: 'harlo_asset',
  sees: 'hr',
  alike: true,
  fields: [
    { name: 'asset_name', label: 'Asset name', required: true, wide: 6, longest: 100 },
    { name: 'asset_type', label: 'Type', kind: 'choice', options: options(assetTypes), keeps: true, wide: 6 },
    { name: 'asset_code', label: 'Asset code / tag', wide: 4, longest: 40 },
    { name: 'serial_no', label: 'Serial no. / IMEI', wide: 4, longest: 60 },
    { name: 'purchase_date', label: 'Purchase date', kind: 'date', wide: 4 },
    { name: 'asset_value', label: 'Value (₹)', ...figure, wide: 4 },
    { name: 'cond', label: 'Condition', kind: 'choice', options: options(conditions), keeps: true, wide: 4 },
    {
      name: 'status',
      label: 'Status',
      kind: 'choice',
      options: options({ available: 'Available', repair: 'In repair', retired: 'Retired' }),
      keeps: true,
      wide: 4,
    },
    { name: 'remarks', label: 'Remarks', wide: 12, longest: 200 },
  ],
  columns: () => [
    {
      name: 'asset_name',
      head: 'Asset',
      rest: true,
      show: ({ asset_name }) => html`<b>${asset_name}</b>`,
      second: ({ asset_type, asset_code }) => joined(typeOf(asset_type), asset_code),
    },
    { name: 'serial_no', head: 'Serial' },
    { name: 'purchase_date', head: 'Purchased', kind: 'date', show: ({ purchase_date }) => dayText(purchase_date) },
    { name: 'asset_value', head: 'Value', kind: 'amount', show: ({ asset_value }) => (asset_value ? wholeRupees(asset_value) : '—') },
    { name: 'cond', head: 'Condition' },
    {
      name: 'status',
      head: 'Status / with',
      show: ({ status, emp_name }) =>
        status === 'allocated' && emp_name ? html`${pill('Allocated', 'warn')} ${emp_name}` : pill(status, status === 'available' ? 'good' : 'off'),
      words: ({ status, emp_name }) => (status === 'allocated' && emp_name ? `Allocated ${emp_name}` : status),
    },
  ],
}
