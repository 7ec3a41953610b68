// Papers that the server keeps for download, each at an address of its own.
import type { Database } from '../src/books/database.ts'

/** A page of text as a PDF. */
export function textPdf(lines: string[]) {
  const text = lines
    .map((line, place) => `BT /F1 12 Tf 56 ${780 - 20 * place} Td (${line.replace(/[\\()]/g, '\\$&').replace(/[^ -~]/g, '?')}) Tj ET`)
    .join('\n')
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F1 4 0 R >> >> /Contents 5 0 R >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
  ]
  let file = '%PDF-1.4\n'
  const offsets = objects.map((object, place) => {
    const offset = file.length
    file += `${place + 1} 0 obj\n${object}\nendobj\n`
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const table = file.length
  return `${file}xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join('')}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF`
}

const base64 = (text: string) => Buffer.from(text, 'latin1').toString('base64')

/** Keeps a paper and returns its address. `content` is its lines of text, or a data URL. */
export async function keepPaper(db: Database, { base, code }: { base: string; code: string }, content: string[] | string) {
  const id = await db.insert('portal_paper', { content: typeof content === 'string' ? content.replace(/^data:[^,]*,/, '') : base64(textPdf(content)) })
  return `${base}papers/${code}/${id}.pdf`
}

export const paperAt = (path: string) => /^papers\/(\w+)\/(\d+)\.pdf$/.exec(path)?.slice(1) as [code: string, id: string] | undefined

export async function readPaper(db: Database, id: string): Promise<Buffer | undefined> {
  const [paper] = await db.query<{ content: string }>('SELECT content FROM portal_paper WHERE id = ?', Number(id))
  return paper && Buffer.from(paper.content, 'base64')
}
