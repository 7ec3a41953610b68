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

const mayInstall = process.getuid?.() === 0 && existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'))
function install(what, packages) {
  console.log(`Installing ${what} …`)
  execSync(`apt-get update -q && apt-get install -qy ${packages}`, { stdio: 'inherit' })
}

const { buildProgram } = await import('./build.mjs')
const { findBrowser } = await import(new URL(`../${await buildProgram('src/shell/browser.ts', 'build/browser.js')}`, import.meta.url).href)
try {
  findBrowser()
} catch (missing) {
  if (process.env.NIVRA_BROWSER || !mayInstall) {
    console.error(missing.message)
    process.exit(1)
  }
  install('Chromium, which draws the windows, and fonts for every script of India', 'chromium fonts-noto-core fonts-noto-color-emoji')
}

// These packages bring no service: the tests start the server themselves.
if (process.argv[2] === 'tests' && mayInstall && !existsSync('/usr/sbin/mariadbd'))
  try {
    install('MariaDB, on which the books are tried beside SQLite', 'mariadb-server-core mariadb-client-core')
  } catch {} // the tests do without, and say so
