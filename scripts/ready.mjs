// Installs what is missing, so that `npm start` and `npm test` work on a fresh machine.
import { execSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'

const installed = 'node_modules/.package-lock.json'
if (!existsSync(installed) || statSync(installed).mtimeMs < statSync('package-lock.json').mtimeMs) {
  console.log('Installing what Nivra needs …')
  execSync('npm ci --no-audit --no-fund', { stdio: 'inherit' })
}
