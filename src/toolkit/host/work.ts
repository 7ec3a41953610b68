import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { dispatcher, WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { fileName, writeWhole } from '../../core/host/json-file.ts'
import { type toolkit, unchanged } from '../operations.ts'
import { Refusal } from '../rules/operations.ts'
import { Parcel, parcelOf } from './parcel.ts'
import type { Unfinished } from './unfinished.ts'
import { readSheet } from './workbooks.ts'

/** `ask` is the dispatcher's, for operations that carry out another one. */
export const toolkitWork = ({ folder, session, apart }: Host, unfinished: Unfinished, ask: ReturnType<typeof dispatcher>['ask']): WorkOf<typeof toolkit> => {
  /** Each company has copies of its own, kept as they are sent. */
  const copy = (key: string) => {
    const company = session.getSecureCode()
    if (!company) throw new Refusal('No company is open')
    return join(folder, 'read-cache', fileName(company), `${fileName(key)}.gz`)
  }

  return {
    'get-cached-data': key => (existsSync(copy(key)) ? new Parcel(readFileSync(copy(key))) : null),
    async 'save-cached-data'({ key, data }) {
      const file = copy(key)
      writeWhole(file, (await parcelOf(data ?? null)).bytes)
      return { success: true }
    },
    async readAndKeep({ name, args, key, known }, from) {
      const file = copy(key) // of the company that asks, whoever is logged in when the answer comes
      const { answer, failed } = await ask(name, args, from)
      if (failed !== undefined) throw new Refusal(failed)
      const ready = await parcelOf(answer)
      if (known && existsSync(file) && ready.bytes.equals(readFileSync(file))) return unchanged
      try {
        writeWhole(file, ready.bytes)
      } catch (error) {
        console.error(key, error) // the next opening shows an older copy, or waits for the server
      }
      return ready
    },

    documentEnds(_none, from) {
      unfinished.leave(from)
      return null
    },

    readSheet: file => readSheet(apart, file),

    getUnfinished: unfinished.list,
    completeUnfinished: unfinished.complete,
    answerDoubt: ({ save, about, way }) => unfinished.answer(save, about, way),
    settleAmount: ({ name, place, isMissing }) => unfinished.settle(name, place, isMissing),
  }
}
