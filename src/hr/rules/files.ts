// How HR names its files, and which of them it opens by itself.

/** Whatever a name holds that no file may be called. `ext` is added where it isn't there already. */
export function cleanName(name: string, ext = '') {
  const clean = (name || 'Harlo').replace(/[\\/:*?"<>|]+/g, '_').trim() || 'Harlo'
  return ext && !clean.toLowerCase().endsWith(`.${ext}`) ? `${clean}.${ext}` : clean
}

/** Kinds that can be uploaded. Whatever else a server sends is saved, and not opened: it could be a program. */
export const uploadKinds = ['pdf', 'jpg', 'jpeg', 'png', 'webp', 'doc', 'docx', 'xlsx']
/** Those of a claim's bill, and of a resume. */
export const billKinds = ['pdf', 'jpg', 'jpeg', 'png', 'webp']
export const resumeKinds = ['pdf', 'doc', 'docx', 'jpg', 'png']
export const extensionOf = (name: string) => name.split('.').at(-1)!.toLowerCase()

const LARGEST = 10 * 1024 * 1024
/** Choosers offer all files, too. */
export function whyNotUploaded({ size, ext }: { size: number; ext: string }, kinds: readonly string[] = uploadKinds) {
  if (size > LARGEST) return 'File must be 10 MB or smaller'
  if (!kinds.includes(ext)) return `Only these kinds of files can be uploaded: ${kinds.join(', ').toUpperCase()}`
  if (size === 0) return 'This file is empty'
}
