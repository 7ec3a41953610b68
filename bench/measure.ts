// Measures rows one after the other, in a program that only does this.
import type { Line, Row } from './bench.ts'
import { rows } from './rows.ts'
import { closeScans } from './scans.ts'
import { closeShop } from './shop.ts'
import { closeSound } from './sound.ts'
import { closeTrials, inTime, startAfresh } from './trial.ts'

/** Returns the time that a quarter of the goes stay below. Slower goes are often due to other work of the PC. */
const usual = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 4)]!

/** After so long without any action a row counts as stuck. */
const PATIENCE_MS = 60_000

async function measured({ what, go, against, limit, goes = 11 }: Row) {
  const own: number[] = []
  const other: number[] = []
  for (let turn = 0; turn <= goes; turn++) {
    const [reference, time] = [await inTime(PATIENCE_MS, against?.go()), await inTime(PATIENCE_MS, go())]
    if (turn === 0) continue // the first go doesn't count: it fills caches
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

/** Measures a row. When it fails or is stuck, returns why, so that the others are still measured. */
const orWhyNot = (row: Row) =>
  measured(row).catch(async ({ message }: Error) => ({
    what: row.what,
    measured: 'not measured',
    holds: 'NO',
    why: `${message.split('\n')[0]} (${await startAfresh(row.what)})`,
  }))
console.log = () => {} // Nivra's own messages would hide the rows
process.on('unhandledRejection', problem => console.error(problem)) // a stuck row may still wait for something

/** Measures the rows whose names match the pattern `names`; with `half` "first" or "second" only that half of them. `tell` gets each result at once. */
export async function measure(names: string, half: string, tell: (line: Line) => void) {
  const wanted = new RegExp(names, 'i')
  const chosen = rows.filter(({ what }) => wanted.test(what))
  const middle = Math.ceil(chosen.length / 2)
  for (const row of half === 'first' ? chosen.slice(0, middle) : half === 'second' ? chosen.slice(middle) : chosen) {
    const from = Date.now()
    const line = await orWhyNot(row)
    tell({ ...line, seconds: Math.round((Date.now() - from) / 1000) })
  }
  // What doesn't close in time ends with the program.
  await inTime(30_000, Promise.all([closeTrials(), closeShop(), closeSound(), closeScans()])).catch(error => console.error('Still open:', error))
}
