// Measures the billing of fees in a school with 3,000 students and 20,000 open bills.
import type { Measure, Row } from './bench.ts'
import { atCloud } from './road.ts'
import type { Trial } from './trial.ts'

/**
 * Copy `n` gets the id 1,000,000 + n in whichever table it is made. The ids in the books must be
 * lower, or the two would collide. Because the numbers are the same in every table, copies can
 * refer to each other without a lookup.
 */
const unseen = 1_000_000

/** Adds `many` copies of the record `from`. `changes`: other values for some fields, as SQL in which `n` counts the copies. */
async function copies({ cloud }: Trial, table: string, from: number, many: number, changes: Record<string, string> = {}) {
  const db = cloud.books()
  const [record] = await db.query(`SELECT * FROM ${table} WHERE id = ?`, from)
  // One SQL expression for each field. A field without a change is selected by its own name, which
  // gives the value of the copied record. With the fields id, cus_name and roll_no and the change
  // `roll_no: 'n'`, the list becomes `1000000 + n,cus_name,n`.
  const values = Object.keys(record!).map(name => (name === 'id' ? `${unseen} + n` : (changes[name] ?? name)))
  // The count starts with a row of 1 before `many` is compared, so `many` must be at least 1. The
  // inner SELECT gives a single record, so there is one copy for each number.
  await db.query(
    `WITH RECURSIVE n(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM n WHERE n < ${many})
       INSERT INTO ${table} (${Object.keys(record!)}) SELECT ${values} FROM n, (SELECT * FROM ${table} WHERE id = ${from}) RETURNING 1`,
  )
}

