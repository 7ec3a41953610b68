// Every command begins here: it names the Node that Nivra needs, and installs what is missing, so that `npm start` and `npm test` work on a fresh machine.
// Node 12 must be able to read this file, and all that it imports at its top.
import { readFileSync } from 'node:fs'

const { engines } = JSON.parse(readFileSync('package.json', 'utf8'))
const ranges = engines.node.split(' || ').map(range => range.replace('^', '').split('.'))
const [major, minor] = process.versions.node.split('.').map(Number)
if (ranges.some(([of, least = 0]) => major === Number(of) && minor >= Number(least))) import('./install.mjs')
else {
  const names = ranges.map(([of, least]) => (least ? `${of} (${of}.${least} or newer)` : of))
  console.error(`Nivra needs Node ${names.slice(0, -1).join(', ')} or ${names[names.length - 1]}. This is Node ${process.versions.node}.`)
  process.exitCode = 1
}
