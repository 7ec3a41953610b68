// How the counter's tiles stand on this PC: favourites, and what sold most when that was last asked. Each company has its own.
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { fileName, jsonFile } from '../../core/host/json-file.ts'
import type { TileMarks } from '../operations.ts'

export function tileMarks({ folder, session }: Pick<Host, 'folder' | 'session'>) {
  const file = () =>
    jsonFile<TileMarks>(join(folder, 'tile-marks', `${fileName(session.getSecureCode() ?? '')}.json`), found =>
      [found.favourites, found.counts].every(Array.isArray),
    )
  const read = () => file().read() ?? { favourites: [], counts: [] }
  return {
    getTileMarks: read,
    keepTileMarks(changes: Partial<TileMarks>) {
      file().write({ ...read(), ...changes })
      return true
    },
  }
}
