// Replaces better-sqlite3 under Wine, because its program for Windows is in no package. libsql gives the same answers.
const { mkdtempSync, readFileSync, rmSync, writeFileSync } = require('node:fs')
const { tmpdir } = require('node:os')
const { join } = require('node:path')
const Libsql = require('libsql')

const aFile = () => join(mkdtempSync(join(tmpdir(), 'sqlite-')), 'a.db')
const bare = row => {
  if (row) delete row._metadata
  return row
}

module.exports = class Database extends Libsql {
  constructor(given = ':memory:', options = {}) {
    const file = typeof given === 'string' ? given : aFile()
    if (file !== given) writeFileSync(file, given)
    super(file, options)
    Object.defineProperty(this, 'memory', { value: file !== given || file === ':memory:', configurable: true })
  }
  prepare(sql) {
    const made = super.prepare(sql)
    for (const how of ['run', 'all', 'get', 'iterate']) {
      const ask = made[how].bind(made)
      made[how] = (...values) => (how === 'get' ? bare(ask(values.flat())) : ask(values.flat()))
    }
    return made
  }
  pragma(text, { simple = false } = {}) {
    const rows = this.prepare(`PRAGMA ${text}`).all().map(bare)
    return simple ? rows[0] && Object.values(rows[0])[0] : rows
  }
  serialize() {
    const file = aFile()
    this.exec(`VACUUM INTO '${file}'`)
    const bytes = readFileSync(file)
    rmSync(file)
    return bytes
  }
}
