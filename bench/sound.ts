// Measures how soon speech reaches the AI service.
import { type AiService, aiService } from '../practice-cloud/ai-service.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

/**
 * Times 100 ms of sound on its way from the page to the AI service, beside a bare request to the
 * host. Both measures go through openPage first, which starts the service once and loads the live
 * page unless it is there already, so either may run first and repeats skip the setup.
 */
type Asking = Window & { ask(name: string, args?: object): Promise<unknown> }
/** In bytes: 24,000 samples a second, of 16 bits each. */
const tenthOfASecond = 4800

let service: AiService | undefined
export const closeSound = () => service?.close()

export function soundToTheService({ page, origin }: Trial): Row {
  async function listen() {
    service = await aiService()
    Object.assign(process.env, { NIVRA_AI: service.base, OPENAI_API_KEY: service.key })
  }
  async function openPage() {
    if (!service) await listen()
    const address = `${origin}/asking?live`
    if (page.url() === address) return
    await page.goto(address)
    await page.evaluate(() => (window as unknown as Asking).ask('rtStart', { prompt: '' }))
  }
  return {
    what: '100 ms of sound until the service has it',
    async go() {
      await openPage()
      // Waits for the sound before it is sent, so that a quick arrival isn't missed. Node and the
      // page count now() from different starts, so each adds its own timeOrigin: 1,000,000 + 250
      // here and 1,000,200 + 20 there are 30 ms apart.
      const has = service!.nextSound().then(() => performance.timeOrigin + performance.now())
      const from = await page.evaluate(length => {
        void (window as unknown as Asking).ask('voiceRtAudio', { bytes: new Uint8Array(length) })
        return performance.timeOrigin + performance.now()
      }, tenthOfASecond)
      return (await has) - from
    },
    against: {
      what: 'a bare request to the host',
      async go() {
        await openPage()
        return page.evaluate(async () => {
          const from = performance.now()
          await (window as unknown as Asking).ask('getLocalUser')
          return performance.now() - from
        })
      },
    },
    limit: 3,
    goes: 30,
  }
}
