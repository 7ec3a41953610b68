// Writes black and white pictures as files: PNGs for a printer's driver, and PDFs with one picture on each page.
import { crc32, deflateSync } from 'node:zlib'
import type { PackedBitmap } from '../../toolkit/rules/one-bit.ts'

function chunk(type: string, data: Buffer) {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}

/** Returns a black and white picture as the bytes of a PNG. */
export function oneBitPng({ width, height, rowBytes, packed }: PackedBitmap) {
  const rows = Buffer.alloc((rowBytes + 1) * height) // each begins with the number of its filter: none
  for (let y = 0; y < height; y++) rows.set(packed.subarray(y * rowBytes, (y + 1) * rowBytes), y * (rowBytes + 1) + 1)
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width)
  head.writeUInt32BE(height, 4)
  head[8] = 1 // bit for each pixel
  return Buffer.concat([Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]), chunk('IHDR', head), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))])
}

/** A page that its picture fills, with its size in millimetres. */
export interface ImagePage {
  picture: PackedBitmap
  width: number
  height: number
}

const points = (millimetres: number) => ((millimetres * 72) / 25.4).toFixed(2)

/** Returns the bytes of a PDF in which a black and white picture fills each page. */
export function imagePdf(pages: ImagePage[]) {
  const parts: Buffer[] = [Buffer.from('%PDF-1.4\n')]
  const offsets: number[] = []
  let end = parts[0]!.length
  function write(text: string | Buffer) {
    const bytes = Buffer.from(text as string, 'latin1')
    parts.push(bytes)
    end += bytes.length
  }
  function object(dictionary: string, stream?: Buffer) {
    write(`${offsets.push(end)} 0 obj\n${dictionary}\n`)
    if (stream) {
      write('stream\n')
      write(stream)
      write('\nendstream\n')
    }
    write('endobj\n')
  }

  object('<< /Type /Catalog /Pages 2 0 R >>')
  object(`<< /Type /Pages /Kids [${pages.map((_, index) => `${3 + 3 * index} 0 R`).join(' ')}] /Count ${pages.length} >>`)
  for (const { picture, width, height } of pages) {
    const own = offsets.length + 1
    const [w, h] = [points(width), points(height)]
    const [pixels, content] = [deflateSync(picture.packed), Buffer.from(`q ${w} 0 0 ${h} 0 0 cm /Im0 Do Q`)]
    object(`<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${w} ${h}] /Resources << /XObject << /Im0 ${own + 1} 0 R >> >> /Contents ${own + 2} 0 R >>`)
    object(
      `<< /Type /XObject /Subtype /Image /Width ${picture.width} /Height ${picture.height} /ColorSpace /DeviceGray /BitsPerComponent 1 /Filter /FlateDecode /Length ${pixels.length} >>`,
      pixels,
    )
    object(`<< /Length ${content.length} >>`, content)
  }
  const table = end
  const size = offsets.length + 1
  const entries = offsets.map(offset => `${String(offset).padStart(10, '0')} 00000 n \n`)
  write(`xref\n0 ${size}\n0000000000 65535 f \n${entries.join('')}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF`)
  return Buffer.concat(parts)
}
