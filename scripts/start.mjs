// `npm start`: builds Nivra and opens it, with the practice company unless NIVRA_CLOUD names a cloud.
import { spawn } from 'node:child_process'
import './ready.mjs'

const { buildPages, buildProgram } = await import('./build.mjs')
await Promise.all([buildPages(), buildProgram('src/nivra.ts', 'build/nivra.js'), buildProgram('practice-cloud/start.ts', 'build/practice.js')])
const program = process.env.NIVRA_CLOUD ? 'build/nivra.js' : 'build/practice.js'
process.on('SIGINT', () => {}) // the program hears it too, and ends first
spawn(process.execPath, [program], { stdio: 'inherit' }).on('exit', code => process.exit(code ?? 1))
