import type { ReleaseNote } from '../operations.ts'

/** The field of localStorage that holds the id of the newest note seen on this PC. */
export const LAST_SEEN = 'lastSeenReleaseId'
/** True when the first note, which is the latest, is newer than the one last seen. A kept id that is no number counts as seen. */
export const isNews = (notes: ReleaseNote[], lastSeen: string | null) => notes[0] !== undefined && (lastSeen === null || Number(lastSeen) < notes[0].id)

const isHere = (address: string) => /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?(\/|$)/i.test(address)

/**
 * Returns the address of a note's details: a web page, or a page of this PC (`isHere`). Undefined for any other address, such as a script. Web pages are asked
 * for by https, for the browser shows no others inside Nivra.
 */
export const detailsPage = ({ ridrect_url: address }: Pick<ReleaseNote, 'ridrect_url'>) =>
  address && /^https?:\/\//i.test(address) ? { address: isHere(address) ? address : address.replace(/^http:/i, 'https:'), isHere: isHere(address) } : undefined
