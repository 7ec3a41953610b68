import type { dispatcher, WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { partiesOf, type toolkit, unchanged } from '../operations.ts'
import { Refusal } from '../rules/operations.ts'
import { openCopies } from './copies.ts'
import { Parcel, parcelOf } from './parcel.ts'
import type { Unfinished } from './unfinished.ts'
import { expectSheet, readSheet } from './workbooks.ts'

/** Returns the host's function for each operation of `toolkit/operations.ts`. `ask`: carries out any operation. */
export const toolkitWork = (host: Host, unfinished: Unfinished, ask: ReturnType<typeof dispatcher>['ask']): WorkOf<typeof toolkit> => {
  const copyOf = openCopies(host)

  return {
    'get-cached-data'(key) {
      const bytes = copyOf(key).read()
      return bytes && new Parcel(bytes)
    },
    async 'save-cached-data'({ key, data }) {
      const copy = copyOf(key)
      copy.write((await parcelOf(data ?? null)).bytes)
      return { success: true }
    },
    async readAndKeep({ name, args, key, known }, from) {
      const [copy, parties] = [copyOf(key), copyOf(partiesOf(key))]
      const before = parties.since()
      const { answer, failed, refusedWith } = await ask(name, args, from)
      if (refusedWith) copy.removeOfLogin()
      if (failed !== undefined) throw new Refusal(failed, { status: refusedWith })
      const ready = await parcelOf(answer)
      if (known && copy.read()?.equals(ready.bytes)) return unchanged
      try {
        copy.write(ready.bytes)
        if (parties.since() === before) parties.remove() // those that came meanwhile are newer
      } catch (error) {
        console.error(key, error) // the next opening shows an older copy, or waits for the server
      }
      return ready
    },

    documentEnds(_none, from) {
      unfinished.leave(from)
      return null
    },

    expectSheet: () => expectSheet(host.apart),
    readSheet: file => readSheet(host.apart, file),

    getUnfinished: unfinished.list,
    completeUnfinished: unfinished.complete,
    forgetUnfinished: unfinished.forget,
    answerDoubt: ({ save, about, way }) => unfinished.answer(save, about, way),
    settleAmount: ({ name, place, isMissing }) => unfinished.settle(name, place, isMissing),
  }
}
