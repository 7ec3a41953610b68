// Writes the option file of the Shop Server's database, and makes the names in it safe.

/** The settings of the company's database on the cloud, as far as it answers them. */
export interface CloudSettings {
  charset?: string
  collation?: string
  sql_mode?: string
  db_time_zone?: string
  db_name?: string
  env_names?: string[]
  node_time_zone?: string
}

const MB = 1_048_576
export const leastPool = 256

/** Returns the size of the database's buffer pool in megabytes: a quarter of the memory that is free now, within limits. */
export const poolSize = (free: number) => Math.min(1024, Math.max(leastPool, Math.floor(Math.floor(free / MB) / 4)))

/** The paths that a Mac's database must be given. On Windows it finds them itself. */
export interface MacPlaces {
  basedir: string
  socket: string
  'pid-file': string
  'plugin-dir'?: string
  'lc-messages-dir'?: string
}

/**
 * Returns the text of the option file with which the Shop Server's database starts. `data`: the folder for the database's files. `pool`: the size of its buffer
 * in megabytes. `places`: paths that only a Mac needs. Throws when a setting has a line break.
 */
export function optionFile({ settings, data, port, pool, places }: { settings: CloudSettings; data: string; port: number; pool: number; places?: MacPlaces }) {
  const quoted = (value: string) => `"${value}"`
  const options: [name: string, value?: string | number][] = [
    ['datadir', places ? quoted(data) : data.replaceAll('\\', '/')],
    ['port', port],
    ['bind-address', '127.0.0.1'],
    ['skip-name-resolve'],
    ['character-set-server', settings.charset || 'latin1'],
    ['collation-server', settings.collation || 'latin1_swedish_ci'],
    ['sql_mode', quoted((settings.sql_mode ?? '').replaceAll('"', ''))],
    ['default-time-zone', quoted(settings.db_time_zone || '+05:30')],
    ['lower_case_table_names', 1],
    ['innodb_buffer_pool_size', `${Math.max(pool, 128)}M`],
    ['max_allowed_packet', '512M'],
    ['max_connections', 200],
    ...Object.entries(places ?? {}).flatMap(([name, place]): [string, string][] => (place ? [[name, quoted(place)]] : [])),
  ]
  const lines = options.map(([name, value]) => (value === undefined ? name : `${name}=${value}`))
  // The cloud's settings may set these options, and no others.
  if (lines.some(line => /[\r\n]/.test(line))) throw new Error("The cloud's database settings can't be used. Please contact Nivra Support.")
  return ['[mysqld]', ...lines, '', '[client]', `port=${port}`, ''].join('\r\n')
}

/** Returns `name` if it has only letters, digits and underscores, so that it is safe within SQL; else `otherwise`. */
export const plainName = (name: string | undefined, otherwise: string) => (name && /^\w+$/.test(name) ? name : otherwise)

/** Returns the name of the company's database: the first that is given, or one made of its code. */
export const databaseName = (code: string, ...given: (string | undefined)[]) => plainName(given.find(Boolean), `nivra_${code.toLowerCase()}`)

/** True when the log says that memory was short: a smaller buffer pool may help. */
export const lacksMemory = (log: string) => /cannot allocate memory|buffer pool/i.test(log)

/** Returns the message for the user that the Shop Server's database didn't start, with the last two errors in the `log`. */
export function notStarted(log: string) {
  const errors = log.split('\n').flatMap(line => (line.includes('[ERROR]') ? line.slice(line.indexOf('[ERROR]')).trim() : []))
  const said = errors.length > 0 ? `: ${errors.slice(-2).join(' ')}` : '.'
  return `The local database did not start${said} (details: logs\\db.log in the Shop Server folder)`
}
