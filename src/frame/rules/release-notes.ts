import type { ReleaseNote } from '../operations.ts'

/** The field of localStorage that holds the id of the newest note seen on this PC. */
export const LAST_SEEN = 'lastSeenReleaseId'
/** True when the first note, which is the latest, is newer than the one last seen. A kept id that is no number counts as seen. */
export const isNews = (notes: ReleaseNote[], lastSeen: string | null) => notes[0] !== undefined && (lastSeen === null || Number(lastSeen) < notes[0].id)

const isHere = (address: string) => /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?(\/|$)/i.test(address)

/**
 * Returns the address of a note's details: a web page, also "www.nivra.example", or a page of this PC (`isHere`). Undefined for any other address, such as a
 * script. Web pages are asked for by https, for the browser shows no others inside Nivra.
 */
export function detailsPage({ ridrect_url }: Pick<ReleaseNote, 'ridrect_url'>) {
  const address = ridrect_url?.trim().replace(/^(?=www\.)/i, 'https://')
  if (!address || !/^https?:\/\//i.test(address)) return
  return { address: isHere(address) ? address : address.replace(/^http:/i, 'https:'), isHere: isHere(address) }
}
