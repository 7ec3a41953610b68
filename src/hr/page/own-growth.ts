// Shows which assets an employee has, and how their pay has risen.
import { the } from '../../toolkit/page/dom.ts'
import { listTable } from '../../toolkit/page/list-table.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { joined, type OwnAsset, typeOf } from '../rules/assets.ts'
import { entities } from '../rules/entities.ts'
import type { OwnIncrement } from '../rules/growth.ts'
import { pill } from '../rules/tones.ts'
import { dayText } from '../rules/words.ts'
import { editEntity } from './entity-list.ts'
import { boot, can } from './harlo.ts'

/** Lists an employee's assets in `into`. `notReturned`: the text in place of a missing date of return. `empty`: the text when there are no assets. */
export const listAssets = (into: HTMLElement, assets: readonly OwnAsset[], { notReturned, empty }: { notReturned: string; empty: string }) =>
  listTable<OwnAsset>({
    into,
    title: 'Assets',
    ownCreated: true,
    record: ({ id }) => `allocation:${id}`,
    number: false,
    columns: [
      {
        name: 'asset_name',
        head: 'Asset',
        rest: true,
        show: ({ asset_name }) => html`<b>${asset_name}</b>`,
        second: ({ asset_type, asset_code }) => joined(typeOf(asset_type), asset_code),
      },
      { name: 'serial_no', head: 'Serial' },
      { name: 'issued_on', head: 'Issued', kind: 'date', show: ({ issued_on }) => dayText(issued_on) },
      { name: 'returned_on', head: 'Returned', show: ({ returned_on }) => (returned_on ? dayText(returned_on) : pill(notReturned, 'warn')) },
    ],
    empty,
  }).show(assets)

/** The change of the pay. Here a rise has no "+", unlike in the company's list of increments. */
const change: Column<OwnIncrement> = { name: 'pct', head: 'Change', kind: 'count', words: ({ pct }) => (pct === null ? '—' : `${pct}%`) }

interface Increments {
  emp_id: number
  /** The present pay for a year. */
  ctcNow: number
  increments: readonly OwnIncrement[]
  /** Called after an increment was added. */
  changed: () => unknown
}
/** Lists an employee's increments in `into`, with a button for HR that adds one. */
export function listIncrements(into: HTMLElement, { emp_id, ctcNow, increments, changed }: Increments) {
  const add = async () => {
    if (await editEntity('increment', { emp_id }, { startValues: { inc_type: 'increment', eff_date: today(new Date()), old_ctc: ctcNow } })) await changed()
  }
  into.innerHTML = html`<section class="sheet"><div class="card-head"><h2>Increments & promotions</h2>${
    can('hr') && html`<button type="button" class="card-link">Add</button>`
  }</div><div class="own-increments"></div></section>`.text
  into.querySelector('.card-link')?.addEventListener('click', () => void add())
  const shown = ['eff_date', 'inc_type', 'old_ctc', 'new_ctc', 'pct', 'remarks']
  const columns = (entities.increment.columns(boot) as Column<OwnIncrement>[]).filter(({ name }) => shown.includes(name))
  listTable<OwnIncrement>({
    into: the('.own-increments', into),
    title: 'Increments',
    ownCreated: true,
    record: ({ id }) => `increment:${id}`,
    number: false,
    columns: columns.map(column => (column.name === 'pct' ? change : column)),
    empty: 'No increments recorded',
  }).show(increments)
}
