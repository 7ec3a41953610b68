// Measures e-way bills and e-invoices: how much they slow the pages, and how long a driver waits for a number.
import { practicePassword } from '../practice-cloud/logins.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

/** Runs in the page: asks for an e-way bill, and returns the milliseconds until its number is shown. */
async function generated() {
  const from = performance.now()
  document.querySelector<HTMLElement>('#generateEwayBtn')!.click()
  while (!document.querySelector('.swal2-popup')?.textContent?.includes('EWB No')) await new Promise(done => setTimeout(done))
  return performance.now() - from
}

export function goodsOnTheirWay(trial: Trial): Row[] {
  const { host, windows, cloud, page, origin } = trial
  const turn = (on: boolean) => host.ask('saveSettings', { e_way_bill_enabled: on ? '1' : '0', e_invoice_enabled: on ? '1' : '0' }, windows.main)
  const opening = (screen: string, on: boolean) => async () => {
    await turn(on)
    await trial.opens(screen, 'input:focus') // the page reads the settings that the next opening uses
    const time = await trial.opens(screen, 'input:focus')
    await turn(false)
    return time
  }

  let isReady = false
  /** Opens a bill with a vehicle, and stores the login to the portal. */
  async function open() {
    const db = cloud.books()
    const [bill] = await db.query<{ id: number }>('SELECT id FROM bill_mas WHERE cus_id = 1003 AND del_flag = 0 ORDER BY id DESC LIMIT 1')
    await db.update('bill_mas', { id: bill!.id }, { vehicle_no: 'KA09B1207', trans_type: 1, distance: '12' })
    await db.insert('portal_login', { org_id: 1, ewb_username: 'shree_api', ewb_password: practicePassword })
    await turn(true)
    await page.goto(`${origin}/billing?edit=${bill!.id}`)
    await page.waitForSelector('#billingTableBody [data-field=qty]')
    isReady = true
  }

  return [
    ...['billing', 'purchaseorder'].map(screen => ({
      what: `Opening ${screen} with e-way bills and e-invoices on`,
      go: opening(screen, true),
      against: { what: 'the same with both off', go: opening(screen, false) },
      limit: 1.1,
      goes: 20,
    })),
    {
      what: 'An e-way bill with a stored login until its number shows, each answer taking 50 ms',
      async go() {
        if (!isReady) await open()
        cloud.misbehave('*', 'far')
        const time = await page.evaluate(generated)
        cloud.behave()
        await page.locator('.swal2-confirm').click()
        await page.waitForSelector('.swal2-popup', { hidden: true })
        await trial.quiet()
        await cloud.books().update('bill_mas', {}, { ewb_no: '' })
        await page.evaluate(() => {
          const bill = window as unknown as { einvoiceMeta: object }
          bill.einvoiceMeta = { ...bill.einvoiceMeta, ewbNo: '' }
        })
        return time
      },
      limit: 200,
    },
  ]
}
