// The host of a counter in the restaurant, without its pages.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { billingWork } from '../../billing/host/work.ts'
import { aSale } from '../../billing/test/a-sale.ts'
import { openCloud } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
import type { Session } from '../../core/host/session.ts'
import type { KotRequest } from '../../print/rules/ticket.ts'
import type { Page } from '../../shell/windows.ts'
import { openUnfinished } from '../../toolkit/host/unfinished.ts'
import { originTable } from '../../trade/host/origins.ts'
import type { SalePayment } from '../../trade/operations.ts'
import type { Origins } from '../../trade/rules/origins.ts'
import { openHeldOrders } from '../host/held-orders.ts'
import type { HeldOrder } from '../rules/held-order.ts'

/**
 * Drops whatever it is told, since no page is open.
 */
export const page = { tell: () => {} } as unknown as Page
export const ticket: KotRequest = { kotNo: 1, customerName: '-', items: [{ name: 'Masala Dosa', qty: '1' }] }

/** A counter of the restaurant. Another one on the same folder is the same PC after a restart. */
export async function openHost(cloud: PracticeCloud, user_id: number, folder = mkdtempSync(join(tmpdir(), 'nivra-'))) {
  // This needs a running test to attach to. Two hosts on one folder both remove it, and `force`
  // keeps the second removal from failing because the folder is gone.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const desk_auth_key = `key-${user_id}`
  // The same key goes into the row of the user and into the session, so that the two agree.
  await cloud.books('NIVRA3').update('user_mas', { id: user_id }, { desk_auth_key })
  const login = { user_id, user_type: 1, desk_auth_key }
  // Read at each `getUserDetails`, so a logout counts from the next call on. `onChange` does
  // nothing, so no listener hears of it.
  let isIn = true
  const session = { getUserDetails: () => (isIn ? login : null), getSecureCode: () => 'NIVRA3', onChange: () => {} } as unknown as Session
  const tickets: { request: KotRequest; why?: string }[] = []
  const origins = originTable()
  const through = openCloud(cloud.base, session)
  const told: string[] = []
  const windows = { warn: async (_title: string, text: string) => void told.push(text) } as unknown as Host['windows']
  const left: number[] = []
  /** The orders of bills that wait on this PC. */
  const billed: Origins[] = []
  // `push` returns the new length, which is at least 1, so taking a ticket succeeds every time.
  const take = async (request: KotRequest, why?: string) => ({ success: tickets.push({ request, why }) > 0 })
  // `leaveUnpaid` is declared further down, so the callback may run only after that line; called
  // while `openHeldOrders` is still running, it would throw.
  const held = openHeldOrders(
    { folder, session, cloud: through, windows },
    { take },
    origins,
    async (id, from) => {
      // Noted before the call, so an attempt that fails is listed too.
      left.push(id)
      return leaveUnpaid(id, from)
    },
    () => billed,
  )
  /** `request`: null when no kitchen ticket is printed. */
  const hold = (entry: HeldOrder, from: number | null = null, request: KotRequest | null = ticket) =>
    held.work.holdOrder({ entry, from, ...(request && { ticket: request }), patience: 300 }, page)
  // An order that was refused shows its refusal in place of its key.
  const keys = async () => {
    const { here, shared } = await held.work.getHeldOrders(undefined, page)
    return { here: here.map(({ entry, refused }) => refused ?? entry.key), shared: shared.map(({ hold_key }) => hold_key) }
  }
  const open = (key: string, force = false) => held.work.openHeldOrder({ key, force }, page)
  // Works on the same folder, session and cloud as the held orders, so a logout reaches both.
  const unfinished = openUnfinished({ folder, session, cloud: through, tell: () => {} } as unknown as Host)
  const { saveSale, saveSalePayment, leaveUnpaid } = billingWork(unfinished, origins)
  // The draft defaults to the key of the held order. Without a held order a draft must be passed,
  // or reading the key throws. `heldOrder` comes after `others` and wins over one given there.
  function bill(heldOrder: Origins['heldOrder'], lines: Parameters<typeof aSale>[1] = [[1, 1, 90]], draft = heldOrder!.key, others: Origins = {}) {
    const sale = aSale(1000, lines)
    return saveSale({ ...sale, draft, bill: { ...sale.bill, origins: { ...others, heldOrder } } }, page)
  }
  // The arrays are handed out themselves, not as copies: a test sees them grow, and can push to
  // `billed` to change what the held orders are given.
  return {
    ...held,
    hold,
    bill,
    pay: (payment: SalePayment) => saveSalePayment(payment, page),
    unfinished,
    keys,
    open,
    tickets,
    told,
    left,
    billed,
    origins,
    folder,
    cloud: through,
    // Nothing sets this back; to be logged in again, a test opens another host on the same folder.
    logOut: () => void (isIn = false),
  }
}
