// Opens the record behind an entry for editing, and leaves the way back.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { isBuilt } from '../../toolkit/page/go.ts'
import { goFrom } from '../../toolkit/page/return-trip.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { type Address, addressOf, type Named } from '../../toolkit/rules/records.ts'
import { orgTypes, type ScreenName } from '../../toolkit/rules/screens.ts'
import type { SettlementAsked } from '../operations.ts'
import type { Line } from '../rules/entries.ts'
import { paymentTypes, sourceOf } from '../rules/sources.ts'

const payroll: Address = { screen: 'payroll', query: {} }

/** Where a named record opens; an education business bills its fees on a page of their own. */
export async function recordAddress(named: Named) {
  const billsFees = named.type === 'SALE' && Number((await ask('getOrganisation')).org_type) === orgTypes.education
  const address = addressOf(named, billsFees)
  return address && isBuilt(address.screen) ? address : undefined
}

/** Whether a record of this type can open at all: what has no screen yet leads nowhere. */
export function opensType(type: string) {
  const address = addressOf({ type, pass: 1 })
  return address !== undefined && isBuilt(address.screen)
}

export function leadsOn(line: Line) {
  const source = sourceOf(line)
  if (!source) return false
  if (source === 'payroll') return isBuilt('payroll')
  if ('settlement' in source) return opensType(paymentTypes[source.settlement.kind]!)
  return 'number' in source ? opensType(source.prefer === 'sale' ? 'SALE' : 'PURCHASE') : addressOf(source) !== undefined && opensType(source.type)
}

/** The screen of what is pending, on the payment when the server knows it. */
async function paymentAddress(asked: SettlementAsked) {
  const found = await ask('resolveLedgerSettlement', asked)
  const type = paymentTypes[asked.kind]!
  if (found?.sub_type === 'mixed') return { screen: 'creditors' as const, query: {} }
  const address = addressOf({
    type: found?.sub_type === 'provision' ? 'Provision Payment' : type,
    pass: found?.pass,
    group: found?.group_id,
    isWhole: found?.full_set === 1,
  })!
  const { type_pass } = address.query
  return found ? address : { ...address, query: type_pass ? { type_pass } : {} }
}

async function addressBehind(line: Line) {
  const source = sourceOf(line)!
  if (source === 'payroll') return payroll
  if ('settlement' in source) return paymentAddress(source.settlement)
  if (!('number' in source)) return recordAddress(source)
  const found = await must('resolveVoucherRef', { ref: source.number, prefer: source.prefer })
  if (found) return recordAddress(found)
  ui.toast('Entry not found', 'info', `Could not find invoice ${source.number}.`, 2500)
}

/** `state` is what the screen needs to stand again as it does now. */
export const openSource = (line: Line, page: ScreenName, state: () => object) =>
  guardEditDelete(async () => {
    const address = await addressBehind(line)
    if (address) goFrom(page, state(), address)
  })
