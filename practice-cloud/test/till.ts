// A counter that asks the practice cloud as the Sales page does: the same requests in the same order.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { cameBack } from '../../src/books/documents.ts'
import { openCloud } from '../../src/core/host/cloud.ts'
import type { Host } from '../../src/core/host/host.ts'
import type { Session } from '../../src/core/host/session.ts'
import { readReply } from '../../src/core/rules/reply.ts'
import type { Request } from '../../src/server/answers.ts'
import { openUnfinished } from '../../src/toolkit/host/unfinished.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { type PracticeCloud, practiceCloud } from '../cloud.ts'
import { type Company, openCompany } from '../companies.ts'
import { speaksOtherwise } from '../other-voice.ts'
import { openOnBoth } from './both.ts'

export interface Sale {
  party: number
  lines: [prod_id: number, qty: number, price: number, tax: number][]
  cash?: number
  bank?: number
  /** The advances that pay a part of the bill. */
  advances?: [adv_id: number, amount: number][]
  day?: string
}

/** A server that the counter asks instead of the cloud, and the cloud behind it. */
interface Near {
  cloud: PracticeCloud
  base: string
  headers: Record<string, string>
}

/**
 * Opens a counter, which can `ask` an endpoint, `sell`, and so on. `by`: the id of its user. `onBoth`: MariaDB keeps the books, too, and must answer everything
 * as SQLite does. `near`: another server that it asks.
 */
