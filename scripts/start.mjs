// `npm start`: builds Nivra and opens it, with the practice company unless NIVRA_CLOUD names a cloud.
import { spawn } from 'node:child_process'
import { copyFileSync } from 'node:fs'

const { buildPages, buildProgram } = await import('./build.mjs')
const programs = {
  'src/nivra.ts': 'nivra',
  'practice-cloud/start.ts': 'practice',
  'practice-cloud/shop/start.ts': 'shop',
  'src/voice/host/speech-program.ts': 'speech',
}
await Promise.all([buildPages(), ...Object.entries(programs).map(([entry, name]) => buildProgram(entry, `build/${name}.js`))])
const program = process.env.NIVRA_CLOUD ? 'build/nivra.js' : 'build/practice.js'
copyFileSync('assets/zevra-knowledge.md', 'build/zevra-knowledge.md')
process.on('SIGINT', () => {}) // the program hears it too, and ends first
// A long answer soon fills the usual room for what is new, and clearing it holds the host up. `npm run bench` has as much.
spawn(process.execPath, ['--max-semi-space-size=32', program], { stdio: 'inherit' }).on('exit', code => process.exit(code ?? 1))
