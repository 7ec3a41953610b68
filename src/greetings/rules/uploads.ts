// What the team may upload for a greeting.
const types: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  m4v: 'video/x-m4v',
}
export const uploadable = Object.keys(types)
/** So many files can be uploaded at once. */
export const MOST = 20

/** The type of a photo or video, by its name; nothing when it is neither. */
export const mediaType = (name: unknown) => (typeof name === 'string' ? types[/\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? ''] : undefined)

/** The chosen files that can be uploaded, in their order, at most 20. */
export const toUpload = (paths: unknown) => (Array.isArray(paths) ? paths.filter((path): path is string => mediaType(path) !== undefined).slice(0, MOST) : [])
