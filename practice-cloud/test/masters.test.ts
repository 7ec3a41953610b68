import { expect, test } from 'vitest'
import { heads } from '../../src/books/heads.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements } from '../agree/disagreements.ts'
import { openTill } from './till.ts'

test('a party and its opening balance are saved together or not at all', async () => {
  const { db, ask, must } = await openTill({ onBoth: true })
  const party = { cus_name: 'Sharada Stores', gst_num: '', cus_cat: 0, tax_type: 0 }
  const both = { ...party, opening: { side: 'sales', debit: 100, credit: 50 } }
  expect(await ask('addCustomer_desk', { customer: both })).toMatchObject({ success: false, message: expect.stringContaining('not both') })
  const bySalesman = await ask('addCustomer_desk', { customer: { ...party, opening: { side: 'sales', credit: 50_000 } } }, 5)
  expect(bySalesman).toMatchObject({ success: false, message: 'Only a manager can enter opening balances' })
  expect((await must('checkCustomerDuplicate', { customer: party })).data).toBe(false)

  await must('addCustomer_desk', { customer: { ...party, opening: { side: 'sales', debit: 1500, credit: 0 } } })
  expect(await ask('addCustomer_desk', { customer: { ...party, cus_name: ' sharada stores' } })).toMatchObject({ success: false })
  const { id } = (await must('getCustomers_desk')).data.find(({ cus_name }: { cus_name: string }) => cus_name === party.cus_name)
  const corrected = (debit: number) => ask('updateCustomer_desk', { customer: { ...party, id, opening: { side: 'sales', debit, credit: 0 } } })
  expect(await corrected(900)).toMatchObject({ success: false, message: expect.stringContaining('already has an opening balance') })
  expect(await corrected(1500)).toMatchObject({ success: true }) // the same one once more
  expect(await ask('updateCustomer_desk', { customer: { ...party, cus_name: 'Nobody' } })).toMatchObject({ success: false }) // whom?
  expect((await must('getDebtorsList_desk', { cus_id: id })).data).toMatchObject([{ final_credit: 1500 }])
  expect((await must('getBillingpurchaseDataother_desk')).data.customers).toContainEqual(expect.objectContaining({ id })) // a customer can also be a supplier
  expect((await must('deleteCusValidation', { id })).data).toEqual({ delete_val: true })
  expect(await ask('deleteCustomer_desk', { id })).toMatchObject({ success: false })
  expect((await must('getCreatedInfo_desk', { module: 'party', ids: [String(id)] })).data.rows[id]).toMatchObject({ by: 'Asha' })
  expect(await disagreements(db)).toEqual([])

  const student = { cus_name: party.cus_name, cus_cat: 3 }
  for (const roll_no of ['1', '2']) await must('addCustomer_desk', { customer: { ...student, class_id: 1, roll_no } }) // students may share names
  const again = await ask('addCustomer_desk', { customer: { ...student, cus_name: 'SHARADA stores', class_id: '1', roll_no: '2' } })
  expect(again).toMatchObject({ success: false, message: expect.stringContaining('same Name, Roll No. and Class') })
})

test('no two ledgers share a name, even when two PCs add them at once', async () => {
  const { ask } = await openTill()
  const tea = { p_name: 'Tea', status: '1', acc_map_id: '5', sub_items: [] }
  const asked = await Promise.all([ask('addParticular_desk', tea), ask('addParticular_desk', { ...tea, p_name: 'tea' })])
  expect(asked.filter(({ success }) => success)).toHaveLength(1)
  const twice = [{ name: 'Chai' }, { name: 'chai' }]
  expect(await ask('addParticular_desk', { ...tea, p_name: 'Snacks', sub_items: twice })).toMatchObject({ message: 'Sub name "Chai" already exists!' })
})

test('expenses are offered under the further names of their ledgers, until the ledger is deleted', async () => {
  const { ask, must } = await openTill()
  const found = async () => (await must('searchParticular_desk', { text: 'green leaves' })).data.length
  await must('addParticular_desk', { p_name: 'Tea', status: '1', acc_map_id: '5', sub_items: [{ name: 'Green leaves' }] })
  expect(await found()).toBe(1)
  const [{ id }] = (await must('searchParticular_desk', { text: 'tea' })).data
  expect(await ask('deleteParticular_desk', { id })).toMatchObject({ success: true })
  expect(await found()).toBe(0)
})

