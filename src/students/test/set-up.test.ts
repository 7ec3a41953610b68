import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { pending } from '../../books/pending.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a class is set up from its first student to its fees, and billed only once when the answer got lost', async () => {
  const { page, cloud, origin } = await openScreen('batch_students', { company: 'NIVRA4' })
  const db = cloud.books('NIVRA4')
  const choose = async (choices: Record<string, string>) => {
    for (const [id, text] of Object.entries(choices)) {
      await page.waitForFunction(
        (id, text) => [...(document.getElementById(id) as HTMLSelectElement).options].some(option => option.text === text),
        {},
        id,
        text,
      )
      await page.$eval(
        `#${id}`,
        (box, text) => {
          const select = box as HTMLSelectElement
          select.value = [...select.options].find(option => option.text === text)!.value
          select.dispatchEvent(new Event('change', { bubbles: true }))
        },
        text,
      )
    }
  }
  const agree = async (text: string) => {
    await page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
    await page.click('.swal2-confirm')
    await page.waitForFunction(text => !document.querySelector('.swal2-popup')?.textContent?.includes(text), {}, text)
  }

  // A student from another state stays so, whatever is corrected here, and so does the phone number that another PC has corrected meanwhile.
  await choose({ classSelect: 'Class 6', batchSelect: '2026-27' })
  await page.waitForSelector('#studentRows tr[data-rk]')
  const [far] = await db.query<{ id: number; cus_name: string }>('SELECT id, cus_name FROM cus_mas WHERE cus_cat = 3 AND tax_type = 1')
  await db.update('cus_mas', { id: far!.id }, { cus_phone: '9845099999' })
  await page.hover(`[data-rk="student:${far!.id}"]`)
  await page.locator(`[data-rk="student:${far!.id}"] ::-p-text(Edit)`).click()
  await page.waitForSelector('#cus_name:focus')
  await page.locator('#father_name').click({ count: 3 }) // the page may still be scrolling
  await page.keyboard.type('Joseph')
  await press(page, 'Alt+S')
  await page.waitForFunction(() => (document.querySelector('#studentCancel') as HTMLElement).hidden)
  expect((await db.query('SELECT father_name, cus_phone, tax_type, batch_id FROM cus_mas WHERE id = ?', far!.id))[0]).toEqual({
    father_name: 'Joseph',
    cus_phone: '9845099999',
    tax_type: 1,
    batch_id: 2,
  })

  // A frequency whose answer got lost is no second one when it is saved again.
  await page.goto(`${origin}/fee_frequency`)
  await page.waitForSelector('#fees [data-box=freq]')
  await (await page.$$('#fees [data-box=freq]')).at(-1)!.select('Yearly')
  cloud.misbehave('saveProductFrequencies_desk', 'lost', 1)
  await press(page, 'Alt+S')
  await agree('Failed')
  await press(page, 'Alt+S')
  await page.waitForSelector('.say-toast ::-p-text(updated successfully)')
  expect(await db.query('SELECT prod_id FROM prd_freq WHERE del_flag = 0 GROUP BY prod_id HAVING COUNT(*) > 1')).toEqual([])

  // Two fees for them, with amounts.
  await page.goto(`${origin}/fee_assign`)
  await choose({ classSelect: 'Class 6', batchSelect: '2026-27' })
  await page.click('#stepNext')
  await page.waitForSelector('#feeChoices label')
  for (const fee of ['Tuition Fee', 'Computer Lab Fee']) await page.locator(`#feeChoices label ::-p-text(${fee})`).click()
  await page.click('#stepNext')
  await page.waitForSelector('#feeAmounts input')
  for (const [place, amount] of ['1000', '590'].entries()) await (await page.$$('#feeAmounts input'))[place]!.type(amount)
  await page.click('#stepNext')
  await page.waitForSelector('#feeReview ::-p-text(5 students)')
  await page.click('#stepNext')
  await page.waitForSelector('#assigned ::-p-text(Class 6)')

  // Two amounts are changed in the list; the first one's save leaves the other as it was typed.
  const row = async (fee: string) => {
    const [{ id } = { id: 0 }] = await db.query<{ id: number }>(
      `SELECT f.id FROM class_fee f JOIN prd_freq q ON q.id = f.prd_freq_id JOIN prod_mas p ON p.id = q.prod_id
       WHERE f.class_id = 8 AND f.batch_id = 2 AND f.del_flag = 0 AND p.prod_name = ?`,
      fee,
    )
    return `#assigned [data-rk="classFee:${id}"]`
  }
  const [tuition, lab] = [await row('Tuition Fee'), await row('Computer Lab Fee')]
  for (const [fee, amount] of [
    [lab, '600'],
    [tuition, '1100'],
  ]) {
    await page.hover(fee!)
    await page.click(`${fee} [data-action=edit]`)
    await page.keyboard.type(amount!)
  }
  await page.keyboard.press('Enter')
  await page.waitForSelector(`${tuition} ::-p-text(1,100.00)`)
  expect(await page.$eval(`${lab} input`, box => box.value)).toBe('600')
  await page.click(`${lab} [data-action=cancel]`)
  await page.waitForSelector(`${lab} ::-p-text(590.00)`)
  await page.waitForSelector('#assigned .head ::-p-text(Total ₹ 1,690.00)')

  await db.update('prd_freq', {}, { freq_id: 3 }) // some had yearly and monthly ones with the term
  await db.insert('cus_mas', { cus_name: 'Zoya Khan', cus_cat: 3, class_id: 8, roll_no: '11' })
  await page.goto(`${origin}/fee_sheet`)
  await choose({ classSelect: 'Class 6', batchSelect: '2026-27' })
  await page.click('#loadSheetBtn')
  await page.waitForSelector('#feeSheet input[data-box=per]')
  await page.waitForSelector('#withoutBatch ::-p-text(Zoya Khan)') // or nobody would notice that she is never billed
  await page.type('#feeSheet input[data-box=per]', '10')
  expect(await page.$eval('#feeSheet input[data-box=amt]', box => (box as HTMLInputElement).value)).toBe('169.00')
  await page.keyboard.press('Enter') // to the next student's concession, not to the next box of this one
  expect(await page.evaluate(() => [...document.querySelectorAll('#feeSheet input[data-box=per]')].indexOf(document.activeElement!))).toBe(1)
  const [first] = await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE class_id = 8 AND batch_id = 2 ORDER BY cus_name, id')
  const owed = async () => (await pending(db, 'feeBill', { party: first!.id })).map(({ final_credit }) => final_credit)
  const before = await owed()
  cloud.misbehave('generateEduBill_desk', 'lost', 1)
  await press(page, 'Alt+S')
  await agree('5 student')
  await agree('Failed')
  await press(page, 'Alt+S')
  await agree('5 student')
  await page.waitForSelector('.say-toast ::-p-text(billed successfully)')
  expect(await owed()).toEqual([...before, 1521])
  expect(await disagreements(db)).toEqual([])

  // One of these bills is corrected at the desk. It names no bank, and the page asks for none.
  const [billed] = await db.query<{ id: number }>('SELECT id FROM edu_bill_mas WHERE cus_id = ? ORDER BY id DESC LIMIT 1', first!.id)
  await page.goto(`${origin}/educationbill?edit=${billed!.id}`)
  await page.waitForSelector('#billingTableBody [data-field=prod_price]')
  await press(page, 'Alt+S')
  await page.waitForSelector('#accountingModal.show')
  await press(page, 'Control+j')
  await press(page, 'Control+s')
  await page.waitForSelector('#accountingModal', { hidden: true })
  expect(await owed()).toEqual([...before, 1521])

  // Fees whose answer got lost are in the list that the user is told to look at.
  await page.goto(`${origin}/fee_assign`)
  await choose({ classSelect: 'Class 5', batchSelect: '2026-27' })
  await page.click('#stepNext')
  await page.locator('#feeChoices label').click()
  await page.click('#stepNext')
  await page.locator('#feeAmounts input').fill('1000')
  await page.click('#stepNext')
  await page.waitForSelector('#feeReview ::-p-text(5 students)')
  cloud.misbehave('generateClassFeeMappings_desk', 'lost', 1)
  await page.click('#stepNext')
  await page.waitForSelector('.swal2-popup ::-p-text(look at the list)')
  await page.waitForSelector('#assigned ::-p-text(Class 5)')
})

