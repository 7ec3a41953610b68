import { setTimeout } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import { openTill } from '../../billing/test/till.ts'
import { microphone } from './microphone.ts'

declare const window: { begin(): void; end(): Promise<void>; speak(): Promise<void>; microphones: MediaStreamTrack[] }

async function openHearing() {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  const till = await openTill()
  const { page } = till
  await page.evaluate(microphone)
  const shows = (selector: string, text: string) =>
    page.waitForFunction((selector, text) => document.querySelector(selector)?.textContent?.includes(text), {}, selector, text)
  return {
    ...till,
    service,
    shows,
    logs: (text: string) => shows('#vbLog', text),
    speak: () => page.evaluate(() => window.speak()),
    async start(mode: string) {
      await setTimeout(500) // the click before this one is no part of the double click
      await page.click('#voiceBillingBtn')
      await setTimeout(200)
      await page.click('#voiceBillingBtn') // it must not turn it off again
      await shows('#vbStatus', 'Listening…')
      await shows('#vbMode', mode)
    },
  }
}

test('what is said stands on the bill, in the order in which it was said; a line that is cut comes back, or sentences are recorded', async () => {
  const { service, page, speak, start, logs, shows, db } = await openHearing()
  await start('Live')
  service.cut()
  await shows('#vbStatus', 'Reconnecting…')
  await shows('#vbStatus', 'Listening…')
  service.hears('customer kaveri', 'tata salt 3')
  service.answersLate()
  await speak()
  await speak()
  await logs('Tata Salt')
  expect(await page.$$eval('#vbLog p', logged => logged.map(({ textContent }) => textContent).reverse())).toEqual([
    '• Voice Billing on — speak in any language',
    '✔ Customer: Kaveri Super Market',
    '✔ Tata Salt 1 kg × 3 added',
  ])

  service.hears('remove tata salt')
  await page.evaluate(() => window.begin())
  await shows('#vbStatus', 'Hearing you…')
  await page.click('#vbPauseBtn') // in the midst of it
  expect(await page.$eval('#vbMeter', meter => (meter as HTMLElement).style.width)).toBe('0%')
  await page.evaluate(() => window.end())
  await page.click('#vbPauseBtn')

  service.goesWrong('cut', 429, 500, 'drop')
  await speak()
  await logs('Could not hear that — please say it again')
  await shows('#vbStatus', 'Reconnecting…')
  await logs('Live mode unavailable — using normal mode')
  await shows('#vbMode', 'Normal')
  service.hears('ಇನ್ನೂ ಎರಡು ಉಪ್ಪು ಬೇಕು ಅಂತ ಅಮ್ಮ ಹೇಳಿದ್ರು')
  const [salt] = await db.query("SELECT id FROM prod_mas WHERE prod_name LIKE 'Tata Salt%'")
  const args = [{ k: 'qty', v: '2' }]
  service.says({ commands: [{ action: 'add_item', name: 'uppu', candidate_ids: [String(salt!.id), '999999'], confident: true, args }] })
  await speak()
  await logs('× 2 added (now 5)')
  expect([service.open(), service.log.map(({ how }) => how)]).toEqual([0, ['live', 'live', 'upload', 'chat']])
  expect(service.log.at(-2)!.sent.prompt).toContain('Products: Tata Salt')
  expect(service.log.at(-1)!.sent.messages.at(-1).content).toContain('SELECTED CUSTOMER: Kaveri Super Market')

  await page.goto('about:blank')
  const told = () => db.query('SELECT sentences, stt_calls, ai_calls, bill_id FROM voice_usage WHERE user_id > 0')
  await expect.poll(told).toEqual([{ sentences: 3, stt_calls: 4, ai_calls: 1, bill_id: 0 }])
})

test('without a key or a microphone the bar says what is missing, and nothing stays open', async () => {
  const { page, start, shows, logs, service, desktop } = await openHearing()
  vi.stubEnv('OPENAI_API_KEY', '')
  await page.click('#voiceBillingBtn')
  await shows('#vbStatus', 'Not set up yet')
  await logs('add OPENAI_API_KEY to the .env file')
  await page.click('#vbPauseBtn')
  await page.click('#vbCloseBtn')
  const states = () => page.evaluate(() => window.microphones.map(({ readyState }) => readyState))
  await expect.poll(states).toEqual(['ended', 'ended'])

  vi.stubEnv('OPENAI_API_KEY', service.key)
  service.goesWrong('silent')
  await setTimeout(500)
  await page.click('#voiceBillingBtn')
  await shows('#vbStatus', 'Connecting…')
  await page.click('#vbCloseBtn')
  const began = Date.now()
  await start('Live')
  expect(Date.now() - began).toBeLessThan(8000) // and not only when the first line is given up
  const first = () => page.$$eval('#vbLog p', lines => lines.toSorted((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)[0]!.textContent)
  await expect.poll(first).toContain('Voice Billing on') // and no longer what was missing
  await page.evaluate(() => window.microphones.at(-1)!.dispatchEvent(new Event('ended'))) // unplugged
  await logs('No microphone found — connect one and try again')
  await expect.poll(() => service.open()).toBe(0)
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = async () => {
      throw new DOMException('', 'NotAllowedError')
    }
  })
  await page.click('#vbPauseBtn')
  await shows('#vbStatus', 'Microphone not available')
  await shows('#vbAsk', 'Open Microphone Settings')
  await page.click('#vbAsk button')
  await expect.poll(() => desktop.asked).toEqual([['settingsOf', 'microphone']])
  expect(service.log).toHaveLength(1)
})
