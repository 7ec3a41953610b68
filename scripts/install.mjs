// Installs what is missing: packages, the browser, and what some commands need beside.
import { execSync } from 'node:child_process'
import { copyFileSync, existsSync, readFileSync } from 'node:fs'

const wanted = 'package-lock.json'
const installed = 'node_modules/.installed-lock.json'
function npm(command) {
  try {
    execSync(`npm ${command}`, { stdio: 'inherit' })
  } catch {
    console.error('\nWhat Nivra needs could not be installed.')
    process.exit(1)
  }
}
if (!existsSync(installed) || readFileSync(installed, 'utf8') !== readFileSync(wanted, 'utf8')) {
  console.log('Installing what Nivra needs …')
  npm('install --no-audit --no-fund')
  copyFileSync(wanted, installed)
}

const { default: Books } = await import('better-sqlite3')
try {
  new Books(':memory:').close()
} catch {
  console.log('Installing the database for this Node …') // that of another version doesn't load
  npm('rebuild better-sqlite3')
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

/** What some commands need beside. None of these packages brings a service. */
const beside = {
  tests: [
    ['/usr/sbin/mariadbd', 'MariaDB, on which the books are tried beside SQLite', 'mariadb-server-core mariadb-client-core'],
    ['/usr/bin/chromium-headless-shell', 'Chromium without its windows, with which the tests take half the time', 'chromium-headless-shell'],
  ],
  windows: [['/usr/bin/wine', 'Wine, in which Windows’ own Node runs', '--no-install-recommends wine wine64 gcc-mingw-w64-x86-64-win32']],
}
for (const [program, what, packages] of beside[process.argv[2]] ?? [])
  if (mayInstall && !existsSync(program))
    try {
      install(what, packages)
    } catch {} // whoever lacks it says so
