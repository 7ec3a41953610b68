// The AI service, which hears, reads and answers. The host alone holds its key: no page, log or message ever does.
import { readFileSync } from 'node:fs'
import { safeAddress } from '../../shell/safe-address.ts'

/**
 * Reads settings from a file into `env`. Each line of the file is `NAME=value`. Doesn't change settings that have a value. Does nothing when there is no file.
 */
export function loadEnvFile(file: string, env = process.env) {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.error(`${file} can't be read`)
    return
  }
  for (const line of text.split(/\r?\n/).map(line => line.trim())) {
    const [, name, value] = /^([^#=][^=]*)=(.*)$/.exec(line) ?? []
    if (name) env[name.trim()] ??= value!.trim().replace(/^(["'])(.*)\1$/, '$2')
  }
}

/** For each purpose the settings that may name its model, the first one first, and the model that is used without them. */
const models = {
  hearing: { settings: ['OPENAI_TRANSCRIBE_MODEL'], usual: 'gpt-4o-transcribe' },
  orders: { settings: ['OPENAI_VOICE_MODEL', 'OPENAI_MODEL'], usual: 'gpt-4.1-mini' },
  questions: { settings: ['OPENAI_MODEL'], usual: 'gpt-4.1-mini' },
  papers: { settings: ['OPENAI_VISION_MODEL', 'OPENAI_MODEL'], usual: 'gpt-4.1-mini' },
}
const set = (name: string) => process.env[name]?.trim()
/** Returns the name of the AI model for a purpose: the one in the settings of this PC, or else the usual one. */
export const modelFor = (purpose: keyof typeof models) => models[purpose].settings.map(set).find(Boolean) ?? models[purpose].usual

/**
 * Returns the fields of an AI request that limit the model's thinking and its answer. The names of these fields depend on the `model`. `tokens`: the longest
 * answer.
 */
export function modelParams(model: string, tokens: number) {
  const thinking = (reasoning_effort: string) => ({ max_completion_tokens: tokens, reasoning_effort })
  if (/^o\d/.test(model)) return thinking('low')
  if (/^gpt-5(-mini|-nano)?(-\d{4}.*)?$/.test(model)) return thinking('minimal')
  if (model.startsWith('gpt-5')) return thinking('none')
  return { temperature: 0, max_tokens: tokens }
}

export type AiFailure =
  | { failed: 'no key' | 'slow' | 'unreached' | 'unreadable' }
  /** `words`: what the service says about it, without the key. */
  | { failed: 'refused'; status: number; words?: string }
// biome-ignore lint/suspicious/noExplicitAny: each purpose reads its own reply, and takes nothing in it for granted
export type AiAnswer = { reply: Record<string, any>; failed?: undefined } | AiFailure

/** True when this PC has a key for the AI service. It may be a wrong one: the service isn't asked. */
export const hasAi = () => Boolean(set('OPENAI_API_KEY'))

/**
 * Returns the address for a request to the AI service, with the header that has the key. Without a key or a safe address, `failed` says why. `path`: such as
 * "/v1/chat/completions".
 */
export function aiAddress(path: string): { address: string; headers: { authorization: string } } | AiFailure {
  const key = set('OPENAI_API_KEY')
  if (!key) return { failed: 'no key' }
  const base = set('NIVRA_AI') || 'https://api.openai.com'
  if (safeAddress(base)) return { address: new URL(path, base).href, headers: { authorization: `Bearer ${key}` } }
  console.error('The address of the AI service must begin with https://: look at NIVRA_AI')
  return { failed: 'unreached' }
}

/** Returns the service's words without the key. A refused key is quoted in them, mostly as "sk-pr****h4Xz". */
export function withoutKey(words: string) {
  const begin = set('OPENAI_API_KEY')?.slice(0, 3)
  return words.replace(/\S+/g, word => (word.includes('*') || (begin && word.includes(begin)) ? '…' : word))
}

/**
 * Sends `body` to the AI service, as JSON or `FormData`. Returns the service's JSON in `reply`. When no JSON comes back, `failed` says why. Never throws.
 * `patience`: how many milliseconds the whole request may take.
 */
export async function askAi(path: string, body: object, patience: number): Promise<AiAnswer> {
  const road = aiAddress(path)
  if ('failed' in road) return road
  const isForm = body instanceof FormData
  try {
    const response = await fetch(road.address, {
      method: 'POST',
      headers: { ...road.headers, ...(!isForm && { 'content-type': 'application/json' }) },
      body: isForm ? body : JSON.stringify(body),
      signal: AbortSignal.timeout(patience),
    })
    const reply = asRecord(await response.text())
    if (response.ok) return reply ? { reply } : { failed: 'unreadable' }
    const { status } = response
    const words = (reply?.error as { message?: unknown } | undefined)?.message
    return { failed: 'refused', status, ...(typeof words === 'string' && words && { words: withoutKey(words) }) }
  } catch (error) {
    return { failed: (error as Error).name === 'TimeoutError' ? 'slow' : 'unreached' }
  }
}

/** Returns the record or list that a text of JSON holds; undefined when the text isn't JSON, or is only a word or a number. */
export function asRecord(text: string): Record<string, unknown> | undefined {
  try {
    const value = JSON.parse(text)
    return typeof value === 'object' && value !== null ? value : undefined
  } catch {}
}
