// The fields of a request, sent as JSON or as a form with files.
import type { IncomingMessage } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { keyHeader } from '../src/core/host/cloud.ts'
import type { Request } from '../src/server/answers.ts'

export async function fields(incoming: IncomingMessage): Promise<Request> {
  const body = await buffer(incoming)
  const type = incoming.headers['content-type'] ?? ''
  const answer_key = incoming.headers[keyHeader]
  if (!type.startsWith('multipart/')) return { ...JSON.parse(body.toString() || '{}'), ...(answer_key && { answer_key }) }
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } }).formData()
  const given: Request = {}
  for (const [name, value] of form) {
    const one = typeof value === 'string' ? value : { name: value.name, type: value.type, bytes: new Uint8Array(await value.arrayBuffer()) }
    given[name] = name in given ? [given[name], one].flat() : one
  }
  return given
}
