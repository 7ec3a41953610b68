// Runs the Shop Server's local database, a MariaDB that only this PC reaches. Its root password is in no command line, where others could read it.
import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, openSync, readdirSync, realpathSync, writeFileSync } from 'node:fs'
import { freemem } from 'node:os'
import { join } from 'node:path'
import { type Connection, createConnection } from 'mysql2/promise'
import { type Command, dumpInto, outputOrReason } from '../../shell/desktop/command.ts'
import { supervise } from '../../shell/desktop/supervise.ts'
import type { ServerSystem } from '../../shell/desktop/systems.ts'
import { deleteQuietly, moveWhole } from '../../shell/files.ts'
import { type CloudSettings, lacksMemory, leastPool, type MacPlaces, notStarted, optionFile, plainName, poolSize } from '../rules/database.ts'
import { logLine, type ServerFiles } from './config.ts'
import { newFor } from './pack.ts'

/** The names of the database's programs: builds have one or the other. */
const names = {
  install: ['mariadb-install-db', 'mysql_install_db'],
  admin: ['mariadb-admin', 'mysqladmin'],
  dump: ['mariadb-dump', 'mysqldump'],
  server: ['mariadbd', 'mysqld'],
}

const START_MS = 60_000
/** How long to wait after the database has ended by itself for the first time, and longer after each further time. */
const REST_MS = 5000
const LONGEST_REST_MS = 30_000

interface Around {
  files: ServerFiles
  port: number
  system: ServerSystem
  /** Returns the root password as it is now. */
  rootPw(): Promise<string>
  settings(): CloudSettings
  /** True when the database is to be started again after it has died. */
  comesBack(): boolean
  /** True when the process with this id is this database. */
  isOwn(pid: number): Promise<boolean>
}

/** Renames a folder or file to make room for a new one, so that nothing is lost. */
export const putAside = (path: string) => moveWhole(path, `${path}_old_${Date.now()}`)