test('a question with a missing value finds no row, also where rows have no value', async () => {
  const { db } = await openTill({ onBoth: true })
  await db.insert('class_mas', { class_name: null })
  expect(await db.find('class_mas', { class_name: null })).toHaveLength(1)
  expect(await db.find('class_mas', { class_name: undefined })).toEqual([])
})

test('an organisation whose GSTIN is on documents can’t be deleted; without documents all can but the last', async () => {
  const { db, ask, must } = await openTill()
  const { org_id } = await must('addOrganisation_desk', { org_name: 'Shree Lakshmi Exports' })
  expect((await ask('deleteOrg_desk', { id: 1 })).message).toContain('Your documents carry')
  await must('deleteDemoData')
  await db.update('user_mas', {}, { godown_id: 0 })
  await must('deleteOrg_desk', { id: 1 })
  expect((await ask('deleteOrg_desk', { id: org_id })).message).toContain('needs an organisation')
})

test('no two products share a barcode or product code, and a new price makes a new batch', async () => {
  const { ask, must } = await openTill()
  const product = { prod_name: 'Apple Iphone', cp: 60_000, mrp: 80_000, barcode_type: 'auto', prod_code: 'AI01', opening_qty: 2 }
  const { data: preview } = await must('getNextAutoBarcode_desk')
  const { data: made } = await must('addProduct_desk', { product })
  expect(made.barcode).toBe(preview.barcode)
  expect(made.barcode).toMatch(/^[A-Z0-9]{3}-[A-Z0-9]{4}-[A-Z0-9]{4}$/)
  expect((await must('suggestProdCode_desk', { prod_name: 'apple ipad' })).data).toEqual({ enabled: true, prod_code: 'AI02' })
  for (const [prod_name, prod_code] of [
    ["Lay's Éclair 5 kg", 'LE5K01'],
    ['आटा गेहूँ', 'आग01'],
  ])
    expect((await must('suggestProdCode_desk', { prod_name })).data.prod_code).toBe(prod_code)

  const other = { prod_name: 'Another', barcode_type: 'manual', barcode: made.barcode }
  expect(await ask('addProduct_desk', { product: other })).toMatchObject({ success: false, message: expect.stringContaining('already assigned') })
  expect(await ask('addProduct_desk', { product: { prod_name: 'Another', prod_code: 'ai01' } })).toMatchObject({ success: false })
  expect((await must('checkProductExist_desk', { prod_name: 'another' })).data.exists).toBe(false) // a refused product leaves nothing behind

  const { data: batch } = await must('addProductBatch_desk', { batch: { prod_id: made.id, mrp: 85_000, barcode_type: 'none' } })
  const { products, batches } = (await must('getBillingData_desk', {})).data
  expect(products.find(({ id }: { id: number }) => id === made.id)).toMatchObject({ batch_id: batch.batch_id, mrp: 85_000, available_stock: 2 })
  const found = (code: string) => batches.find(({ barcode }: { barcode: string }) => barcode === code)
  expect(found(made.barcode)).toMatchObject({ batch_id: made.batch_id, mrp: 80_000 })
  expect(found('AI01')).toMatchObject({ batch_id: made.batch_id })
})

test('automatic barcodes go on counting when typed ones begin like them', async () => {
  const { must } = await openTill({ onBoth: true })
  const codes: number[] = []
  for (const typed of ['-101', '-TEA', '-ABCD-0001', '-00TE-A100'])
    for (const barcode_type of ['manual', 'auto']) {
      const prefix = (await must('getNextAutoBarcode_desk')).data.barcode.slice(0, 3)
      const product = { prod_name: `${typed} ${barcode_type}`, barcode_type, barcode: barcode_type === 'manual' ? prefix + typed : '' }
      const { barcode } = (await must('addProduct_desk', { product })).data
      if (barcode_type === 'auto') codes.push(Number(barcode.slice(4).replace('-', '')))
    }
  expect(codes).toEqual(codes.map((_code, place) => codes[0]! + place))
})

