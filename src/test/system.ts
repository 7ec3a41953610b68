// What tests must know of the system that they run on.
import { statSync } from 'node:fs'

export const onWindows = process.platform === 'win32'
/** True when `npm run windows` runs the tests. The browser then runs outside Wine, on Linux. */
export const underWine = onWindows && process.env.WINEPREFIX !== undefined

/** True when other users can't read a file or folder. Always true on Windows, which has no modes: a user's own folder is private there. */
export const isPrivate = (place: string) => onWindows || (statSync(place).mode & 0o77) === 0

/** True when the practice cloud answers as somebody else's server does: `npm run other-cloud`. */
export const otherCloud = process.env.CLOUD === 'other'