export function feesOfASchool(school: Trial, shop: Trial, blank: Measure): Row[] {
  const { cloud } = school
  const db = cloud.books()
  // Returns the first field of the first row. It throws when there is no row, but MIN and MAX
  // return a row with null when nothing matches.
  const number = async (sql: string) => Object.values((await db.query<Record<string, number>>(sql))[0]!)[0]!

  let enrolled: Promise<void> | undefined
  /** Adds students until there are 3,000, 200 of them in a class that pays 10 fees. */
  const enrol = () =>
    (enrolled ??= (async () => {
      // The pupil to copy is in batch 2 already, so the copies need a change only for their class.
      const pupil = await number('SELECT MIN(id) FROM cus_mas WHERE cus_cat = 3 AND class_id = 8 AND batch_id = 2')
      const there = await number('SELECT COUNT(*) FROM cus_mas WHERE cus_cat = 3')
      // Must be counted before the copying. If the class has 5 students, copies 1 to 195 join it
      // and make 200, and the others go to class 7.
      const inClass = await number('SELECT COUNT(*) FROM cus_mas WHERE cus_cat = 3 AND class_id = 8 AND batch_id = 2')
      const changes = { cus_name: "'Student ' || n", roll_no: 'n', class_id: `CASE WHEN n <= ${200 - inClass} THEN 8 ELSE 7 END` }
      await copies(school, 'cus_mas', pupil, 3000 - there, changes)
      const fee = await number("SELECT id FROM prod_mas WHERE prod_name = 'Tuition Fee'")
      await copies(school, 'prod_mas', fee, 10, { prod_name: "'Fee ' || n" })
      // Has to come before the loop, because the new fees have the same class and batch and would
      // be marked as deleted too.
      await db.update('class_fee', { class_id: 8, batch_id: 2 }, { del_flag: 1 })
      for (let at = 1; at <= 10; at++) {
        // `unseen + at` is the id of the fee that was copied just before, for `at` from 1 to 10.
        const prd_freq_id = await db.insert('prd_freq', { prod_id: unseen + at, freq_id: 1 })
        await db.insert('class_fee', { class_id: 8, batch_id: 2, prd_freq_id, prod_Amt: 1000 })
      }
    })())

  // Takes the same steps on both billing pages, which must therefore use the same ids. The text
  // for the customer, "an", has to find somebody in the school as well as in the shop.
  async function line({ page, origin }: Trial, address: string, item: string) {
    const from = performance.now()
    await page.bringToFront()
    await page.goto(`${origin}/${address}`)
    await page.waitForSelector('input:focus')
    for (const [box, typed] of [
      ['customer', 'an'],
      ['product', item],
    ]) {
      // `sendCharacter` enters the whole text at once, so the search isn't timed key by key. In
      // the first round it goes into `#customerSearch`, and the choice comes from
      // `#customerDropdown`.
      await page.focus(`#${box}Search`)
      await page.keyboard.sendCharacter(typed!)
      await page.waitForSelector(`#${box}Dropdown [role=option]`)
      await page.keyboard.press('ArrowDown')
      await page.keyboard.press('Enter')
    }
    await page.waitForFunction(() => !(document.querySelector('#addItemBtn') as HTMLButtonElement).disabled)
    await new Promise(done => setTimeout(done, 50)) // the page would ignore a quicker Enter as a bounced key
    await page.keyboard.press('Enter')
    await page.waitForSelector('#billingTableBody .prod-name-text')
    // The fixed pause of 50 ms is part of this time, on both pages alike. Leaving for the blank
    // page is not, and gives the next opening the same start.
    const took = performance.now() - from
    await page.goto(`${origin}/blank`)
    return took
  }

  // The dates are so far apart that no open bill falls outside them.
  const openBills = () => atCloud(school, 'getfeepenList_desk', { fd: '1970-01-01', td: '2999-12-31' })
  let owed: Promise<void> | undefined
  /** Adds 20,000 open bills. */
  const owe = () =>
    (owed ??= (async () => {
      // The students must exist first, because the bills are given to the copied ones.
      await enrol()
      // Takes one open entry as the pattern, and finds from it the bill and the line with the
      // money that belong together.
      const open = await number('SELECT MAX(acc_id) FROM edu_acc_det WHERE in_credit > 0 AND entry_stat = 0 AND del_flag = 0')
      const bill = await number(`SELECT inv_id FROM edu_acc_mas WHERE id = ${open}`)
      const money = await number(`SELECT MAX(id) FROM edu_acc_det WHERE acc_id = ${open} AND in_credit > 0`)
      // Spreads the bills over the copied students 1 to 2,900, about 7 for each: n = 1 gives
      // 1,000,002, and n = 2,900 gives 1,000,001. At least 2,900 students must have been copied
      // for this.
      const cus_id = `${unseen} + n % 2900 + 1`
      await copies(school, 'edu_bill_mas', bill, 20_000, { cus_id, inv_num: "'FEE' || (90000 + n)" })
      // Copy `n` of the entry points to copy `n` of the bill, and the line with the money below to
      // copy `n` of the entry.
      await copies(school, 'edu_acc_mas', open, 20_000, { cus_id, inv_id: `${unseen} + n` })
      await copies(school, 'edu_acc_det', money, 20_000, { cus_id, acc_id: `${unseen} + n` })
      // Asks the cloud itself whether it counts the copies as open, because a short list would
      // make the row look fast.
      if (JSON.parse((await openBills()).text).data.length < 20_000) throw new Error('The bills are not open')
    })())

  return [
    {
      what: 'Opening educationbill until a fee is a line, 3,000 students',
      // The students are added before `line` starts its clock.
      async go() {
        await enrol()
        return line(school, 'educationbill', 'Tuition')
      },
      against: { what: 'the same on billing', go: () => line(shop, 'billing', 'Basmati') },
      limit: 1.1,
      goes: 8,
    },
    {
      what: 'Opening fee_collect until its first student, 20,000 open bills',
      go: () => school.opens('fee_collect', '.pending-list [data-fold]'),
      against: {
        what: "a blank page and the cloud's answer",
        // The first call also adds the bills, which counts in neither of the two times.
        async go() {
          await owe()
          return (await blank.go()) + (await openBills()).took
        },
      },
      limit: 2,
      goes: 5,
    },
    {
      what: 'A key in the fee sheet, 200 students and 10 fees',
      async go() {
        const { page, origin } = school
        // Only the first key prepares the sheet. The options are awaited because a class or batch
        // can't be selected before it is in its list.
        if (!page.url().endsWith('/fee_sheet')) {
          await enrol()
          await page.goto(`${origin}/fee_sheet`)
          await page.waitForSelector('#classSelect option[value="8"]')
          await page.waitForSelector('#batchSelect option[value="2"]')
          await page.select('#classSelect', '8')
          await page.select('#batchSelect', '2')
          // Nothing here chooses a year, so this waits until the page has one.
          await page.waitForFunction(() => (document.querySelector('#yearSelect') as HTMLSelectElement).value)
          await page.click('#loadSheetBtn')
          await page.waitForSelector('#feeSheet input:focus')
          // The footer names all 200 students only when the whole sheet is there; a key before
          // that would meet a smaller one.
          await page.waitForFunction(() => document.querySelector('#feeSheet tfoot')?.textContent?.includes('200 students'))
        }
        return school.presses('7')
      },
      limit: 16,
      goes: 10,
    },
  ]
}
