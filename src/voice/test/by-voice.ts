// A cashier who speaks.

import { openTill } from '../../billing/test/till.ts'
import type { ParseAsked } from '../operations.ts'
import type { VoiceCommand } from '../rules/command.ts'

interface Ear {
  hear(text: string): Promise<void>
  asked: ParseAsked[]
  answers: Record<string, VoiceCommand[]>
  reports: object[]
  aloud: string[]
}
declare const window: Ear

export async function openByVoice(given: Parameters<typeof openTill>[1] = {}) {
  const till = await openTill('spoken', given)
  const { page } = till
  const start = async () => {
    await page.$eval('#voiceBillingBtn', button => (button as HTMLElement).click()) // the title bar still moves
    await page.waitForFunction(() => document.querySelector('#vbStatus')?.textContent === 'Listening…')
  }
  await start()
  /** Says a sentence, and returns what the bar has shown of it, newest last. */
  async function say(text: string) {
    await page.evaluate(() => document.querySelector('#vbLog')!.replaceChildren())
    await page.evaluate(text => window.hear(text), text)
    return log()
  }
  const log = () => page.$$eval('#vbLog p', lines => lines.map(({ textContent }) => textContent).toReversed())
  return {
    ...till,
    say,
    log,
    start,
    question: () => page.$eval('#vbAsk', box => [...box.querySelectorAll(':scope > b, button')].map(({ textContent }) => textContent)),
    onBill: () =>
      page.$$eval('#billingTableBody tr', rows =>
        rows.map(row => [row.querySelector('.prod-name-text')?.textContent, (row.querySelector('[data-field=qty]') as HTMLInputElement | null)?.value]),
      ),
    asked: () => page.evaluate(() => window.asked.map(({ text }) => text)),
    answers: (text: string, ...commands: VoiceCommand[]) => page.evaluate((text, commands) => void (window.answers[text] = commands), text, commands),
    aloud: () => page.evaluate(() => window.aloud.splice(0)),
    reports: () => page.evaluate(() => window.reports),
  }
}
