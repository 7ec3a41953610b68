/*
 * Draws pictures, pages and texts in the hidden page of an open screen and checks the packed dots
 * that come back. A row takes whole bytes, in which a 0 bit is black and a 1 bit is white, and
 * rowsOf picks out rows so that ink can be looked for at a given height. The last test needs no
 * screen and follows the offsets within a PDF.
 */
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { rowsOf } from '../../toolkit/rules/one-bit.ts'
import { imagePdf, oneBitPng } from '../host/one-bit-files.ts'
import { openSlipStreams, type Slip } from '../host/slip-streams.ts'
import { drawingOf } from '../rules/esc-pos.ts'
import { receiptSheet, rollOf } from '../rules/roll.ts'
import { drawingOfPage } from '../rules/tspl.ts'

const square = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="300" height="100"><path d="M0 0h150v100H0z"/></svg>'

test('a page, a logo and texts become dots, and the PNG has the same dots', async () => {
  const { hidden } = await openScreen('login')
  const logo = await hidden.dots.picture(square, { height: 80, edge: 0 })
  expect([logo.width, logo.height, logo.rowBytes]).toEqual([240, 80, 30])
  // Scaled to a height of 80, the 300 by 100 picture becomes 240 dots wide, which is 30 bytes; the
  // path fills the left half, so 15 bytes are black.
  expect([...logo.packed.subarray(0, 30)]).toEqual([...Array(15).fill(0), ...Array(15).fill(0xff)])
  const png = `data:image/png;base64,${oneBitPng(logo).toString('base64')}`
  expect(await hidden.dots.picture(png, { height: 80, edge: 0 })).toEqual(logo)
  // The first replace changes just the width, so the picture is now 100 by 300. At a height of 80
  // it would be 26.67 wide, and the step of 8 brings that to 24.
  expect(await hidden.dots.picture(square.replace('300', '100').replace('height="100"', 'height="300"'), { height: 80, step: 8 })).toMatchObject({ width: 24 })
  await expect(hidden.dots.picture('data:image/png;base64,AAAA', { height: 80 })).rejects.toThrow()

  const slip: Slip = { rows: [{ picture: 'logo' }], sheet: receiptSheet(rollOf('80')), styling: 'each', pictures: { logo: square } }
  const receipt = await openSlipStreams(hidden)(slip, 'escpos', 'classic')
  expect([...receipt.subarray(13, 28)]).toEqual(Array(15).fill(0xff)) // the logo is black from its very edge

  const wide = square.replace('width="300"', 'width="800"')
  const narrow = await openSlipStreams(hidden)({ ...slip, sheet: receiptSheet(rollOf('58')), pictures: { logo: wide } }, 'escpos', 'classic')
  // Width in bytes and height in dots, low byte first: 360 by 45 dots keeps the 8 to 1 shape of
  // the 800 by 100 picture.
  expect([...narrow.subarray(9, 13)]).toEqual([45, 0, 45, 0]) // the paper has 48 bytes in a row

  // longer than one picture of the browser
  const page = await hidden.dots.page('<body style="margin:0"><div style="height:2500px"></div><div style="height:10px;background:#000">', 50)
  expect([page.width, page.height]).toEqual([756, 10_040])
  const isBlack = (row: number) => rowsOf(page, row, 1).packed[10] === 0
  // The page comes out at 4 dots a pixel, so the bar below 2,500 pixels begins at row 10,000.
  expect([9_998, 10_002, 10_038].map(isBlack)).toEqual([false, true, true])

  const line = { x: 0, y: 0, cellW: 12, cellH: 26, weight: 400 }
  const drawing = {
    width: 120,
    height: 30,
    left: 0,
    usable: 120,
    items: [
      { ...line, text: 'Tot      1' },
      { x: 0, y: 28, w: 120, h: 2 },
    ],
  }
  const [text] = await hidden.dots.texts([drawing])
  // A row has 15 bytes. The three letters end at dot 36 and the 1 begins at dot 108, so bytes 7 to
  // 12 must stay white if each character keeps to its cell.
  const columns = (from: number, to: number) => rowsOf(text!, 0, 28).packed.some((byte, at) => byte !== 0xff && at % 15 >= from && at % 15 < to)
  expect([columns(0, 6), columns(7, 13)]).toEqual([true, false])
  expect([...rowsOf(text!, 28, 2).packed]).toEqual(Array(30).fill(0))
})

test('letters that reach above or below their line do not touch the lines beside it', async () => {
  const { hidden } = await openScreen('login')
  const rows = ['Gravy', 'टिक्का', 'ಕೃಷ್ಣ ಬ್ರ್ಯಾಂಡ್ ತುಪ್ಪ', '1 x 12650.00'].map(line => ({ line }))
  const { escPos, tspl } = receiptSheet(rollOf('58'))
  for (const drawn of await hidden.dots.texts([drawingOf(rows, escPos), drawingOfPage(rows, tspl)])) {
    const isInked = Array.from({ length: drawn.height }, (_, y) => rowsOf(drawn, y, 1).packed.some(byte => byte !== 0xff))
    // Counts the rows where ink begins after a white row. Two lines that touch would make one run
    // and bring the count below four.
    expect(isInked.filter((inked, y) => inked && !isInked[y - 1])).toHaveLength(4)
  }
})

test('each picture has a page of its own size', () => {
  const picture = { width: 8, height: 1, rowBytes: 1, packed: new Uint8Array([0x0f]) }
  const pdf = imagePdf([50, 100].map(width => ({ picture, width, height: 25 }))).toString('latin1')
  const table = Number(/startxref\n(\d+)\n%%EOF$/.exec(pdf)![1])
  const entries = [...pdf.slice(table).matchAll(/^(\d{10}) 00000 n $/gm)].map(([, offset]) => Number(offset))
  expect(pdf.slice(table, table + 9)).toBe('xref\n0 9\n')
  expect(entries.map((offset, index) => pdf.slice(offset).startsWith(`${index + 1} 0 obj\n<< `))).toEqual(Array(8).fill(true))
  expect(pdf.match(/MediaBox [^/]*/g)).toEqual(['MediaBox [0 0 141.73 70.87] ', 'MediaBox [0 0 283.46 70.87] '])
})
