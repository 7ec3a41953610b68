import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import { openScreen } from '../../test/open-screen.ts'

test('a question on Home is answered from the books; the chat closes and opens again as it was', async () => {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  const { page, host, windows, origin } = await openScreen('blank')
  await host.ask('saveSettings', { events_greetings_enabled: '0' }, windows.main) // else a card lies over the chat
  await page.goto(`${origin}/home`)
  const bubbles = () => page.$$eval('#nivraChatPanel .said .bubble', all => all.map(bubble => bubble.textContent))
  const answered = (count: number) => page.waitForFunction(count => document.querySelectorAll('#nivraChatPanel .assistant .bubble').length === count, {}, count)

  await page.click('#nivraChatLauncher')
  await page.waitForSelector('#nivraChatIdeas button')
  service.wants(['get_business_summary', {}])
  service.writes("Today's sales: **₹8,640.00**\n1. <b>one</b>")
  await page.click('#nivraChatIdeas button')
  await answered(2)
  expect(await page.$('#nivraChatIdeas')).toBeNull()
  expect((await bubbles()).slice(1)).toEqual(["What is my today's sales?", "Today's sales: ₹8,640.00<b>one</b>"])
  expect(service.log.at(-1)!.sent.messages.at(-1).content).toContain('"sales":"₹8,640.00"')

  await page.keyboard.press('Enter') // nothing is typed
  service.writes('Second.')
  await page.keyboard.type('And yesterday?')
  await page.keyboard.press('Enter')
  await answered(3)
  expect(
    service.log
      .at(-1)!
      .sent.messages.slice(1)
      .map(({ role }: { role: string }) => role),
  ).toEqual(['user', 'assistant', 'user'])

  await page.click('#nivraChatMaximize')
  await page.keyboard.press('Escape')
  expect(await page.$eval('#nivraChatPanel', panel => (panel as HTMLElement).hidden)).toBe(true)
  await page.keyboard.press('Enter')
  expect(await page.$eval('#nivraChatPanel', panel => [(panel as HTMLElement).hidden, panel.className])).toEqual([false, ''])
  expect(await bubbles()).toHaveLength(5)
})
