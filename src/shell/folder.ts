import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where Nivra keeps what belongs to this user on this PC. */
export function userFolder({ env, platform } = process) {
  if (env.NIVRA_FOLDER) return env.NIVRA_FOLDER
  if (platform === 'win32') return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Nivra')
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Nivra')
  return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'nivra')
}
