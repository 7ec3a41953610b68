import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { createdText } from '../rules/calendar.ts'

test('one request asks for many records when and by whom they were made', async () => {
  const { host, windows, cloud } = await openScreen('login')
  const ask = async (name: string, args: unknown) => JSON.parse(String(await host.ask(name, args, windows.main))).answer
  await ask('addCustomer', { cus_name: 'New Stores', cus_cat: 0 })
  const [party] = await cloud.books().query<{ id: number }>("SELECT id FROM cus_mas WHERE cus_name = 'New Stores'")
  const { success, rows } = await ask('getCreatedInfo', { module: 'party', ids: [party!.id, 999_999] })
  expect({ success, rows }).toEqual({ success: true, rows: { [party!.id]: { at: expect.any(String), by: 'Asha' } } })
  expect(createdText(rows[party!.id].at)).toMatch(/^\d\d \w{3} \d{4}, \d\d:\d\d [AP]M$/)

  await ask('getCreatedInfo', { module: 'party', ids: Array.from({ length: 25_000 }, (_, id) => id) })
  expect(cloud.log.findLast(({ endpoint }) => endpoint === 'getCreatedInfo_desk')!.request.ids).toHaveLength(20_000)
  await ask('getCreatedInfo', { module: 'party', ids: 1 })
  expect(cloud.log.findLast(({ endpoint }) => endpoint === 'getCreatedInfo_desk')!.request.ids).toEqual([])
  cloud.misbehave('getCreatedInfo_desk', 'html')
  expect(await ask('getCreatedInfo', { module: 'party', ids: [1] })).toEqual({ success: false, rows: {} })
})
