// Prints the speed table (`npm run bench`): how long users wait for Nivra, compared with the least that the same work can take on this PC.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { cpus, loadavg } from 'node:os'
import { fileURLToPath } from 'node:url'

/** Something whose time is measured. */
export interface Measure {
  what: string
  /** Does it once, and returns the milliseconds that it took. */
  go: () => Promise<number>
}
/** A row of the speed table, as it is to be measured. */
export interface Row extends Measure {
  /** What the time is compared with. The two are measured in turns, so that other work of the PC slows both. */
  against?: Measure
  /** The most that is allowed: so many times the time of `against`, or without `against` so many milliseconds. */
  limit: number
  /** How often the row is measured. */
  goes?: number
}

/** A row of the speed table, as it was measured. */
export interface Line {
  what: string
  time?: string
  against?: string
  measured: string
  limit?: string
  holds: string
  why?: string
  seconds: number
  /** The second result, for a row that was over its limit at first. */
  again?: string
}

/** Measures the rows whose names match, or one half of them ("first", "second"), in a new program. */
async function measured(names: string, half = '') {
  const lines: Line[] = []
  const program = fork(fileURLToPath(import.meta.url), [names, half])
  program.on('message', (line: Line) => {
    lines.push(line)
    console.log(`${line.holds === 'yes' ? '' : 'NO  '}${line.what}: ${line.measured}${line.why ? `, ${line.why}` : ''} (${line.seconds} s)`)
  })
  const [code] = await once(program, 'exit')
  if (code !== 0) throw new Error(`Measuring ended with ${code}`)
  return lines
}

if (process.send) {
  const { measure } = await import('./measure.ts')
  await measure(process.argv[2]!, process.argv[3]!, line => process.send!(line))
  process.exit()
}

/** The names to measure, from `npm run bench -- 'billing|workbook'`. */
const chosen = process.argv[3]
/** The whole table is measured in two programs, which takes half the time. If they slow each other, rows over their limit are measured again alone. */
const table = chosen || cpus().length < 8 ? await measured(chosen ?? '') : (await Promise.all([measured('', 'first'), measured('', 'second')])).flat()

/** The rows over their limit. They are measured again in a new program, which has the PC to itself. */
const over = table.filter(({ limit, holds }) => limit && holds === 'NO')
if (over.length > 0) {
  console.log('\nOnce more:')
  const names = over.map(({ what }) => what.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  for (const { what, measured: again, holds } of await measured(`^(${names.join('|')})$`))
    Object.assign(table.find(line => line.what === what)!, { again, holds })
}
console.table(table)
console.log(`It took ${Math.ceil(process.uptime() / 60)} minutes.`)
const [busy] = loadavg()
if (busy! > cpus().length) console.log(`This PC has other work (load ${busy!.toFixed(0)} on ${cpus().length} cores): times are longer than they would be.`)
process.exitCode = table.every(({ holds }) => holds === 'yes') ? 0 : 1
