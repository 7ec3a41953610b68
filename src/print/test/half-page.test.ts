/*
 * Checks how makeHalfPageJobs turns a PDF into prints of half a page each, and how a bill goes
 * through both halves. The PDFs come from aPdf, and read takes apart what was appended to them:
 * the last offset table and the commands put before each page. Figures are in points, with the
 * origin at the bottom left. The last test runs the whole exchange with a page, a recorded printer
 * and an answer to the dialog.
 */
import { rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { makeHalfPageJobs } from '../host/half-page.ts'
import type { PrintReply } from '../operations.ts'
import { aBill } from './a-bill.ts'
import { withPrinter } from './with-printer.ts'

interface Given {
  /** The pages, each with its drawing commands and its size. */
  pages?: [content: string, box: string][]
  extra?: string
  trailer?: string
}
const [upright, wide] = ['0 0 595.28 841.89', '0 0 841.89 595.28']

/** A PDF as a browser writes it. */
function aPdf({ pages = [['', upright]], extra = '', trailer = '' }: Given) {
  const objects = ['<</Type /Catalog /Pages 2 0 R>>', `<</Type /Pages /Count ${pages.length}>>`]
  for (const [content, box] of pages) {
    // Objects are numbered from 1 and the content follows its page, so the first page is 3 with
    // content 4, the second 5 with content 6.
    const own = objects.length + 1
    objects.push(
      `<</Type /Page\n/MediaBox [${box}]\n/Contents ${own + 1} 0 R\n/Annots [9 0 R]${extra}>>`,
      `<</Length ${content.length}>> stream\n${content}\nendstream`,
    )
  }
  let text = '%PDF-1.4\n'
  const entries = objects.map((body, index) => {
    // Taken before the object is added. The text is written as Latin-1, so its length is also the
    // offset in bytes.
    const offset = text.length
    text += `${index + 1} 0 obj\n${body}\nendobj\n`
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const size = objects.length + 1
  return Buffer.from(
    `${text}xref\n0 ${size}\n0000000000 65535 f \n${entries.join('')}trailer\n<</Size ${size}\n/Root 1 0 R${trailer}>>\nstartxref\n${text.length}\n%%EOF`,
    'latin1',
  )
}

/** What is drawn before each page's own content, and the objects that the update points to. */
function read(job: Buffer) {
  const text = job.toString('latin1')
  const table = Number(/startxref\n(\d+)\n%%EOF\n$/.exec(text)![1])
  const update = text.slice(table)
  // Every matched entry of the appended table must lead to the very start of the object it names.
  const found = [...update.matchAll(/^(\d+) 1\n(\d{10}) 00000 n $/gm)].map(([, number, offset]) => text.startsWith(`${number} 0 obj\n`, Number(offset)))
  expect(found).toEqual(found.map(() => true))
  return { update, begins: [...text.matchAll(/stream\nq\n(.*?)\nendstream/gs)].map(([, begin]) => begin!.trim()), text }
}
const row = (y: number, size = 20) => `BT /F1 ${size} Tf 1 0 0 1 50 ${y} Tm <01> Tj ET\n`
/** Returns the height at which the first page was cut. */
const cutOf = (content: string) =>
  Number(
    /re W/.test(content)
      ? 0
      : read(makeHalfPageJobs(aPdf({ pages: [[content, upright]] }))![0]!)
          .begins[0]!.split('\n')[1]!
          .split(' ')[1],
  )

test('an upright page is cut into two halves of the same scale, each on the upper half of a sheet; a landscape page stays whole', () => {
  const jobs = makeHalfPageJobs(
    aPdf({
      pages: [
        ['', upright],
        ['', wide],
      ],
      trailer: '/Info 7 0 R',
    }),
  )!
  const [first, second] = jobs.map(read) as [ReturnType<typeof read>, ReturnType<typeof read>]
  // A height y becomes 0.9382 y + 38 here: the cut at 420.945 lands at about 433 and the top at
  // about 828, both in the upper half of the sheet. The second job moves the lower half to the
  // same place. The landscape page is already whole in the first job, so in the second its clip is
  // empty.
  expect(first.begins).toEqual([
    '0.9382 0 0 0.9382 18.384 38 cm\n0 420.945 595.28 420.945 re W n',
    '0.6635 0 0 0.6635 18.3595 432.945 cm\n0 0 841.89 595.28 re W n',
  ])
  expect(second.begins).toEqual(['0.9382 0 0 0.9382 18.384 432.945 cm\n0 0 595.28 420.945 re W n', '0 0 0 0 re W n'])
  expect(first.update).toMatch(/trailer\n<<\/Size 11\n\/Root 1 0 R\n\/Info 7 0 R\n\/Prev \d+>>/)
  expect(first.text.match(/\/MediaBox \[0 0 595.28 841.89\]\n\/Contents \[7 0 R 4 0 R 8 0 R\]\n>>/)).toBeTruthy()
  expect(makeHalfPageJobs(aPdf({ pages: [['', wide]] }))).toHaveLength(1)
})

const middle = 841.89 / 2
// The third row leaves a gap from 3 below to 10 above the middle, and the cut goes to its centre,
// 3.5 above. In the last, rows 14 points apart overlap at size 20, so there is no gap and the
// middle is kept.
test.each([
  ['an empty page', '', middle],
  ['a row across the middle', row(middle - 2 + 10 / 12, 10 / 3), middle - 85.75],
  ['a gap from 3 points below the middle to 10 above it', row(middle - 23.5) + row(middle + 16.5), middle + 3.5],
  ['a background', 'q 595 0 0 842 0 0 cm /Im0 Do Q', middle],
  ['rows all over', Array.from({ length: 60 }, (_, at) => row(at * 14)).join(''), middle],
])('%s is cut where there is no row', (_name, content, cut) => {
  expect(cutOf(content)).toBeCloseTo(cut)
})

test.each([
  ['that ends in the upper half', row(600), 1],
  ['that goes on below', row(600) + row(50), 2],
  ['with a large picture', `${row(600)}q 595 0 0 842 0 0 cm /Im0 Do Q`, 2],
  ['that is empty', '', 2],
])('a page %s needs as many prints as it has filled halves', (_name, content, jobs) => {
  expect(makeHalfPageJobs(aPdf({ pages: [[content, upright]] }))).toHaveLength(jobs)
})

test.each([
  ['turned', { extra: '/Rotate 90' }],
  ['locked', { trailer: '/Encrypt 5 0 R' }],
  ['updated before', { trailer: '/Prev 9' }],
])('a PDF that is %s stays whole', (_name, given) => {
  expect(makeHalfPageJobs(aPdf(given))).toBeUndefined()
})

test('a bill is printed on half a sheet, and its lower half after the sheet was turned over, also when the user is on another page by then; when the printer does not take that half, the whole bill opens as a PDF', async () => {
  const { ask, page, cloud, printers, desktop, origin } = await withPrinter()
  await cloud.books().insert('app_settings', { name: 'half_page_print_enabled', value: '1' })
  cloud.misbehave('getSettings', 'drop', 1)
  const print = async (answer: string) => {
    // Just the list of prints starts afresh; the desktop's requests add up over the calls, so the
    // last figure in each result is a running total.
    printers.printed.length = 0
    const reply = ask<PrintReply>('print-invoice-template5', aBill({ directPrint: true }))
    await page.waitForSelector('.flip-sheet')
    // Set once the dialog is there, when the first half has been printed, so that just the second
    // is refused.
    if (answer === 'refused') printers.refuses.add('Counter')
    if (answer === 'left') await page.goto(`${origin}/home`)
    if (answer === 'closed') await page.close()
    else await page.locator(answer === 'stopped' ? '.swal2-cancel' : '.swal2-confirm').click()
    return [await reply, printers.printed.map(({ paper }) => paper), desktop.asked.length]
  }
  expect(await print('stopped')).toEqual([{ success: true, direct: true }, ['its own'], 0])
  expect(await print('turned')).toEqual([{ success: true, direct: true }, ['its own', 'its own'], 0])
  expect(await print('refused')).toEqual([{ success: true }, ['its own'], 1])
  await page.waitForSelector('::-p-text(has not taken the other half)')
  await page.locator('.swal2-confirm').click()
  printers.refuses.clear()
  expect(await print('left')).toEqual([{ success: true, direct: true }, ['its own', 'its own'], 1])
  // Comes last, since the page is closed after it.
  expect(await print('closed')).toEqual([{ success: true, direct: true }, ['its own'], 1])
  for (const [, file] of desktop.asked) rmSync(file as string)
})
