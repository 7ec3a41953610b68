// What the AI service has done for each window, in tokens and dollars, until the page reports it.
import type { Page } from '../../shell/windows.ts'

/** Dollars for a million tokens. Where the service gives no count for speech, `minute` is the price of a minute of sound. */
const price = { chat: { input: 0.4, cached: 0.1, output: 1.6 }, speech: { input: 2.5, output: 10, minute: 0.006 } }

const nothing = { input_tokens: 0, cached_tokens: 0, output_tokens: 0, cost_usd: 0, ai_calls: 0, stt_calls: 0, estimated: 0 }
export type Used = typeof nothing

interface Speech {
  /** The service's own count. */
  usage: unknown
  seconds: number
  prompt: string
  text: string
}

export type Meter = ReturnType<typeof openMeter>

/**
 * Makes the meter of what each window uses of the AI service. `chat` and `speech` add a use. `take` returns what a window has used since the last `take`, in
 * tokens and dollars.
 */
export function openMeter() {
  const meters = new WeakMap<Page, Used>()
  function add(page: Page, more: Partial<Used>) {
    const used = meters.get(page) ?? { ...nothing }
    for (const [name, count] of Object.entries(more)) used[name as keyof Used] += count
    meters.set(page, used)
  }
  const counts = (usage: unknown) => {
    const given = Object(usage) as Record<string, unknown>
    return (name: string) => Math.max(0, Number(given[name]) || 0)
  }

  return {
    /** Adds a sentence that was understood. */
    chat(page: Page, usage: unknown) {
      if (!usage) return
      const count = counts(usage)
      const cached_tokens = counts((usage as Record<string, unknown>).prompt_tokens_details)('cached_tokens')
      const input_tokens = Math.max(0, count('prompt_tokens') - cached_tokens)
      const output_tokens = count('completion_tokens')
      const { input, cached, output } = price.chat
      const cost_usd = (input_tokens * input + cached_tokens * cached + output_tokens * output) / 1e6
      add(page, { input_tokens, cached_tokens, output_tokens, cost_usd, ai_calls: 1 })
    },

    /** Adds a sentence that was heard. */
    speech(page: Page, { usage, seconds, prompt, text }: Speech) {
      const count = counts(usage)
      const isCounted = count('input_tokens') > 0
      const input_tokens = isCounted ? count('input_tokens') : Math.round(prompt.length / 4)
      const output_tokens = isCounted ? count('output_tokens') : Math.round(text.length / 4)
      const { input, output, minute } = price.speech
      const sound = isCounted ? 0 : ((count('seconds') || seconds) / 60) * minute
      const cost_usd = sound + (input_tokens * input + output_tokens * output) / 1e6
      add(page, { input_tokens, output_tokens, cost_usd, stt_calls: 1, estimated: isCounted ? 0 : 1 })
    },

    /** Returns what was used since the last time, and begins anew. `giveBack` adds it again when the report has failed. */
    take(page: Page) {
      const used = meters.get(page)
      meters.delete(page)
      return used && { ...used, cost_usd: Number(used.cost_usd.toFixed(6)) }
    },
    giveBack: add,
  }
}
