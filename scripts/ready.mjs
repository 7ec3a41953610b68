// Installs what is missing, so that `npm start` and `npm test` work on a fresh machine.
import { execSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'

const wanted = 'package-lock.json'
const installed = 'node_modules/.installed-lock.json'
if (!existsSync(installed) || readFileSync(installed, 'utf8') !== readFileSync(wanted, 'utf8')) {
  console.log('Installing what Nivra needs …')
  execSync('npm install --no-audit --no-fund', { stdio: 'inherit' })
  copyFileSync(wanted, installed)
}
