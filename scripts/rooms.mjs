// Keeps the house in order: which folder and which room may import from which.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'

const subsystems = ['organisation', 'masters', 'billing', 'print', 'billing-addons', 'webshop', 'vouchers', 'settlements', 'ledgers', 'statements']
const order = {
  rules: ['toolkit', 'core', 'frame', ...subsystems],
  page: ['toolkit', 'core', 'frame', ...subsystems],
  host: ['shell', 'core', 'toolkit', 'frame', ...subsystems],
}
/** What each room may touch beside itself. */
const mayTouch = { rules: ['operations'], page: ['rules', 'operations'], host: ['rules', 'operations'], operations: ['rules'] }

const place = file => {
  const [, folder, room] = file.split('/')
  if (folder === 'shell' && room !== 'page' && room !== 'test') return { folder, room: 'host' }
  return { folder, room: room === 'operations.ts' ? 'operations' : room }
}

const faults = []
for (const name of readdirSync('src', { recursive: true })) {
  const file = `src/${name.replaceAll('\\', '/')}`
  if (!file.endsWith('.ts') || !/^src\/[^/]+\/[^/]+/.test(file)) continue
  const here = place(file)
  if (!mayTouch[here.room]) continue
  for (const [, target] of readFileSync(file, 'utf8').matchAll(/(?:from|import)\s*\(?['"](\.[^'"]+)['"]/g)) {
    const other = join(dirname(file), target)
    if (other === 'src/operations.ts' || other.startsWith('src/books/') || other.startsWith('assets/')) continue
    const there = place(other)
    if (there.room !== here.room && !mayTouch[here.room].includes(there.room)) faults.push(`${file} (${here.room}) may not import ${other}`)
    const folders = order[there.room] ?? order.rules
    if (folders.indexOf(there.folder) > folders.indexOf(here.folder)) faults.push(`${file}: ${there.folder} is built after ${here.folder} (${other})`)
    if (!folders.includes(there.folder)) faults.push(`${there.folder} has no place in the order of scripts/rooms.mjs`)
  }
}
if (faults.length > 0) {
  console.error([...new Set(faults)].join('\n'))
  process.exit(1)
}
