// The names of HR's files, and the kinds that can be uploaded.

/**
 * Returns a valid file name: characters that Windows forbids become "_". Adds `ext`, such as "pdf", if the name doesn't end in it. An empty name becomes
 * "Harlo".
 */
export function cleanName(name: string, ext = '') {
  const clean = (name || 'Harlo').replace(/[\\/:*?"<>|]+/g, '_').trim() || 'Harlo'
  return ext && !clean.toLowerCase().endsWith(`.${ext}`) ? `${clean}.${ext}` : clean
}

/** The kinds that can be uploaded. Files of other kinds are saved but not opened: they could be programs. */
export const uploadKinds = ['pdf', 'jpg', 'jpeg', 'png', 'webp', 'doc', 'docx', 'xlsx']
/** The kinds for a claim's bill. Those for a resume follow. */
export const billKinds = ['pdf', 'jpg', 'jpeg', 'png', 'webp']
export const resumeKinds = ['pdf', 'doc', 'docx', 'jpg', 'png']
export const extensionOf = (name: string) => name.split('.').at(-1)!.toLowerCase()

const LARGEST = 10 * 1024 * 1024
/** Returns why a file can't be uploaded: it is empty, larger than 10 MB, or of none of the `kinds`, such as "pdf". Undefined when it can. */
export function whyNotUploaded({ size, ext }: { size: number; ext: string }, kinds: readonly string[] = uploadKinds) {
  if (size > LARGEST) return 'File must be 10 MB or smaller'
  if (!kinds.includes(ext)) return `Only these kinds of files can be uploaded: ${kinds.join(', ').toUpperCase()}`
  if (size === 0) return 'This file is empty'
}
