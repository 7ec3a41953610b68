// Measures the GST returns: the boxes of GSTR-3B, and a GSTR-2B with 5,000 documents.
import { type Gstr2bJson, reportedDocuments } from '../src/filing/rules/gstr2b.ts'
import { matchBooks } from '../src/filing/rules/match-books.ts'
import type { GstInputRow } from '../src/gst/rules/excel-report.ts'
import { addMonths, today } from '../src/toolkit/rules/calendar.ts'
import type { Measure, Row } from './bench.ts'
import type { Trial } from './trial.ts'

const DOCUMENTS = 5000
const gstin = '29ABCPL1234F1Z0'
const ctin = '29AAGFD5540B1ZQ'
const month = addMonths(today(new Date()), -1).slice(0, 7)
const dayOf = (place: number) => String((place % 28) + 1).padStart(2, '0')
const amountOf = (place: number) => ({ txval: 100 + (place % 700), igst: 18 + (place % 90) })

/** Returns a GSTR-2B with so many documents of one supplier. Their numbers are others than in the books, so that matching is hard. */
const statementOf = (many: number): Gstr2bJson => ({
  gendt: `14-${today(new Date()).slice(5, 7)}-${today(new Date()).slice(0, 4)}`,
  docdata: {
    b2b: [
      {
        ctin,
        trdnm: 'Deccan Consumer Distributors',
        inv: Array.from({ length: many }, (_, place) => ({
          inum: `DCD/${100_000 + place}`,
          dt: `${dayOf(place)}-${month.split('-').reverse().join('-')}`,
          val: 900,
          pos: '29',
          ...amountOf(place),
        })),
      },
    ],
  },
})

/** Matches so many documents with as many purchases, and returns the milliseconds. */
function matched(many: number) {
  const { b2b } = reportedDocuments(statementOf(many))
  const books = Array.from({ length: many }, (_, place): GstInputRow => {
    const { txval: taxable, igst } = amountOf(place)
    return {
      type: 'Purchase',
      gst_num: ctin,
      cus_name: 'Deccan Consumer Distributors',
      inv_num: `P${place}`,
      inv_date: `${month}-${dayOf(place + 3)}`,
      invoice_value: 900,
      taxable,
      igst,
      cgst: 0,
      sgst: 0,
    }
  })
  const from = performance.now()
  matchBooks(b2b, books, month)
  return performance.now() - from
}

const box = '.step-panel[data-step=prepare]:not([hidden]) [data-path="osup_det.txval"]'

export function returnsOfAMonth(trial: Trial, blank: Measure): Row[] {
  const { page, cloud, opens, presses } = trial
  let turn = 0
  let isIn = false
  async function openTables() {
    // With a login to the portal, the tables are what the page shows first.
    if (!isIn) await cloud.books().insert('gst_login', { gstin, gst_username: 'lakshmi', valid_till: '9999-12-31 00:00:00', opened: '{}' })
    isIn = true
    return opens('gstr3b_filing', box)
  }
  return [
    { what: 'Opening gstr3b_filing until a box takes a figure', go: openTables, against: blank, limit: 3 },
    {
      what: 'A figure typed into the tables of GSTR-3B',
      async go() {
        if (!page.url().endsWith('/gstr3b_filing')) await openTables()
        await page.click(box)
        const time = await presses('7')
        // Cleared, because the next row couldn't leave the page with unsaved entries.
        await page.click('#btnClearForm')
        await page.waitForSelector('.swal2-confirm')
        await page.keyboard.press('y')
        await page.waitForSelector('.swal2-popup', { hidden: true })
        return time
      },
      limit: 16,
      goes: 9,
    },
    {
      what: `A letter in the search over ${DOCUMENTS} documents of GSTR-2B`,
      async go() {
        if (!page.url().endsWith('/gstr2b_download')) {
          const kept = { gstin, ret_period: month.split('-').reverse().join(''), downloaded_at: `${month}-15 10:00:00`, user_id: 1, doc_count: DOCUMENTS }
          await cloud.books().insert('gst_statement', { ...kept, gendt: '', data: JSON.stringify(statementOf(DOCUMENTS)) })
          await opens('gstr2b_download', '#documents tr[data-rk]')
          await page.click('#docSearch')
        }
        return presses(turn++ % 2 === 0 ? '4' : 'Backspace') // each key finds other documents
      },
      limit: 16,
      goes: 12,
    },
    {
      what: `Matching ${DOCUMENTS} documents of one supplier with as many purchases`,
      go: async () => matched(DOCUMENTS),
      against: { what: 'half as many of each', go: async () => matched(DOCUMENTS / 2) },
      limit: 3,
    },
  ]
}
