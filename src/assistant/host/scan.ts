// Has a paper read by the AI service. None of it is kept on this PC or written into a log.
import { readFile, stat } from 'node:fs/promises'
import { type AiFailure, askAi, asRecord, hasAi, modelFor, modelParams } from '../../core/host/ai.ts'
import type { Paper, ScanAnswer } from '../operations.ts'
import { notConfigured, type Scan, sentName } from '../rules/scans.ts'

/** The largest files that the service takes, in characters of the text that a file is sent as. */
const LARGEST = { pdf: 28 * 1024 * 1024, picture: 15 * 1024 * 1024 }

const failures = {
  'no key': notConfigured,
  slow: 'The AI took too long — please try again.',
  unreached: 'Could not reach the AI service. Check the internet connection.',
  unreadable: 'The AI returned an unreadable answer — please try again.',
}
const wordsFor = (failure: AiFailure) =>
  failure.failed === 'refused' ? (failure.words ?? `OpenAI request failed (${failure.status})`) : failures[failure.failed]

/**
 * Has the AI service read a paper, such as a bill or a menu. Returns what was read, or why it failed. `row`: the kind of paper. `find` must return the path of
 * the file on this PC. `find` is called only for a paper without content.
 */
export async function scan<Found>(
  row: Scan<Found>,
  { bytes: sent, type: named, filename, pdf, image }: Paper,
  find = async (): Promise<string | undefined> => undefined,
): Promise<ScanAnswer<Found>> {
  const failed = (message: string) => ({ success: false as const, message })
  if (!hasAi()) return failed(notConfigured)
  const given = pdf || image || undefined
  const type = String(given ? /^data:([^;,]*);base64,/i.exec(given)?.[1] : named).toLowerCase()
  const isPdf = given ? Boolean(pdf) : type === 'application/pdf'
  if (!(isPdf ? /^application\/pdf$/ : /^image\/(jpe?g|png|webp)$/).test(type)) return failed(isPdf ? row.says.otherPdf : row.says.otherPicture)
  const begins = `data:${type};base64,`
  const isLarge = (characters: number) => begins.length + characters > LARGEST[isPdf ? 'pdf' : 'picture']
  const tooLarge = failed(isPdf ? row.says.largePdf : row.says.largePicture)
  let content = given?.slice(begins.length)
  if (content === undefined) {
    const path = sent ? undefined : await find()
    const length = sent?.length ?? (path && (await stat(path).catch(() => undefined))?.size)
    if (typeof length !== 'number') return { ...failed(row.says.otherPdf), unseen: true }
    if (isLarge(Math.ceil(length / 3) * 4)) return tooLarge
    const bytes = sent ?? (await readFile(path!))
    content = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64')
  } else if (isLarge(content.length)) return tooLarge
  const url = begins + content
  const file = isPdf
    ? { type: 'file', file: { filename: sentName(filename, row.file), file_data: url } }
    : { type: 'image_url', image_url: { url, detail: 'high' } }
  const model = modelFor('papers')
  const answer = await askAi(
    '/v1/chat/completions',
    {
      model,
      ...modelParams(model, row.tokens),
      response_format: { type: 'json_schema', json_schema: { name: row.name, strict: true, schema: row.schema } },
      messages: [
        { role: 'system', content: row.instructions },
        { role: 'user', content: [{ type: 'text', text: row.asks }, file] },
      ],
    },
    row.patience,
  )
  if (answer.failed) {
    const why = wordsFor(answer)
    console.error('scan', row.name, why)
    return failed(why)
  }
  const { message, finish_reason } = answer.reply.choices?.[0] ?? {}
  if (message?.refusal) return failed(row.says.refused)
  if (finish_reason === 'length') return failed(row.says.long)
  const read = asRecord(String(message?.content || '{}')) // no content: nothing on the paper was legible
  if (!read) return failed(failures.unreadable)
  const data = row.clean(read)
  return data ? { success: true, data } : failed(row.says.other)
}
