// node scripts/run.mjs src/print/test/view.ts FILE: writes FILE.html, which shows what a printer would make of the stream.
import { readFileSync, writeFileSync } from 'node:fs'
import { drawn, sheetsOf } from './paper.ts'

for (const file of process.argv.slice(3)) {
  writeFileSync(`${file}.html`, drawn(sheetsOf(readFileSync(file))).text)
  console.log(`${file}.html`)
}
