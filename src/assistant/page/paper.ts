// Makes photographs of papers ready to be sent, no larger than needed to read them.
import { drawnAt, readPicture } from '../../toolkit/page/picture-box.ts'
import { fitted } from '../../toolkit/rules/pictures.ts'
import type { Paper } from '../operations.ts'

const QUALITY = 0.88

export const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer())

/**
 * Returns a photograph as a JPEG whose longer side has at most `longest` pixels. A file that the page can't read is returned unchanged. `keepsSmall`: true to
 * return small photographs unchanged, too.
 */
export async function photographOf(file: Blob, longest: number, keepsSmall = false): Promise<Paper> {
  const picture = await readPicture(file).catch(() => undefined)
  const isSmall = picture && Math.max(picture.width, picture.height) <= longest
  if (!picture || (keepsSmall && isSmall && /^image\/(jpe?g|png|webp)$/.test(file.type))) return { bytes: await bytesOf(file), type: file.type } // the page can't read it, the service may
  const small = drawnAt(picture, fitted(picture.width, picture.height, longest), '#fff')
  picture.close() // frees its memory, four bytes for each dot
  const type = 'image/jpeg'
  return { bytes: await bytesOf(await new Promise<Blob>(done => small.toBlob(blob => done(blob!), type, QUALITY))), type }
}
