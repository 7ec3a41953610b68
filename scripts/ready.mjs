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

const { buildProgram } = await import('./build.mjs')
const { findBrowser } = await import(new URL(`../${await buildProgram('src/shell/browser.ts', 'build/browser.js')}`, import.meta.url).href)
try {
  findBrowser()
} catch (missing) {
  const isDebian = existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'))
  if (process.env.NIVRA_BROWSER || !isDebian || process.getuid() !== 0) {
    console.error(missing.message)
    process.exit(1)
  }
  console.log('Installing Chromium, which draws the windows, and fonts for every script of India …')
  execSync('apt-get update -q && apt-get install -qy chromium fonts-noto-core fonts-noto-color-emoji', { stdio: 'inherit' })
}