/** Returns functions for the Shop Server's database. A new database needs `create` before its first `start`. `prepare` and `dump` need the running database. */
export function databaseServer({ files, port, system, rootPw, settings, comesBack, isOwn }: Around) {
  const tool = (role: keyof typeof names) => {
    const places = names[role].map(name => join(files.mariadb, 'bin', name + system.exe))
    return places.find(existsSync) ?? places[system.exe && role === 'server' ? 1 : 0]! // Windows' users know the database as mysqld.exe
  }
  const within = (...parts: string[]) => join(files.mariadb, ...parts)

  /** Returns the paths that a Mac's database must be given; undefined on Windows, which finds them itself. */
  function places(): MacPlaces | undefined {
    if (system.exe) return
    const messages = ['mysql', 'mariadb', ''].map(name => within('share', name)).find(folder => existsSync(join(folder, 'english', 'errmsg.sys')))
    const plugins = within('lib', 'plugin')
    const data = (name: string) => join(files.data, name)
    return {
      basedir: files.mariadb,
      socket: data('mysql.sock'),
      'pid-file': data('mysqld.pid'),
      'plugin-dir': existsSync(plugins) ? plugins : undefined,
      'lc-messages-dir': messages,
    }
  }
  function writeOptions(pool = poolSize(freemem())) {
    const text = optionFile({ settings: settings(), data: files.data, port, pool, places: places() })
    mkdirSync(files.data, { recursive: true, mode: 0o700 })
    writeFileSync(files.myIni, text)
  }

  const rootFile = '.root-'
  for (const left of readdirSync(files.base)) if (left.startsWith(rootFile)) void deleteQuietly(join(files.base, left)) // left by a Nivra that was cut off
  /** Runs a tool as root. It reads the password from a file that exists only for as long as it runs. */
  async function asRoot<T>(role: 'admin' | 'dump', args: string[], run: (command: Command) => Promise<T>) {
    const file = join(files.base, rootFile + randomBytes(6).toString('hex'))
    writeFileSync(file, `[client]\nuser=root\npassword=${await rootPw()}\n`, { mode: 0o600, flag: 'wx' })
    try {
      return await run({ program: tool(role), args: [`--defaults-extra-file=${file}`, '--host=127.0.0.1', `--port=${port}`, ...args] })
    } finally {
      void deleteQuietly(file)
    }
  }

  const at = { host: '127.0.0.1', port, user: 'root', connectTimeout: 3000 }
  async function asRootIn<T>(login: object, work: (connection: Connection) => Promise<T>) {
    const connection = await createConnection({ ...at, ...login })
    try {
      return await work(connection)
    } finally {
      connection.destroy()
    }
  }

  /** Sets root's password, which a new database lacks, and removes users without a name. Throws at another program's database, which may have the port. */
  async function protect(connection: Connection, password: string) {
    const [found] = await connection.query(
      "SELECT User AS name, Host AS host, @@datadir AS folder FROM mysql.user WHERE User IN ('root', '') ORDER BY Host IN ('localhost', '127.0.0.1')",
    )
    const users = found as { name: string; host: string; folder: string }[]
    if (users.some(({ folder }) => realpathSync.native(folder) !== realpathSync.native(files.data))) throw new Error(`Another database has port ${port}`)
    for (const { name, host } of users)
      try {
        await (name ? connection.query('ALTER USER ?@? IDENTIFIED BY ?', [name, host, password]) : connection.query('DROP USER ?@?', [name, host]))
      } catch (error) {
        // The user at the PC's own name can't log in, for names aren't looked up, and can't be changed for the same reason.
        if ((error as { errno?: number }).errno !== 1396) throw error
        logLine(files, 'db', `${name}@${host}: ${(error as Error).message}`)
      }
    await connection.query('FLUSH PRIVILEGES')
    logLine(files, 'db', `root password set (new ${system.exe ? '' : 'Mac '}database)`)
  }
  async function takesRoot() {
    const password = await rootPw()
    const isRight = () =>
      asRootIn({ password }, async () => true).catch(error => {
        if (error.errno !== 1045) return false
      })
    const known = await isRight()
    if (known !== undefined) return known
    const give = (connection: Connection) => protect(connection, password)
    await asRootIn({}, give).catch(error => {
      if (!system.exe) return asRootIn({ host: undefined, port: undefined, socketPath: join(files.data, 'mysql.sock') }, give)
      throw error
    })
    return (await isRight()) === true
  }

  const server = supervise({
    command: async () => ({ program: tool('server'), args: [`--defaults-file=${files.myIni}`, ...(system.exe ? ['--console'] : [])] }),
    name: 'mysqld',
    log: join(files.logs, 'db.log'),
    note: text => logLine(files, 'db', text),
    isReady: () => takesRoot().catch(() => false),
    patience: START_MS,
    async mend(said) {
      if (!lacksMemory(said)) return false
      writeOptions(leastPool)
      logLine(files, 'db', `retrying with a ${leastPool} MB buffer pool`)
      return true
    },
    failure: notStarted,
    end: () => asRoot('admin', ['shutdown'], outputOrReason),
    comesBack,
    rest: count => Math.min(LONGEST_REST_MS, REST_MS * count),
    pidFile: join(files.base, 'database.pid'),
    isOwn,
  })

  return {
    ...server,
    /** Starts the database and ends when it is ready. Fails with words for the user. */
    async start() {
      if (!server.isUp()) writeOptions()
      await server.start()
    },
    /** Makes a new database where there is none. */
    async create() {
      if (existsSync(join(files.data, 'mysql'))) return
      const made = newFor(files.data) // half a database would count as one
      const forMac = [
        '--no-defaults',
        `--basedir=${files.mariadb}`,
        `--datadir=${made}`,
        '--auth-root-authentication-method=normal',
        '--skip-test-db',
        '--skip-name-resolve',
        '--lower-case-table-names=1',
      ]
      await outputOrReason({ program: tool('install'), args: system.exe ? [`--datadir=${made}`, `--port=${port}`] : forMac })
      const hasFiles = existsSync(files.data) && readdirSync(files.data).length > 0
      if (hasFiles) await putAside(files.data)
      else await deleteQuietly(files.data)
      await moveWhole(made, files.data)
    },
    /** Makes the company's database, the one beside it, and the program's user in both. */
    async prepare(name: string, user: string, password: string) {
      const charset = plainName(settings().charset, 'latin1')
      const collation = plainName(settings().collation, 'latin1_swedish_ci')
      await asRootIn({ password: await rootPw() }, async connection => {
        await connection.query(`CREATE DATABASE IF NOT EXISTS ?? CHARACTER SET ${charset} COLLATE ${collation}`, [name])
        await connection.query('CREATE DATABASE IF NOT EXISTS ?? CHARACTER SET utf8mb4', [`${name}_central`])
        for (const host of ['localhost', '127.0.0.1']) {
          await connection.query('CREATE USER IF NOT EXISTS ?@? IDENTIFIED BY ?', [user, host, password])
          await connection.query('ALTER USER ?@? IDENTIFIED BY ?', [user, host, password])
          for (const database of [name, `${name}_central`]) await connection.query('GRANT ALL PRIVILEGES ON ??.* TO ?@?', [database, user, host])
        }
        await connection.query('FLUSH PRIVILEGES')
      })
    },
    /** Writes the company's whole database into one file, which gets its name once it is whole. */
    async dump(name: string, file: string) {
      const part = `${file}.part`
      try {
        await asRoot('dump', ['--single-transaction', '--routines', '--triggers', '--databases', name], command =>
          dumpInto(command, openSync(part, 'w', 0o600)),
        )
      } catch (error) {
        void deleteQuietly(part)
        throw error
      }
      await moveWhole(part, file)
    },
  }
}