test('a reserve fund keeps its name when an empty one is entered', async () => {
  const { ask, must } = await openTill()
  const { id } = (await must('addReserveFundMaster_desk', { fund_name: 'Repairs' })).data
  expect(await ask('updateReserveFundMaster_desk', { id, fund_name: ' ' })).toMatchObject({ success: false, message: 'Reserve Fund Name cannot be empty.' })
})

test('an import in which products share a barcode is refused as a whole, and names them', async () => {
  const { db, ask } = await openTill({ onBoth: true })
  const [saved] = await db.query('SELECT p.prod_name, b.barcode FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id WHERE b.barcode > 0 ORDER BY b.id')
  const goods = Object.entries({ Soap: '111', Rice: saved!.barcode, Rava: '', Sugar: '', Cola: ' 111', Ghee: '222' })
  const { success, message } = await ask('importProductsExcel_desk', { products: goods.map(([prod_name, Barcode]) => ({ prod_name, Barcode })) })
  expect([success, ...message.split('\n').slice(1)]).toEqual([false, `${saved!.prod_name} and Rice (${saved!.barcode})`, 'Soap and Cola (111)'])
  const soap = { products: [{ prod_name: 'Soap', Barcode: '111' }] }
  await ask('importProductsExcel_desk', soap) // its answer gets lost
  expect(await ask('importProductsExcel_desk', soap)).toMatchObject({ success: false, message: 'Soap already exists' })
})

test('a tax rate in use keeps its value, and an inactive one is switched on again when its name is entered', async () => {
  const { ask, must } = await openTill()
  const rate = async (name: string) => (await must('getTaxMaster_desk')).data.taxes.find(({ tax_name }: { tax_name: string }) => tax_name === name)
  const { id } = await rate('18%')
  for (const [change, message] of [
    [{ tax_name: '5% ', tax_val: '7' }, 'already exists'],
    [{ tax_name: 'Odd', tax_val: '101' }, '0 to 100'],
    [{ id, tax_name: 'GST 18', tax_val: '19' }, 'used'],
  ] as const)
    expect(await ask('saveTax_desk', change)).toMatchObject({ success: false, message: expect.stringContaining(message) })
  expect(await ask('deleteTax_desk', { id })).toMatchObject({ success: false })
  await must('setTaxActive_desk', { id, active: false })
  expect((await must('getTaxes_desk')).data.map(({ tax_val }: { tax_val: number }) => tax_val)).not.toContain(18)
  expect(await ask('saveTax_desk', { tax_name: '18%', tax_val: '12' })).toMatchObject({ success: false })
  expect((await must('saveTax_desk', { tax_name: ' 18% ', tax_val: '18' })).data).toMatchObject({ id, revived: true })
  expect(await ask('deleteTax_desk', { id }, 3)).toMatchObject({ success: false, status: 403 }) // accounts staff may not
})

test('a customer can be deleted, whatever an employee with the same number has got', async () => {
  const { db, must } = await openTill()
  const advance = { adv_date: today(new Date()), per_sub_id: heads.employeeAdvance, cus_id: 1, emp_id: 1, in_cash: 500, in_bank: 0 }
  await must('addAdvanceFull_desk', { data: advance })
  await db.insert('cus_mas', { id: 1, cus_name: 'Sharada Stores', cus_cat: 0 }) // other programs' books begin with 1
  await must('deleteCustomer_desk', { id: 1 })
})

test('a change of what another PC has deleted isn’t reported as saved', async () => {
  const { ask, must } = await openTill()
  const bag = { b_name: 'Jute', prod_id: 1, t_plate: 10, t_bag: 5, n_bag: 5, b_date: '2026-12-24' }
  const { insertId: id } = await must('insertBagEntry', bag)
  await must('deleteBagEntry', { id })
  expect(await ask('updateBagEntry', { id, ...bag })).toMatchObject({ success: false })

  const fee = { prod_id: 1, freq_id: 1, descr: '' }
  await must('saveProductFrequencies_desk', { rows: [fee] })
  const { id: row } = (await must('getProductFrequencies_desk')).data.at(-1)
  await must('deleteProductFrequency_desk', { id: row })
  expect(await ask('saveProductFrequencies_desk', { rows: [{ ...fee, id: row, freq_id: 2 }] })).toMatchObject({ success: false })
})
