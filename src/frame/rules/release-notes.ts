import type { ReleaseNote } from '../operations.ts'

/** The field of the page's storage that holds the newest note which this PC has seen. */
export const LAST_SEEN = 'lastSeenReleaseId'
/** The first note is the latest. A kept id that is no number lights nothing. */
export const isNews = (notes: ReleaseNote[], lastSeen: string | null) => notes[0] !== undefined && (lastSeen === null || Number(lastSeen) < notes[0].id)

const isHere = (address: string) => /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?(\/|$)/i.test(address)

/** Where a note's details stand: on the web, by https only, or on this PC. Any other address, a script among them, is none. */
export const detailsPage = ({ ridrect_url: address }: Pick<ReleaseNote, 'ridrect_url'>) =>
  address && (isHere(address) || /^https:\/\//i.test(address)) ? { address, isHere: isHere(address) } : undefined