test('a student who leaves the school is taken off his class, so that he isn’t billed with it; a home in another state doesn’t change his tax', async () => {
  const { page, cloud, origin } = await openScreen('login', { company: 'NIVRA4' })
  const db = cloud.books('NIVRA4')
  const [pupil] = await db.query<{ id: number; class_id: number }>("SELECT id, class_id FROM cus_mas WHERE cus_cat = 3 AND cus_name = 'Aarav Rao'")
  expect(pupil!.class_id).toBeGreaterThan(0)
  await page.goto(`${origin}/studentcreate?edit=${pupil!.id}`)
  await page.waitForFunction(() => (document.querySelector('[data-for=class_id]') as HTMLInputElement | null)?.value === 'Class 1')
  await page.focus('[data-for=class_id]')
  await page.keyboard.type('Select')
  await page.keyboard.press('Enter')
  await page.focus('[data-for=state_id]')
  await page.keyboard.type('Kerala')
  await page.keyboard.press('Enter')
  await press(page, 'Alt+S')
  await page.waitForSelector('.say-toast ::-p-text(Student Updated)')
  const saved = await db.query('SELECT class_id, state_name, tax_type FROM cus_mas WHERE id = ?', pupil!.id)
  expect(saved).toEqual([{ class_id: 0, state_name: 'Kerala', tax_type: 0 }])
})

