import { gunzipSync } from 'node:zlib'
import { unpacked } from '../toolkit/rules/travel.ts'

/** Returns an outcome as a page has it, unpacked from what the host has sent. */
export const arrived = (sent: unknown) => unpacked(typeof sent === 'string' ? sent : gunzipSync(sent as Buffer).toString())
