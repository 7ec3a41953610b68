import { expect, test } from 'vitest'
import { Unsure, writeSteps } from '../host/write-steps.ts'
import { type ApiReply, Refusal } from '../rules/operations.ts'

const yes: ApiReply = { status: 200, success: true }
const no: ApiReply = { status: 403, success: false, message: 'The year is locked' }
const silence: ApiReply = { success: false, message: 'Network error' }

/** Writes A, B and C, of which C is answered as given, and tells what reached the server. */
async function chain(last: ApiReply, undone: ApiReply = yes) {
  const sent: string[] = []
  const stands: Record<string, boolean> = {}
  const send = (name: string, reply: ApiReply) => async () => {
    sent.push(name)
    return reply
  }
  const result = await writeSteps(async write => {
    await write('A', send('A', yes), { undo: send('no A', undone), stands: does => (stands.A = does) })
    await write('B', send('B', yes), { undo: send('no B', yes), stands: does => (stands.B = does) })
    await write('C', send('C', last), { stands: does => (stands.C = does) })
    return 'saved'
  }).catch(error => error)
  return { sent, result, stands }
}

test('a refused write takes back what went before it, latest first; silence takes back nothing', async () => {
  expect(await chain(yes)).toEqual({ sent: ['A', 'B', 'C'], result: 'saved', stands: { A: true, B: true, C: true } })

  const refused = await chain(no)
  expect(refused).toEqual({ sent: ['A', 'B', 'C', 'no B', 'no A'], result: new Refusal('C was not saved: The year is locked'), stands: { A: false, B: false } })
  const half = await chain(no, silence)
  expect([half.result.message, half.stands]).toEqual([expect.stringContaining('could not be taken back: A'), { A: true, B: false }])

  const unsure = await chain(silence)
  expect(unsure).toMatchObject({ sent: ['A', 'B', 'C'], stands: { A: true, B: true, C: true } })
  expect(unsure.result).toBeInstanceOf(Unsure)
})
