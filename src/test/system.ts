// What tests must know of the system that they run on.
import { statSync } from 'node:fs'

export const onWindows = process.platform === 'win32'
/** Where `npm run windows` tries Nivra. The browser stands outside, on Linux. */
export const underWine = onWindows && process.env.WINEPREFIX !== undefined

/** Whether other users can't look into a file or folder. Windows has no modes: there whatever lies in a user's own folder is the user's alone. */
export const isPrivate = (place: string) => onWindows || (statSync(place).mode & 0o77) === 0

/** Whether the practice cloud answers as somebody else's server does: `npm run other-cloud`. */
export const otherCloud = process.env.CLOUD === 'other'