export async function openTill({ onBoth = false, company = 'NIVRA1', by = 1, near = undefined as Near | undefined } = {}) {
  const open = onBoth ? (one: Company) => (one.code === company ? openOnBoth(one) : openCompany(one)) : undefined
  const cloud = near?.cloud ?? (await practiceCloud({ open }))
  if (!near) onTestFinished(() => cloud.close())
  const { base, headers } = near ?? { base: cloud.base, headers: {} }
  const db = cloud.books(company)
  await db.update('user_mas', {}, { desk_auth_key: 'till' })
  const login = { getUserDetails: () => ({ user_id: by, user_type: 1, desk_auth_key: 'till' }), getSecureCode: () => company } as unknown as Session

  const ask = async (endpoint: string, fields: object = {}, as = by): Promise<Request> => {
    const login = { user_id: as, desk_auth_key: 'till', secure_code: company }
    const response = await fetch(base + endpoint, { method: 'POST', headers, body: JSON.stringify({ ...fields, ...login }) })
    const told = await response.text()
    return speaksOtherwise ? (readReply(endpoint, told) as Request) : JSON.parse(told) // scenarios read the replies of Nivra's own servers as they are
  }
  const must = async (endpoint: string, fields: object = {}, as = by) => {
    const reply = await ask(endpoint, fields, as)
    if (!reply.success) throw new Error(`${endpoint}: ${reply.message}`)
    return reply
  }

  /** Saves a bill, or corrects the one with this id. What cash and bank don't pay stays on credit. */
  async function sell({ party, lines, cash = 0, bank = 0, advances = [], day = today(new Date()) }: Sale, invoiceId?: number) {
    const before = invoiceId ? (await must('getInvoiceProducts_desk', { invoiceId })).data : []
    const products = new Set<number>([...before.map(({ prod_id }: Request) => prod_id), ...lines.map(([prod_id]) => prod_id)])
    const batches = []
    for (const prod_id of products) {
      const sold = before.reduce((sum: number, line: Request) => sum + (line.prod_id === prod_id ? line.qty + line.free_qty : 0), 0)
      const now = lines.filter(([id]) => id === prod_id)
      const qty = now.reduce((sum, [, qty]) => sum + qty, 0) - sold
      if (qty === 0) continue
      await must('saveStockSales_desk', { data: { prod_id, qty, date: day, created_usr: by } })
      batches.push({
        prod_id,
        date: day,
        created_usr: by,
        lines: now.length > 0 ? now.map(([, qty]) => ({ batch_id: null, qty })) : [{ batch_id: null, qty: 0 }],
      })
    }
    const items = lines.map(([prod_id, qty, price, tax]) => ({
      prod_id,
      qty,
      price,
      free_qty: 0,
      batch_id: null,
      mrp: 0,
      totalPrice: qty * price,
      taxPercent: tax,
      p_tot_cgst: (qty * price * tax) / 200,
      p_tot_sgst: (qty * price * tax) / 200,
    }))
    const sum = (amounts: number[]) => Number(amounts.reduce((total, amount) => total + amount, 0).toFixed(2))
    const [subtotal, cgst, sgst] = [sum(items.map(item => item.totalPrice)), sum(items.map(item => item.p_tot_cgst)), sum(items.map(item => item.p_tot_sgst))]
    const total = Math.round(subtotal + cgst + sgst)
    const { data: saved } = await must('generateInvoice_desk', {
      data: {
        invoiceId,
        customerId: party,
        invDate: day,
        salesType: 0,
        created_usr: by,
        items,
        totals: { discount: 0, subtotal, cgst, sgst, grandTotal: total },
      },
    })
    for (const batch of batches) await must('saveStockSalesBatch_desk', { data: { ...batch, bill_mas_id: saved.invoiceId } })

    const { data: old } = await must('getOldInvoiceDetails_desk', { inv_id: saved.invoiceId })
    const applied = sum(advances.map(([, amount]) => amount))
    // A corrected bill gives back its whole advance before it takes it again.
    if (old.adv_inv_amt) {
      const { data: header } = await must('getAccMasById_desk', { accMasId: old.acc_id })
      const [advance] = await db.query<{ rem_adv_amt: number }>('SELECT rem_adv_amt FROM adv_pay WHERE id = ?', header.adv_id)
      await must('applyAdvanceAmount_desk', { data: { adv_id: header.adv_id, amt: advance!.rem_adv_amt + old.adv_inv_amt } })
    }
    for (const [adv_id, amount] of advances) {
      const [advance] = await db.query<{ rem_adv_amt: number }>('SELECT rem_adv_amt FROM adv_pay WHERE id = ?', adv_id)
      await must('applyAdvanceAmount_desk', { data: { adv_id, amt: amount - advance!.rem_adv_amt } })
    }
    const due = sum([total, -applied])
    const kept = { in_cash: Math.min(cash, due), in_bank: Math.min(bank, sum([due, -Math.min(cash, due)])) }
    const split = { ...kept, in_credit: sum([due, -kept.in_cash, -kept.in_bank]), org_bank_id: 1 }
    const header = { date: day, inv_amt: total, cus_id: party, adv_inv_amt: applied, advId: advances.at(-1)?.[0] ?? 0, tot_cgst: cgst, tot_sgst: sgst }
    if (old.acc_id) {
      await must('updateAccMas_desk', { id: old.acc_id, ...header })
      await must('updateAccDet_desk', { acc_id: old.acc_id, ...split, entry_stat: 0, ed_date: day })
    } else {
      const { insertId } = await must('insertAccMas_desk', { inv_id: saved.invoiceId, ...header })
      await must('insertAccDet_desk', { acc_id: insertId, per_id: 0, ...split, ent_dt: day })
    }

    const [{ tax_type }] = (await db.query('SELECT tax_type FROM cus_mas WHERE id = ?', party)) as [{ tax_type: number }]
    const earlier = old.old_det ?? { in_cash: 0, in_bank: 0, in_credit: 0 }
    const move = (per_id: number, diff: number) => must('updatePerMasAmount_desk', { per_id, diff, date_d: day })
    await move(1, split.in_cash - earlier.in_cash)
    await move(2, split.in_bank - earlier.in_bank)
    await move(3, split.in_credit - earlier.in_credit)
    await move(4, total - cgst - sgst - (old.old_inv_amt - old.tot_cgst - old.tot_sgst))
    if (old.acc_id && old.tax_type !== tax_type) {
      for (const head of old.tax_type ? [24] : [22, 23]) await move(head, -(old.tax_type ? old.tot_cgst + old.tot_sgst : old.tot_cgst))
      Object.assign(old, { tot_cgst: 0, tot_sgst: 0 })
    }
    if (tax_type === 1) await move(24, cgst + sgst - old.tot_cgst - old.tot_sgst)
    else for (const head of [22, 23]) await move(head, cgst - old.tot_cgst)
    await move(13, old.adv_inv_amt - applied)

    const excess = { target_cash: sum([cash, -kept.in_cash]), target_bank: sum([bank, -kept.in_bank]) }
    if (old.linkedAdvance || excess.target_cash + excess.target_bank > 0)
      await must('reconcileInvoiceAdvance_desk', {
        cus_id: party,
        invoice_adv_id: saved.invoiceId,
        ...excess,
        entry_date: day,
        cancel_if_zero: true,
        description: 'Excess',
      })
    return { id: saved.invoiceId as number, number: saved.invNum_pass as string, total }
  }

  const balances = async () =>
    Object.fromEntries(
      (
        await db.query<{ per_id: number; amount: number }>(
          `SELECT per_id, ROUND(SUM(amount), 2) AS amount FROM (
             SELECT per_id, per_amt AS amount FROM per_mas_trans UNION ALL SELECT head, amount FROM ${cameBack.postings} b
           ) sums GROUP BY per_id`,
        )
      ).map(({ per_id, amount }) => [per_id, amount]),
    )

  /** The same cloud, as the host's own work asks it. */
  const host = openCloud(cloud.base, login)
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  /** The unfinished saves that a PC keeps. Opened again it is the same PC after a restart. */
  const openSaves = (pc = 'counter') => {
    const own = join(folder, pc)
    mkdirSync(own, { recursive: true })
    return openUnfinished({ folder: own, session: { ...login, onChange: () => {} }, cloud: host, tell: () => {} } as unknown as Host)
  }

  return { cloud, db, ask, must, sell, balances, host, openSaves }
}
