// The speed table: what Nivra's users wait for, beside what this PC can do at best. `npm run bench` prints it.
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { cpus, loadavg } from 'node:os'
import { fileURLToPath } from 'node:url'

export interface Measure {
  what: string
  /** One go, in milliseconds. */
  go: () => Promise<number>
}
export interface Row extends Measure {
  /** Measured in turns with it, so that both meet the same PC. */
  against?: Measure
  /** So many times what it is measured against; alone, so many milliseconds. */
  limit: number
  goes?: number
}

export interface Line {
  what: string
  time?: string
  against?: string
  measured: string
  limit?: string
  holds: string
  why?: string
  seconds: number
  again?: string
}

/** Measures in a program of its own the rows whose names match, or one half of them. */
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

/** `npm run bench -- 'billing|workbook'`: only the rows whose names match. */
const chosen = process.argv[3]
/** The whole table takes half as long in two programs. Where they slow each other, a row is over and is measured alone. */
const table = chosen || cpus().length < 8 ? await measured(chosen ?? '') : (await Promise.all([measured('', 'first'), measured('', 'second')])).flat()

/** Rows that are over, in a program that has just begun and has the PC to itself: what they keep between their goes may be gone here. */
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