test('students from a workbook are imported once, without an error, when the button is pressed twice', async () => {
  const { page, cloud, folder } = await openScreen('batch_students', { company: 'NIVRA4' })
  await page.waitForFunction(() => ['classSelect', 'batchSelect'].every(id => (document.getElementById(id) as HTMLSelectElement).options.length > 1))
  for (const id of ['classSelect', 'batchSelect']) await page.select(`#${id}`, '1')
  await page.waitForFunction(() => document.querySelector('#listOf')?.textContent?.includes('LKG'))
  const file = join(folder, 'class.csv')
  writeFileSync(file, `${'\n'.repeat(14)}Name,Roll No,Father Name,Phone,Address,Email\nAsha Rao,31,,9845011111,Mysuru,`)
  const [chooser] = await Promise.all([page.waitForFileChooser(), page.click('#uploadExcelBtn')])
  await chooser.accept([file])
  const button = (await page.waitForSelector('#confirmImportBtn:enabled'))!
  await button.evaluate(button => {
    for (let press = 0; press < 2; press++) (button as HTMLElement).click()
  })
  await page.waitForSelector('.swal2-popup ::-p-text(Students imported successfully)')
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'bulkImportStudents_desk')).toHaveLength(1)
  expect(await cloud.books('NIVRA4').query("SELECT class_id FROM cus_mas WHERE cus_name = 'Asha Rao' AND roll_no = '31'")).toEqual([{ class_id: 1 }])
})

test('students are entered one after the other without a pause, however far the server is', async () => {
  const { page, cloud } = await openScreen('batch_students', { company: 'NIVRA4' })
  await page.waitForFunction(() => ['classSelect', 'batchSelect'].every(id => (document.getElementById(id) as HTMLSelectElement).options.length > 1))
  await page.waitForFunction(() => document.activeElement?.matches('[data-for=classSelect]'))
  cloud.misbehave('getStudentsByBatch_desk', 'far')
  for (const text of ['LKG', '2025-26', 'Asha Rao', '31', 'Ravi', '9845011111', 'Mysuru', '', '', 'Zoya Khan', '32', 'Imran', '9845022222', 'Mysuru', '', '']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter') // the last one of each is on the button
  }
  const entered = () => cloud.books('NIVRA4').query("SELECT cus_name, father_name FROM cus_mas WHERE roll_no IN ('31', '32') ORDER BY id")
  await expect.poll(entered).toEqual([
    { cus_name: 'Asha Rao', father_name: 'Ravi' },
    { cus_name: 'Zoya Khan', father_name: 'Imran' },
  ])
})

test('a class is found by its number and changed without the mouse; the list behind still has it', async () => {
  const { page } = await openScreen('class_master', { company: 'NIVRA4' })
  await page.waitForSelector('#classRows tr[data-rk]')
  await page.type('#classSearch', '12')
  for (const key of ['ArrowDown', 'Enter', 'Enter'] as const) await page.keyboard.press(key)
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#class_name')!.value === 'Class 10')
  expect(await page.$eval('#classRows', rows => rows.textContent)).toContain('Class 10') // it was read anew
})
