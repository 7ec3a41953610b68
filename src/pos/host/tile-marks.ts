// Keeps the marks of the counter's tiles on this PC, for each company: its favourites, and how often each product was sold when that was last read.
import { join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { fileName, jsonFile } from '../../core/host/json-file.ts'
import type { TileMarks } from '../operations.ts'

/** Returns the operations that read and save what this PC knows about products: the company's favourites, and how often each product is sold. */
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
