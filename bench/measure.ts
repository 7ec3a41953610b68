// One row after the other, in a program of its own.
import type { Line, Row } from './bench.ts'
import { rows } from './rows.ts'
import { closeScans } from './scans.ts'
import { closeShop } from './shop.ts'
import { closeSound } from './sound.ts'
import { closeTrials, inTime, startAfresh } from './trial.ts'

/** The time that a quarter of the goes stay below: what else the PC does shows in the others. */
const usual = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 4)]!

/** A row that does nothing for longer has stopped. */
const PATIENCE_MS = 60_000

async function measured({ what, go, against, limit, goes = 11 }: Row) {
  const own: number[] = []
  const other: number[] = []
  for (let turn = 0; turn <= goes; turn++) {
    const [reference, time] = [await inTime(PATIENCE_MS, against?.go()), await inTime(PATIENCE_MS, go())]
    if (turn === 0) continue // the first go fills what later ones find
    own.push(time)
    if (reference !== undefined) other.push(reference)
  }
  const time = usual(own)
  const figure = against ? time / usual(other) : time
  const written = (amount: number) => (against ? `${Number(amount.toFixed(2))} ×` : `${Number(amount.toFixed(1))} ms`)
  return {
    what,
    time: `${time.toFixed(1)} ms`,
    against: against ? `${against.what}: ${usual(other).toFixed(1)} ms` : '',
    measured: written(figure),
    limit: written(limit),
    holds: figure <= limit ? 'yes' : 'NO',
  }
}

/** A row that stops is a fault too, and the others are measured all the same. */
const orWhyNot = (row: Row) =>
  measured(row).catch(async ({ message }: Error) => ({
    what: row.what,
    measured: 'not measured',
    holds: 'NO',
    why: `${message.split('\n')[0]} (${await startAfresh(row.what)})`,
  }))
console.log = () => {} // what the program tells of its work would bury the rows
process.on('unhandledRejection', problem => console.error(problem)) // what a row that has stopped still waited for

/** Rows whose names match, or the first or second half of them. */
export async function measure(names: string, half: string, tell: (line: Line) => void) {
  const wanted = new RegExp(names, 'i')
  const chosen = rows.filter(({ what }) => wanted.test(what))
  const middle = Math.ceil(chosen.length / 2)
  for (const row of half === 'first' ? chosen.slice(0, middle) : half === 'second' ? chosen.slice(middle) : chosen) {
    const from = Date.now()
    const line = await orWhyNot(row)
    tell({ ...line, seconds: Math.round((Date.now() - from) / 1000) })
  }
  // What doesn't close ends with the program.
  await inTime(30_000, Promise.all([closeTrials(), closeShop(), closeSound(), closeScans()])).catch(error => console.error('Still open:', error))
}
