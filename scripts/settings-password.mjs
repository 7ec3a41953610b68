// `npm run settings-password`: asks for a password and writes the salted hash of it that NIVRA_SETTINGS_PASSWORD holds.
import { createInterface } from 'node:readline/promises'
import { buildProgram } from './build.mjs'

const { hashed } = await import(new URL(`../${await buildProgram('src/core/host/password.ts', 'build/password.js')}`, import.meta.url).href)
const terminal = createInterface({ input: process.stdin, output: process.stderr })
const password = await terminal.question('The password that opens Settings: ')
terminal.close()
if (password) console.log(`NIVRA_SETTINGS_PASSWORD=${hashed(password)}`)
