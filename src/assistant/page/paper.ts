// Photographs of papers, made no larger than they are read.
import { drawn, readPicture } from '../../toolkit/page/picture-box.ts'
import { fitted } from '../../toolkit/rules/pictures.ts'
import type { Paper } from '../operations.ts'

const QUALITY = 0.88

export const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer())

/** `keepsSmall`: one that is small enough goes as it is. */
export async function photographOf(file: Blob, longest: number, keepsSmall = false): Promise<Paper> {
  const picture = await readPicture(file).catch(() => undefined)
  const isSmall = picture && Math.max(picture.width, picture.height) <= longest
  if (!picture || (keepsSmall && isSmall && /^image\/(jpe?g|png|webp)$/.test(file.type))) return { bytes: await bytesOf(file), type: file.type } // the service may know what the page doesn't
  const small = drawn(picture, fitted(picture.width, picture.height, longest), '#fff')
  picture.close() // four bytes for each of its dots
  const type = 'image/jpeg'
  return { bytes: await bytesOf(await new Promise<Blob>(done => small.toBlob(blob => done(blob!), type, QUALITY))), type }
}
