import { expect, test } from 'vitest'
import { arrived } from '../../test/arrived.ts'
import { openScreen } from '../../test/open-screen.ts'

test('a save whose answer got lost holds up none after it, also where the server keeps no answers', async () => {
  const { host, windows, cloud } = await openScreen('home')
  const save = async (mrp_enabled: string) => arrived(await host.ask('saveSettings', { mrp_enabled }, windows.main)).answer
  cloud.misbehave('saveSettings', 'lost', 1)
  expect(await save('1')).toMatchObject({ success: false, message: 'Network error' })
  expect([await save('0'), await save('1')]).toEqual([{ success: true }, { success: true }])
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'getLostAnswers_desk')).toHaveLength(1) // only before the next
})
