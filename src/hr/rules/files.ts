// How HR names its files, and which of them it opens by itself.

/** Whatever a name holds that no file may be called. `ext` is added where it isn't there already. */
export function cleanName(name: string, ext = '') {
  const clean = (name || 'Harlo').replace(/[\\/:*?"<>|]+/g, '_').trim() || 'Harlo'
  return ext && !clean.toLowerCase().endsWith(`.${ext}`) ? `${clean}.${ext}` : clean
}

/** Kinds that can be uploaded. Whatever else a server sends is saved, and not opened: it could be a program. */
export const uploadKinds = ['pdf', 'jpg', 'jpeg', 'png', 'webp', 'doc', 'docx', 'xlsx']
export const extensionOf = (name: string) => name.split('.').at(-1)!.toLowerCase()
