// `npm run database`: builds Nivra and opens it on the company's own database. `-- practice` opens the practice company that way, `-- user NAME` asks for
// a user's password.
import { spawn } from 'node:child_process'

const { buildPages, buildProgram } = await import('./build.mjs')
const isPractice = process.argv[2] === 'practice'
await Promise.all([buildPages(), buildProgram(isPractice ? 'practice-cloud/own-database.ts' : 'src/own-database.ts', 'build/database.js')])
process.on('SIGINT', () => {}) // the program hears it too, and ends first
spawn(process.execPath, ['build/database.js', ...process.argv.slice(isPractice ? 3 : 2)], { stdio: 'inherit' }).on('exit', code => process.exit(code ?? 1))
