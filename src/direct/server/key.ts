import { createHash } from 'node:crypto'

/** What a database keeps of a login's key, where several companies have theirs. */
export const hashOf = (key: string) => createHash('sha256').update(key).digest('hex')
