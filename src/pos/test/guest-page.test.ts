import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('guests can scan the code of their table, and all that they order goes into one sales order while their PIN works', async () => {
  const { page, cloud } = await openScreen('login', { company: 'NIVRA3' })
  const books = cloud.books('NIVRA3')
  await books.update('menu_detail_mas', {}, { time_slots: '[]' })
  await books.update('dining_table_mas', { table_name: 'T22' }, { qr_token: 'NIVRA3-t22' })
  const [table] = await books.query<{ id: number }>('SELECT id FROM dining_table_mas WHERE table_name = ?', 'T22')
  await books.insert('table_visit_mas', { table_id: table!.id, party_no: 1, pin: '4821', created_usr: 1 })

  const guest = await page.browser().newPage()
  await guest.setViewport({ width: 390, height: 800 })
  await guest.goto(`${cloud.base}table/NIVRA3-t22`)
  const add = (name: string) => guest.click(`[aria-label="More ${name}"]`)
  async function order(pin: string) {
    await guest.$eval('[name=pin]', box => void ((box as HTMLInputElement).value = ''))
    await guest.type('[name=pin]', pin)
    await guest.keyboard.press('Enter')
    await guest.waitForFunction(() => !document.querySelector<HTMLButtonElement>('form button')!.disabled)
    return guest.$eval('[role=status]', said => said.textContent)
  }
  await add('Masala Chai')
  await add('Masala Chai')
  expect(await guest.$eval('#sum', sum => sum.textContent)).toBe('₹73.50') // with GST and the extra of the air-conditioned hall
  expect(await order('1111')).toContain('This PIN is not right')
  expect(await order('4821')).toBe('Thank you! Ordered so far: 2 Masala Chai')
  await add('Masala Dosa')
  await add('Masala Chai')
  expect(await order('4821')).toBe('Thank you! Ordered so far: 3 Masala Chai, 1 Masala Dosa')
  expect(await books.query('SELECT grand_tot_amt FROM so_mas WHERE id = (SELECT so_mas_id FROM table_visit_mas)')).toEqual([{ grand_tot_amt: 215 }])
  await guest.close()

  await books.insert('app_settings', { name: 'storefront_token', value: 'NIVRA3-home' })
  const send = async (token: string, origin = new URL(cloud.base).origin, place = 'order') =>
    fetch(`${cloud.base}${place}/${token}`, {
      method: 'POST',
      headers: { origin },
      body: JSON.stringify({ name: 'Asha', phone: '98451', items: [{ prod_id: 1, qty: 2 }] }),
    })
  expect(await (await send('NIVRA3-home')).json()).toMatchObject({ success: true })
  expect(await books.query('SELECT spec_note FROM so_mas ORDER BY id DESC LIMIT 1')).toEqual([{ spec_note: 'Ordered online by Asha, 98451' }])
  expect(await (await send('NIVRA3-t22')).json()).toMatchObject({ message: 'This code no longer works' })
  expect(await (await send('NIVRA3-t22', undefined, 'table')).json()).toMatchObject({ message: expect.stringContaining('This PIN is not right') }) // without a PIN
  expect((await send('NIVRA3-home', 'https://elsewhere.test')).status).toBe(403)
})
