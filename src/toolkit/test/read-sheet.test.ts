import { utils, write } from '@e965/xlsx'
import exceljs from 'exceljs'
import { strToU8, zipSync } from 'fflate'
import { expect, inject, test } from 'vitest'
import { pageFiles } from '../../frame/host/pages.ts'
import { openApart } from '../../shell/apart.ts'
import { expectSheet, readSheet } from '../host/workbooks.ts'
import { sheetCells, TooLarge } from '../rules/read-sheet.ts'

test('cells of every type are read as they are shown, and each row keeps its number', async () => {
  const workbook = new exceljs.Workbook()
  const sheet = workbook.addWorksheet('Goods')
  sheet.getRow(3).values = ['Soap & Co', 12.5, new Date('2026-05-01'), true]
  const day = sheet.getCell('C3')
  day.numFmt = 'dd-mmm-yyyy'
  sheet.getRow(4).values = [0.05, 0, 0.28, 0.125]
  for (const [place, format] of ['0%', '0%', '0.00%', '0.00'].entries()) sheet.getCell(4, place + 1).numFmt = format
  sheet.getRow(5).values = [
    { richText: [{ text: 'Ta' }, { font: { bold: true }, text: 'ta' }] },
    { formula: 'B3*2', result: 25 },
    { formula: 'A3', result: 'Soap' },
    { text: 'Nivra', hyperlink: 'https://nivra.example' },
    { error: '#N/A' },
    '₹ “नमक”',
  ]
  sheet.getCell('A6').value = 'Wide'
  sheet.mergeCells('A6:B6')
  workbook.addWorksheet('Notes').addRow(['not this one'])
  expect(sheetCells(new Uint8Array(await workbook.xlsx.writeBuffer()))).toEqual([
    [],
    [],
    ['Soap & Co', 12.5, '2026-05-01', 'true'],
    ['5%', '0%', '28%', 0.125],
    ['Tata', 25, 'Soap', 'Nivra', '', '₹ “नमक”'],
    ['Wide', 'Wide'],
  ])
})

/** A workbook as other programs than Excel write it. */
const workbook = (sheet: string) =>
  zipSync({
    'xl/workbook.xml': strToU8('<x:workbook xmlns:r="r"><x:sheets><x:sheet name="a" r:id="one"/></x:sheets></x:workbook>'),
    'xl/_rels/workbook.xml.rels': strToU8('<Relationships><Relationship Id="one" Type="…/worksheet" Target="/xl/worksheets/Goods.xml"/></Relationships>'),
    'xl/worksheets/Goods.xml': strToU8(`<x:worksheet>${sheet}</x:worksheet>`),
  })

test('cells without addresses are read one after the other', () => {
  const text = '<x:c t="inlineStr"><x:is><x:r><x:t>So</x:t></x:r><x:r><x:t>ap</x:t></x:r></x:is></x:c>'
  expect(sheetCells(workbook(`<x:sheetData><x:row>${text}<x:c/><x:c><x:v>7</x:v></x:c></x:row></x:sheetData>`))).toEqual([['Soap', '', 7]])
})

test('each row of a merged cell shows it, and is known as joined to the row above', () => {
  const joined = new Set<number>()
  expect(sheetCells(workbook('<row r="2"><c r="A2"><v>7</v></c></row><mergeCell ref="A2:A3"/>'), joined)).toEqual([[], [7], [7]])
  expect([...joined]).toEqual([2])
})

test.each([
  ['a million rows that reach to the last column', '<row><c r="XFD1"><v>1</v></c></row>'.repeat(1_000_000)],
  ['one cell merged over the whole sheet', '<row r="1"><c r="A1"><v>1</v></c></row><mergeCell ref="A1:XFD1048576"/>'],
  ['a row that no sheet has', '<row r="99999999999"><c><v>1</v></c></row>'],
])('a small file that holds %s is refused at once', (_, sheet) => {
  expect(() => sheetCells(workbook(sheet))).toThrow(TooLarge)
})

test('a workbook is read apart from the host, which gets its cells or the reason', async () => {
  const apart = openApart(pageFiles(inject('pages')))
  const read = (file: Uint8Array) => readSheet(apart, Buffer.from(file).toString('base64'))
  expectSheet(apart) // for the first of these
  expect(await read(workbook('<row><c><v>7</v></c></row>'))).toEqual([[7]])
  await expect(read(workbook('<row r="99999999999"><c><v>1</v></c></row>'))).rejects.toThrow('This workbook is too large')
  await expect(read(strToU8('a letter'))).rejects.toThrow('This is no workbook that Nivra can read.')
})

test('files of other programs have the same limits, and enough time to be read', async () => {
  const read = (file: string, longest?: number) => readSheet(openApart(pageFiles(inject('pages')), longest), Buffer.from(file).toString('base64'))
  const files = [
    `a${','.repeat(200_000)}b\n${'a\n'.repeat(100_000)}`,
    `a,b\n${'\n'.repeat(4_000_000)}`,
    '<table><tr><td colspan="900000000">a</td><td>b</td></tr></table>',
    `<table>${'<tr><td rowspan="9000">a</td><td>b</td></tr>'.repeat(9000)}</table>`, // each cell steps over those above it
  ]
  for (const file of files) await expect(read(file, 3000), file.slice(0, 40)).rejects.toThrow('This workbook is too large')
  const [title, ...rows] = await read(`${','.repeat(300)}Price list\n${'Soap,12\n'.repeat(90_000)}`)
  expect([title!.length, rows.length, rows[0]]).toEqual([301, 90_000, ['Soap', '12']]) // one long row makes the others no longer
})

test('texts in files of banks and other programs stay as they are', async () => {
  const apart = openApart(pageFiles(inject('pages')))
  const read = (file: Uint8Array) => readSheet(apart, Buffer.from(file).toString('base64'))
  const row = ['05/04/2026', '000123456789012345678', 'नमक', '₹1,000.00']
  expect(await read(strToU8(`\n,,\n${row.slice(0, 3)},"${row[3]}"\n`))).toEqual([[], [], row])
  expect(await read(strToU8(`${row.join('\t')}\r\n`))).toEqual([row])
  expect(await read(strToU8(`${row.slice(0, 3).map(cell => `="${cell}"`)},"=""${row[3]}"""\r\n`))).toEqual([row])
  expect(await read(strToU8(`<html><table><tr>${row.map(cell => `<td>${cell}</td>`).join('')}</tr></table></html>`))).toEqual([row])
  const sheet = utils.aoa_to_sheet([
    ['Date', 'Cheque', 'Tax'],
    [46_142.999999999, '0007', 0.05], // a midnight that isn’t kept exactly
  ])
  sheet.A2.z = 'dd/mm/yyyy'
  sheet.C2.z = '0%'
  const old = write({ SheetNames: ['A'], Sheets: { A: sheet } }, { bookType: 'biff8', type: 'buffer' })
  expect(await read(old)).toEqual([
    ['Date', 'Cheque', 'Tax'],
    ['2026-05-01', '0007', '5%'],
  ])
})
