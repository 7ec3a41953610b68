// Pictures for printers, which either burn a dot or leave it white: one bit for each pixel.

/** Rows from top to bottom, each a whole number of bytes. The highest bit is the leftmost pixel, and 1 is white. */
export interface PackedBitmap {
  width: number
  height: number
  rowBytes: number
  packed: Uint8Array
}

export interface Ink {
  /** Pixels darker than this, from 0 to 255, become black. */
  threshold?: number
  /** How many columns at each side stay white: a seam at the edge of the paper would show as a line. */
  edge?: number
}

/**
 * Turns the pixels of a canvas into a picture of black and white dots. `data`: red, green, blue and alpha of each pixel. `threshold`: darker pixels become
 * black. `edge`: how many columns at each side stay white.
 */
export function to1BitPacked({ data, width, height }: { data: ArrayLike<number>; width: number; height: number }, { threshold = 145, edge = 6 }: Ink = {}) {
  const rowBytes = Math.ceil(width / 8)
  const packed = new Uint8Array(rowBytes * height).fill(0xff)
  const rows = Math.min(height, Math.floor(data.length / 4 / width))
  for (let y = 0; y < rows; y++)
    for (let x = edge; x < width - edge; x++) {
      const at = (y * width + x) * 4
      const luma = 0.299 * data[at]! + 0.587 * data[at + 1]! + 0.114 * data[at + 2]!
      const alpha = data[at + 3]! / 255
      if (luma * alpha + 255 * (1 - alpha) < threshold) packed[y * rowBytes + (x >> 3)]! &= ~(0x80 >> (x & 7))
    }
  return { width, height, rowBytes, packed }
}

/** Returns the bytes of a picture with 1 for each black dot, as thermal printers need them. */
export const dotsOf = ({ packed }: PackedBitmap) => packed.map(byte => ~byte)

/** Returns a part of a picture: `height` rows from the row `from` on, or fewer where the picture ends. */
export const rowsOf = ({ width, rowBytes, packed }: PackedBitmap, from: number, height: number): PackedBitmap => {
  const rows = packed.subarray(from * rowBytes, (from + height) * rowBytes)
  return { width, height: rows.length / rowBytes, rowBytes, packed: rows }
}
