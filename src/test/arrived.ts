import { gunzipSync } from 'node:zlib'
import { unpacked } from '../toolkit/rules/travel.ts'

/** What a page makes of an outcome that the host has sent it. */
export const arrived = (sent: unknown) => unpacked(typeof sent === 'string' ? sent : gunzipSync(sent as Buffer).toString())
