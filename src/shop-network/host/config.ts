// Saves this PC's role in its shop's network, and finds the folder for a Shop Server's files.
import { accessSync, appendFileSync, chmodSync, constants, lstatSync, mkdirSync } from 'node:fs'
import { networkInterfaces, userInfo } from 'node:os'
import { dirname, join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { type JsonFile, jsonFile, sealedFields } from '../../core/host/json-file.ts'
import { outputOf } from '../../shell/desktop/command.ts'
import { type ServerSystem, windows } from '../../shell/desktop/systems.ts'
import { broadcastAddresses, lanAddress } from '../rules/addresses.ts'

/** The ports, the same in every shop, of the server program, of pairing and status, of discovery, and of the local database. */
const usualPorts = { api: 47821, pair: 47822, discovery: 47823, db: 3307 }
export type Ports = typeof usualPorts

/** The Shop Server that a shop computer works through. */
export interface Pairing {
  ip: string
  api_port: number
  pair_port: number
  name: string
  secure_code: string
  /** The token that the Shop Server gave this PC, sealed. */
  token: string
  paired_at: string
}
export type Role =
  | { mode: 'standalone' }
  | { mode: 'sub'; sub?: Pairing }
  /** `auto_handover`: the cloud takes the company over when Nivra closes on this PC. */
  | { mode: 'server'; since: string; auto_handover?: boolean }
const standalone: Role = { mode: 'standalone' }

/** How long a file counts as known. Every request needs the role, and would else read the disk. */
const MOMENT_MS = 2000

/** Returns `read` and `write` for a JSON file. `read` looks at the disk again only after two seconds, or after a `write`. */
export function remembered<T>(file: JsonFile<T>): Pick<JsonFile<T>, 'read' | 'write'> {
  let known: { at: number; value: T | null } | undefined
  return {
    read() {
      if (!known || Date.now() - known.at >= MOMENT_MS) known = { at: Date.now(), value: file.read() }
      return known.value
    },
    write(value) {
      file.write(value)
      known = undefined
    },
  }
}

const filesIn = (base: string) => ({
  base,
  downloads: join(base, 'downloads'),
  mariadb: join(base, 'mariadb'),
  data: join(base, 'data'),
  myIni: join(base, 'data', 'my.ini'),
  api: join(base, 'api'),
  logs: join(base, 'logs'),
  backup: join(base, 'backup'),
  serverJson: join(base, 'server.json'),
  installed: join(base, 'installed.json'),
  lanTokens: join(base, 'lan-tokens.json'),
})
export type ServerFiles = ReturnType<typeof filesIn>

/** Returns the usual folder of the Shop Server's files: without spaces, and short enough for the database's socket. */
function usualFolder({ platform, env } = process) {
  if (platform === 'darwin') return '/Users/Shared/Nivra/ShopServer'
  const shared = env.ProgramData || env.ALLUSERSPROFILE
  return shared && join(shared, 'Nivra', 'ShopServer')
}

const ownAddresses = () => Object.values(networkInterfaces()).flatMap(addresses => addresses ?? [])

/** Adds a line with the time to one of the Shop Server's logs. If it can't be written, nothing happens. */
export function logLine({ logs }: Pick<ServerFiles, 'logs'>, log: 'setup' | 'db' | 'api', text: string) {
  try {
    mkdirSync(logs, { recursive: true })
    appendFileSync(join(logs, `${log}.log`), `[${new Date().toISOString()}] ${text}\n`)
  } catch {}
}

const [STICKY, OTHERS_WRITE] = [0o1000, 0o022]

/** Makes the folder this user's alone. Fails when somebody else has it, or could put another one in its place: database and tokens wouldn't be safe there. */
async function own(folder: string) {
  const above = dirname(folder)
  if (process.platform === 'win32') for (const part of [above, folder]) await outputOf(windows.ownFolder!(part))
  else {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const [{ uid, mode }, found] = [lstatSync(above), lstatSync(folder)]
    const isMine = found.isDirectory() && found.uid === userInfo().uid
    const isSafeThere = [0, userInfo().uid].includes(uid) && (!(mode & OTHERS_WRITE) || Boolean(mode & STICKY))
    if (!isMine || !isSafeThere) throw new Error(`${folder} is not this user's alone`)
    chmodSync(folder, 0o700)
  }
  accessSync(folder, constants.W_OK)
  return folder
}

/** Lets several Nivras on one PC, for practising and in tests, make a shop's network of their own. */
export interface ShopPlace {
  ports?: Partial<Ports>
  serverFolder?: string
  /** The commands of another system, to try a Shop Server where none would run. */
  system?: ServerSystem
  /** The addresses that a search for Shop Servers asks. */
  broadcast?: string[]
}
export type ShopConfig = ReturnType<typeof openConfig>

/**
 * Returns functions for this PC's role in its shop's network: `role` reads the role, `become` saves a new role. `serverFiles` returns the paths of the Shop
 * Server's files. The second argument is only for practice and tests.
 */
export function openConfig({ folder, desktop }: Pick<Host, 'folder' | 'desktop'>, { ports, serverFolder = usualFolder(), broadcast }: ShopPlace = {}) {
  const file = remembered(jsonFile<Role>(join(folder, 'shop-network.json'), ({ mode }) => mode === 'server' || mode === 'sub', 2))
  const inUse = { ...usualPorts, ...ports }
  const followers: (() => void)[] = []
  let files: Promise<ServerFiles> | undefined

  return {
    ports: inUse,
    broadcast: () => broadcast ?? broadcastAddresses(ownAddresses()),
    lanIp: () => lanAddress(ownAddresses()),
    sealed: sealedFields(desktop.secrets),
    /** Returns whether this PC is the Shop Server, connected to one, or neither. */
    role(): Role {
      const role = file.read() ?? standalone
      if (role.mode !== 'sub' || !role.sub) return role
      const { api_port, pair_port } = role.sub // the file may leave them out, or have null
      return { ...role, sub: { ...role.sub, api_port: api_port || inUse.api, pair_port: pair_port || inUse.pair } }
    },
    /** Saves a new role; nothing of the former one stays. */
    become(role: Role) {
      file.write(role)
      for (const follow of followers) follow()
    },
    /** Calls `follow` after each `become`. */
    whenChanged: (follow: () => void) => void followers.push(follow),
    /** Returns the paths of the Shop Server's files. Their folder is chosen and made at the first use. */
    serverFiles: () =>
      (files ??= (serverFolder ? own(serverFolder) : Promise.reject(new Error('This system has no folder for all users')))
        .catch(error => {
          console.error('The Shop Server folder:', error.message)
          const instead = join(folder, 'ShopServer')
          mkdirSync(instead, { recursive: true, mode: 0o700 })
          return instead
        })
        .then(filesIn)),
  }
}
