import { expect, test } from 'vitest'
import { Unsure, writeSteps } from '../host/write-steps.ts'
import { type ApiReply, Refusal } from '../rules/operations.ts'

const yes: ApiReply = { status: 200, success: true }
const no: ApiReply = { status: 403, success: false, message: 'The year is locked' }
const silence: ApiReply = { success: false, message: 'Network error' }

/** Writes A, B and C, of which C is answered as given, and tells what reached the server. */
async function chain(last: ApiReply, undone: ApiReply = yes) {
  const sent: string[] = []
  const send = (name: string, reply: ApiReply) => async () => {
    sent.push(name)
    return reply
  }
  const result = await writeSteps(async write => {
    await write('A', send('A', yes), send('no A', undone))
    await write('B', send('B', yes), send('no B', yes))
    await write('C', send('C', last))
    return 'saved'
  }).catch(error => error)
  return { sent, result }
}

test('a refused write takes back what went before it, latest first; silence takes back nothing', async () => {
  expect(await chain(yes)).toEqual({ sent: ['A', 'B', 'C'], result: 'saved' })

  const refused = await chain(no)
  expect(refused).toEqual({ sent: ['A', 'B', 'C', 'no B', 'no A'], result: new Refusal('C was not saved: The year is locked') })
  expect((await chain(no, silence)).result.message).toContain('could not be taken back: A')

  const unsure = await chain(silence)
  expect(unsure.sent).toEqual(['A', 'B', 'C'])
  expect(unsure.result).toBeInstanceOf(Unsure)
})
