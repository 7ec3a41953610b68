import { expect, onTestFinished, test, vi } from 'vitest'
import type { Page } from '../../shell/windows.ts'
import { type ApiReply, aside, cached, local, Refusal, read, refused, write } from '../../toolkit/rules/operations.ts'
import { dispatcher } from '../host/dispatcher.ts'

const page: Page = { tell: () => {} }
const table = {
  getStates: cached<string[]>('states', { otherwise: [] }),
  getSettings: cached<string[], { refresh?: boolean }>('settings', { otherwise: [] }),
  getBill: read<string[]>('bill', { otherwise: [] }),
  getGoods: { ...read<string[], string>('goods', { otherwise: [] }), shares: (asked: string) => asked === 'opening' },
  saveBill: write('save', { otherwise: refused }),
  forget: local<boolean>('write', false),
  shareBill: local<object>('read', (error: string) => ({ success: false, error })),
  findPlaces: cached<string[], string>('places', { keeps: 60_000, otherwise: [] }),
  markPlace: aside('mark', { invalidates: ['findPlaces'], otherwise: refused }),
}

/** A host whose cloud answers what it is told to, in the order of asking. */
function host() {
  const commonApi = vi.fn(
    async (endpoint: string, _payload?: object) => ({ status: 200, success: true, data: [`${endpoint} ${commonApi.mock.calls.length}`] }) as ApiReply,
  )
  const work = { forget: vi.fn(() => Promise.reject(new Error('disk'))) }
  const call = vi.fn(async () => ({ status: 401 }) as ApiReply)
  const { ask } = dispatcher(table, work, { commonApi, forward: row => commonApi(row.endpoint) }, { call })
  return { commonApi, ask: (name: string) => ask(name, undefined, page), answer: async (name: string, args?: unknown) => (await ask(name, args, page)).answer }
}

test('screens that open together share one read of what they all need', async () => {
  const { answer, commonApi } = host()
  expect(await Promise.all([answer('getStates'), answer('getStates')])).toEqual([['states 1'], ['states 1']])
  expect(await answer('getStates')).toEqual(['states 1'])
  expect([await answer('getBill'), await answer('getBill')]).toEqual([['bill 2'], ['bill 3']])
  expect(await answer('getStates')).toEqual(['states 1'])
  expect(commonApi).toHaveBeenCalledTimes(3)
  expect([await answer('getStates', { refresh: true }), await answer('getStates')]).toEqual([['states 4'], ['states 4']])
  expect([await answer('getStates', { refresh: false }), await answer('getStates', { of: 'India' })]).toEqual([['states 4'], ['states 4']])
  commonApi.mockResolvedValueOnce({ status: 500 })
  expect([await answer('getStates', { refresh: true }), await answer('getStates')]).toEqual([[], ['states 4']])
  commonApi.mockResolvedValueOnce({ status: 200, success: true, data: [] })
  expect([await answer('getStates', { refresh: true }), await answer('getStates')]).toEqual([[], ['states 7']])
  const settings = await Promise.all([undefined, { of: 'India' }, 'all', { refresh: false }].map(asked => answer('getSettings', asked)))
  expect(settings).toEqual(Array(4).fill(['settings 8']))
})

test('pages that open one after the other share what is on its way, for a moment and until something is saved', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { answer, commonApi } = host()
  const goods = async (...asked: string[]) => (await Promise.all(asked.map(how => answer('getGoods', how)))).flat()
  expect(await goods('opening', 'opening', 'anew', 'anew')).toEqual(['goods 1', 'goods 1', 'goods 2', 'goods 3'])
  expect(await goods('opening')).toEqual(['goods 4'])

  commonApi.mockReturnValueOnce(new Promise(() => {})) // hangs
  void goods('opening')
  vi.advanceTimersByTime(5000)
  expect(await goods('opening')).toEqual(['goods 6'])

  commonApi.mockReturnValueOnce(new Promise(() => {}))
  void goods('opening')
  await answer('saveBill')
  expect(await goods('opening')).toEqual(['goods 9'])
})

test.each([
  ['was refused', { status: 200, success: false }],
  ['got an empty list', { status: 200, success: true, data: [] }],
  ['got no answer', { success: false, message: 'Network error' }],
])('a kept read that %s is asked again', async (_, reply) => {
  const { answer, commonApi } = host()
  commonApi.mockResolvedValueOnce(reply)
  await answer('getStates')
  expect(await answer('getStates')).toEqual(['states 2'])
})

test('a write leaves no older answer behind, not even of a read that began before it ended, and not when it fails', async () => {
  const { answer, commonApi } = host()
  await answer('getStates')
  await answer('forget')
  expect(await answer('getStates')).toEqual(['states 2'])

  let saved = (_: ApiReply) => {}
  commonApi.mockImplementationOnce(() => new Promise(done => (saved = done)))
  const saving = answer('saveBill')
  expect(await answer('getStates')).toEqual(['states 4'])
  saved({ status: 200, success: true })
  await saving
  expect(await answer('getStates')).toEqual(['states 5'])
})

test('an answer is kept for its arguments and as long as its row says, whatever is saved, until a row ends it', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { answer, ask } = host()
  const places = async () => [await answer('findPlaces', 'Agra'), await answer('findPlaces', 'Pune')]
  const first = [['places 1'], ['places 2']]
  expect(await places()).toEqual(first)
  expect((await ask('saveBill')).saved).toBe(true)
  vi.advanceTimersByTime(59_000)
  expect(await places()).toEqual(first)
  vi.advanceTimersByTime(1000)
  expect(await places()).toEqual([['places 4'], ['places 5']])
  vi.setSystemTime(Date.now() - 3_600_000) // the PC's clock is put right
  expect(await places()).toEqual([['places 6'], ['places 7']])

  await answer('getStates')
  expect((await ask('markPlace')).saved).toBeUndefined() // what is typed on the page still waits for its save
  expect([await answer('getStates'), ...(await places())]).toEqual([['states 8'], ['places 10'], ['places 11']])
})

test('after an error in the host, or for an unknown operation, the page gets an answer', async () => {
  const { answer } = host()
  expect(await answer('forget')).toBe(false)
  const reason = 'Something went wrong'
  expect(await answer('shareBill')).toEqual({ success: false, error: reason, message: reason })
  expect(await answer('constructor')).toEqual({ success: false, message: 'Unknown operation' })
})

test('an add-on that saves while nobody is logged in reads that something went wrong; only HR and the community tell why', async () => {
  const forward = () => Promise.reject(new Refusal('Not logged in', { status: 401 }))
  const { ask } = dispatcher({ saveBill: table.saveBill, harloSave: table.saveBill }, {}, { commonApi: forward, forward }, { call: forward })
  expect((await ask('saveBill', undefined, page)).answer).toMatchObject({ success: false, message: 'Something went wrong' })
  expect((await ask('harloSave', undefined, page)).answer).toMatchObject({ success: false, message: 'Not logged in' })
})
