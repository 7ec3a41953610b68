// Asks the AI service what was said in a recording, and which commands a sentence means.
import { type AiFailure, askAi, asRecord, hasAi, modelFor, modelParams } from '../../core/host/ai.ts'
import type { Page } from '../../shell/windows.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Heard, ParseAnswer, ParseAsked, Recorded } from '../operations.ts'
import { commandsIn, resultSchema, type WholeCommand } from '../rules/command.ts'
import { catalogueText, instructions, sentenceText } from '../rules/instructions.ts'
import type { Meter } from './usage.ts'

const HEARING_MS = 45_000
const PARSING_MS = 30_000
const LARGEST = 20 * 1024 * 1024
const LONGEST_PROMPT = 2000
/** Speech is recorded with 32,000 bits a second. */
const BYTES_A_SECOND = 4000
const MOST_TOKENS = 1200

const failures = {
  'no key': 'Voice billing needs AI — add OPENAI_API_KEY to the .env file next to main and restart the app.',
  slow: 'The voice service took too long — please say it again.',
  unreached: 'Could not reach the voice service. Check the internet connection.',
  unreadable: 'Could not reach the voice service. Check the internet connection.', // something on the way has answered in its place
}
/** What the user reads when the service has failed. */
export const wordsFor = (failure: AiFailure) =>
  failure.failed === 'refused' ? (failure.words ?? `Voice service failed (${failure.status})`) : failures[failure.failed]

/** The shop's words, cut to the length that the service takes. */
export const promptOf = (given: unknown) => String(given ?? '').slice(0, LONGEST_PROMPT)

/** Returns the bytes of a sound. Add-ons of other makers send them as JSON has them: a number for each. */
export const bytesIn = (sound: unknown) => (sound instanceof Uint8Array ? sound : Uint8Array.from(Object.values(Object(sound)), Number))

function failed(what: string, failure: AiFailure) {
  if (failure.failed !== 'no key') console.error(what, wordsFor(failure))
  return { success: false as const, message: wordsFor(failure) }
}

/**
 * Returns two operations of the AI service. `voiceTranscribe` writes down a recording, and `voiceParse` turns a sentence into commands. `meter` counts the use.
 */
export const voiceService = (meter: Meter) => ({
  async voiceTranscribe({ audio: sound, mime, prompt: given }: Recorded, from: Page): Promise<Heard> {
    if (!hasAi()) return failed('voiceTranscribe', { failed: 'no key' })
    const audio = bytesIn(sound)
    if (audio.length === 0) return { success: false, message: 'No audio.' }
    if (audio.length > LARGEST) return { success: false, message: 'That was too long — please speak in shorter sentences.' }
    const type = (mime || 'audio/webm').split(';')[0]!
    const extension = ['ogg', 'mp4', 'wav'].find(name => type.includes(name)) ?? 'webm'
    const prompt = promptOf(given)
    const form = new FormData()
    form.append('file', new Blob([new Uint8Array(audio)], { type }), `speech.${extension}`)
    form.append('model', modelFor('hearing'))
    form.append('response_format', 'json')
    form.append('temperature', '0')
    if (prompt) form.append('prompt', prompt)
    const answer = await askAi('/v1/audio/transcriptions', form, HEARING_MS)
    if (answer.failed) return failed('voiceTranscribe', answer)
    const text = String(answer.reply.text ?? '').trim()
    meter.speech(from, { usage: answer.reply.usage, seconds: audio.length / BYTES_A_SECOND, prompt, text })
    return { success: true, text }
  },

  async voiceParse({ text, context, catalog }: ParseAsked, from: Page): Promise<ParseAnswer<WholeCommand>> {
    if (!hasAi()) return failed('voiceParse', { failed: 'no key' })
    if (!text?.trim()) return { success: true, commands: [] }
    const model = modelFor('orders')
    const system = (content: string) => ({ role: 'system', content })
    const answer = await askAi(
      '/v1/chat/completions',
      {
        model,
        ...modelParams(model, MOST_TOKENS),
        response_format: { type: 'json_schema', json_schema: { name: 'voice_billing', strict: true, schema: resultSchema } },
        messages: [system(instructions), system(catalogueText(catalog)), { role: 'user', content: sentenceText({ text, context }, today(new Date())) }],
      },
      PARSING_MS,
    )
    if (answer.failed) return failed('voiceParse', answer)
    meter.chat(from, answer.reply.usage)
    const { refusal, content } = answer.reply.choices?.[0]?.message ?? {}
    const result = refusal || !content ? {} : asRecord(String(content))
    return result ? { success: true, commands: commandsIn(result) } : { success: false, message: 'Could not understand — please say it again.' }
  },
})
