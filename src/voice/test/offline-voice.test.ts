import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import { openTill } from '../../billing/test/till.ts'
import { modelServer, place } from './a-model.ts'
import { microphone } from './microphone.ts'

declare const window: { speak(pitch: number): Promise<void> }
/** What the model knows by them: "walk-in customer", "tata salt three", "sugar two kg", "discount 15". */
const pitches = [100, 800, 1500, 3000]

test('After one download a bill is spoken on this PC, and nothing of it leaves the PC', async () => {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  const model = await modelServer()
  let free = 0
  const till = await openTill('billing', { speechPlace: { ...place(model.source), free: () => free } })
  const { page } = till
  const shows = (selector: string, text: string) =>
    page.waitForFunction((selector, text) => document.querySelector(selector)?.textContent?.includes(text), {}, selector, text)
  const press = async (text: string) => {
    await shows('#vbAsk', text)
    await page.evaluate(text => [...document.querySelectorAll<HTMLElement>('#vbAsk button')].find(button => button.textContent!.includes(text))!.click(), text)
  }
  await page.evaluateOnNewDocument(microphone)
  await page.reload()
  await page.click('#voiceBillingBtn')
  await shows('#vbMode', 'Live')
  await page.waitForSelector('#vbOfflineBtn:not([hidden])')
  await page.click('#vbOfflineBtn')
  await press('Not now')
  for (const _ of [1, 2]) {
    await page.click('#vbOfflineBtn')
    await press('Download')
    await page.waitForSelector('#vbAsk[hidden]') // also when it says the same as before
  }
  free = 1e12
  await page.click('#vbOfflineBtn')
  model.goesWrong('hang')
  await press('Download')
  await shows('#vbAsk', 'Downloading offline voice…')
  await page.reload() // the next Sales page goes on with it
  await page.click('#voiceBillingBtn')
  await shows('#vbMode', 'Live')
  await press('Cancel')
  await shows('#vbLog', 'Offline voice download stopped — Download cancelled. Click 💻 to continue it.')
  await page.click('#vbOfflineBtn')
  await press('Download')
  await shows('#vbLog', '💻 Offline voice ready — English only')
  await shows('#vbMode', '💻 Offline')
  await shows('#vbStatus', 'Listening…')
  const before = service.log.length
  const speak = (pitch: number) => page.evaluate(pitch => window.speak(pitch), pitch)
  for (const pitch of pitches.slice(0, 3)) await speak(pitch)
  await shows('#vbLog', 'Tata Salt 1 kg × 3 added')
  await press('Madhur Pure Sugar')
  await shows('#vbLog', "Madhur Pure Sugar 5 kg not added — it isn't sold in 2 kg")
  await shows('#vbSpeed', '💻')
  await speak(pitches[3]!)
  await press('15 rupees')
  await shows('#vbLog', 'Tata Salt 1 kg: discount ₹15')
  expect(service.log).toHaveLength(before)
  expect(service.open()).toBe(0)

  await page.reload()
  await page.click('#voiceBillingBtn')
  await shows('#vbLog', '💻 Offline voice on — speak in English')
  await page.keyboard.press('F4')
  await page.waitForSelector('#productQuickModal.show input:focus') // the form puts the cursor there a moment later
  await page.focus('[data-for=q_uom_id]')
  await speak(pitches[3]!) // is meant for the box with the cursor
  await shows('#vbLog', 'UOM: "discount 15" not found in the list')
  await page.click('#vbOfflineBtn')
  await shows('#vbMode', 'Live')
})
