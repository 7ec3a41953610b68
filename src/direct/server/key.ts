import { createHash } from 'node:crypto'

/** Returns the hash of a login's key. Databases of several companies keep only this. */
export const hashOf = (key: string) => createHash('sha256').update(key).digest('hex')
