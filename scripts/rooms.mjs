// Keeps the house in order: which folder and which room may import from which.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path/posix'

/** The folders that each one stands on, that is, may import from. It may also use what those stand on; all may use the ground. */
const standsOn = {
  books: ['organisation'],
  organisation: [],
  consoles: ['organisation'],
  greetings: ['print', 'consoles'],
  lessons: ['consoles'],
  masters: ['organisation'],
  trade: ['masters', 'books'],
  billing: ['trade'],
  print: ['billing'],
  gst: ['print'],
  filing: ['gst'],
  eway: ['print'],
  stock: ['eway'],
  'billing-addons': ['print'],
  webshop: ['billing'],
  reports: ['print', 'webshop'],
  purchase: ['eway'],
  returns: ['purchase'],
  orders: ['purchase'],
  pos: ['orders'],
  voice: ['pos'],
  assistant: ['purchase', 'vouchers'],
  booking: ['orders'],
  beats: ['orders', 'settlements'],
  community: ['purchase'],
  'shop-network': ['orders'],
  vouchers: ['print'],
  capital: ['vouchers'],
  settlements: ['vouchers'],
  payroll: ['settlements'],
  hr: ['payroll'],
  fees: ['orders', 'billing-addons', 'ledgers'],
  students: ['fees'],
  ledgers: ['settlements'],
  statements: ['ledgers'],
  bank: ['ledgers'],
  server: [],
  direct: ['statements'],
}
/** What all stand on, in the order of building; the host begins with the session and the cloud. */
const ground = { rules: ['toolkit', 'core', 'frame'], page: ['toolkit', 'core', 'frame'], host: ['shell', 'core', 'toolkit', 'frame'] }
/** What each room may touch beside itself. A server goes out to companies: nothing of the practice cloud, on which nothing stands, gets into it. */
const mayTouch = {
  rules: ['operations'],
  page: ['rules', 'operations'],
  host: ['rules', 'operations'],
  operations: ['rules'],
  server: ['rules', 'operations', 'host'],
  cloud: ['rules', 'operations', 'host', 'server'],
}

const faults = new Set()

function below(folder, above = []) {
  if (above.includes(folder)) faults.add(`${[...above, folder].join(' stands on ')}`)
  else return (standsOn[folder] ?? []).flatMap(lower => [lower, ...(below(lower, [...above, folder]) ?? [])])
}

const place = file => {
  const [top, folder, room] = file.split('/')
  if (top === 'practice-cloud') return { folder: top, room: folder === 'test' ? 'test' : 'cloud' }
  if (folder === 'books') return { folder, room: 'rules' }
  if (folder === 'server') return { folder, room: 'server' }
  if (folder === 'shell' && room !== 'page' && room !== 'test') return { folder, room: 'host' }
  return { folder, room: room === 'operations.ts' ? 'operations' : room }
}

/** Whether a file of one folder may use a room of another. */
function mayUse(here, there) {
  if (here.folder === there.folder || ['server', 'cloud'].includes(here.room)) return true // they answer the screens of every folder
  const order = ground[there.room] ?? ground.rules
  if (order.includes(here.folder)) return order.indexOf(there.folder) >= 0 && order.indexOf(there.folder) < order.indexOf(here.folder)
  return order.includes(there.folder) || below(here.folder).includes(there.folder)
}

const sources = ['src', 'practice-cloud'].flatMap(top => readdirSync(top, { recursive: true }).map(name => `${top}/${name.replaceAll('\\', '/')}`))
for (const file of sources) {
  if (!file.endsWith('.ts') || (file.startsWith('src/') && !/^src\/[^/]+\/[^/]+/.test(file))) continue
  const here = place(file)
  if (!mayTouch[here.room]) continue
  for (const [, target] of readFileSync(file, 'utf8').matchAll(/(?:from|import)\s*\(?['"](\.[^'"]+)['"]/g)) {
    const other = join(dirname(file), target)
    if (other === 'src/operations.ts' || other.startsWith('assets/') || (here.room === 'cloud' && other === 'src/program.ts')) continue
    const there = place(other)
    if (there.room !== here.room && !mayTouch[here.room].includes(there.room)) faults.add(`${file} (${here.room}) may not import ${other}`)
    else if (!mayUse(here, there)) faults.add(`${file}: ${here.folder} doesn't stand on ${there.folder} (${other})`)
  }
  if (here.folder !== 'practice-cloud' && !standsOn[here.folder] && !Object.values(ground).flat().includes(here.folder))
    faults.add(`${here.folder} has no place in scripts/rooms.mjs`)
}
if (faults.size > 0) {
  console.error([...faults].join('\n'))
  process.exit(1)
}
