// Stands in for MariaDB, or for some of its tools, where a PC lacks them: a Shop Server needs a database that starts, knows its users, is backed up, and ends.
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createServer } from 'mysql2'
import { createConnection } from 'mysql2/promise'
import { jsonFile } from '../../src/core/host/json-file.ts'

const sha1 = (...parts: (string | Buffer)[]) => parts.reduce((hash, part) => hash.update(part), createHash('sha1')).digest()

/** Runs a server that knows users and their passwords, and accepts every statement. */
function serve(options: string) {
  const option = (name: string) => new RegExp(`^${name}="?(.*?)"?\\r?$`, 'm').exec(options)![1]!
  const file = jsonFile<Record<string, string>>(join(option('datadir'), 'mysql', 'users.json'))
  const users = file.read() ?? {}
  const server = createServer(given => {
    const connection = given as unknown as Record<string, (...given: unknown[]) => void>
    connection.serverHandshake!({
      protocolVersion: 10,
      serverVersion: '5.7.0-practice',
      connectionId: 1,
      statusFlags: 2,
      characterSet: 33,
      capabilityFlags: 0xffffff,
      authCallback(
        { user, authPluginData1, authPluginData2, authToken }: Record<'authPluginData1' | 'authPluginData2' | 'authToken', Buffer> & { user: string },
        done: (error: null, refused?: object) => void,
      ) {
        const known = users[user]
        const token = authToken ?? Buffer.alloc(0)
        const mask = known ? sha1(authPluginData1, authPluginData2.subarray(0, 12), Buffer.from(known, 'hex')) : Buffer.alloc(0)
        const isRight = known ? sha1(token.map((byte, at) => byte ^ mask[at]!) as Buffer).toString('hex') === known : user === 'root' && token.length === 0
        done(null, isRight ? undefined : { code: 1045, message: `Access denied for user '${user}'` })
      },
    })
    connection.on!('query', (sql: string) => {
      Object.assign(connection, { sequenceId: 1 }) // each answer counts anew
      const [, name, password] = /USER.*? '(\w+)'@.* IDENTIFIED BY '(\w+)'/.exec(sql) ?? []
      if (name) file.write(Object.assign(users, { [name]: sha1(sha1(password!)).toString('hex') }))
      if (sql.startsWith('SELECT User')) {
        const column = { catalog: 'def', schema: '', table: '', orgTable: '', characterSet: 33, columnLength: 99, columnType: 253, flags: 0, decimals: 0 }
        connection.writeTextResult!(
          [{ name: 'root', host: 'localhost', folder: option('datadir') }],
          ['name', 'host', 'folder'].map(name => ({ ...column, name, orgName: name })),
        )
      } else connection.writeOk!()
      if (sql === 'SHUTDOWN') process.exit()
    })
    connection.on!('error', () => {})
  })
  const listen = server.listen as (port: number, host: string) => unknown
  listen.call(server, Number(option('port')), '127.0.0.1')
}

/** Does what a program of MariaDB does with these arguments. `role`: 'install', 'server', 'admin' (which ends the server) or 'dump'. */
export async function actAs(role: string, args: string[]) {
  const given = (name: string) => args.find(arg => arg.startsWith(`--${name}=`))?.slice(name.length + 3) ?? ''
  if (role === 'install') return void mkdirSync(join(given('datadir'), 'mysql'), { recursive: true })
  if (role === 'server') return serve(readFileSync(given('defaults-file'), 'utf8'))

  const password = /^password=(.*)$/m.exec(readFileSync(given('defaults-extra-file'), 'utf8'))![1]
  const connection = await createConnection({ host: given('host'), port: Number(given('port')), user: 'root', password })
  if (role === 'admin') await connection.query('SHUTDOWN').catch(() => {})
  else {
    // The program of the practice cloud keeps its books beside the database.
    const name = args.at(-1)!
    await connection.query('USE ??', [name])
    process.stdout.write(`CREATE DATABASE IF NOT EXISTS \`${name}\`;\n`)
  }
  connection.destroy()
}
