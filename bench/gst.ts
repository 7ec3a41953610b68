// Measures the GST reports of a large company's month: a section of GSTR-1, the accountant's six tabs, and the workbook with all of them.
import { addDays, addMonths, monthEnd, monthStart, today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import { atCloud } from './road.ts'
import type { Trial } from './trial.ts'

/** Runs in the page: sets the period, presses the button, and returns the milliseconds until the rows are there. Setting the period asks nothing yet. */
async function pressed({ from, to, button, rows }: { from: string; to: string; button: string; rows: string }) {
  const box = (id: string) => document.querySelector<HTMLInputElement>(id)!
  box('#fromDate').value = from
  box('#toDate').value = to
  for (const list of document.querySelectorAll('tbody')) list.replaceChildren()
  const start = performance.now()
  document.querySelector<HTMLElement>(button)!.click()
  while (!document.querySelector(rows) || document.querySelector('.swal2-popup')) await new Promise(done => setTimeout(done))
  document.body.getBoundingClientRect()
  return performance.now() - start
}

export function monthForTheTaxOffice(large: Trial): Row[] {
  const { page, origin, host } = large
  const first = monthStart(addMonths(today(new Date()), -1))
  let turn = 0
  /** Returns another period each time, because answers are kept for a moment. */
  const month = () => ({ from: addDays(first, -++turn), to: monthEnd(first) })

  async function answered(endpoint: string) {
    const { from: fromDate, to: toDate } = month()
    return (await atCloud(large, endpoint, { fromDate, toDate })).took
  }
  const on = async (address: string, ready: string) => {
    if (page.url().endsWith(`/${address}`)) return
    await page.goto(`${origin}/${address}`)
    await page.waitForSelector(ready)
    await new Promise(done => setTimeout(done, 1000))
  }

  return [
    {
      what: 'A month’s B2B section until its rows stand, 4,500 bills',
      async go() {
        await on('gstr1_b2b_sez_de', '#reportBody tr')
        return page.evaluate(pressed, { ...month(), button: '#btnSearch', rows: '#reportBody tr[data-rk]' })
      },
      against: { what: 'the cloud’s answer alone', go: () => answered('getGSTR1B2B_desk') },
      limit: 2,
      goes: 5,
    },
    {
      what: 'A month’s Excel report until its six tabs stand, 4,500 bills',
      async go() {
        await page.goto('about:blank') // so that the tabs begin empty
        await on('excel_report', '.report-list:not([hidden]) tbody tr')
        return page.evaluate(pressed, { ...month(), button: '#loadBtn', rows: '.loaded:not([hidden]) [data-list=gstr1].active' })
      },
      limit: 700, // in milliseconds: the cloud's answer is too quick for a comparison
      goes: 5,
    },
    {
      what: 'The longest wait for the host while a month becomes a workbook',
      async go() {
        let longest = 0
        let last = performance.now()
        const watch = setInterval(() => {
          const now = performance.now()
          longest = Math.max(longest, now - last)
          last = now
        })
        const { from, to } = month()
        const outcome = String(await host.ask('excelReport', { fromDate: from, toDate: to, mode: 'export' }, undefined as never))
        clearInterval(watch)
        if (!outcome.includes('.xlsx')) throw new Error(outcome)
        return longest
      },
      limit: 50,
      goes: 5,
    },
  ]
}
