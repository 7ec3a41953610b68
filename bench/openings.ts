// Measures the entry of opening balances for 10,000 parties, typed or from a workbook.
import { join } from 'node:path'
import { writeWorkbook } from '../src/toolkit/host/workbooks.ts'
import type { Row } from './bench.ts'
import { atCloud, plainServer } from './road.ts'
import type { Trial } from './trial.ts'
import { untilPreview } from './workbook.ts'

/**
 * Measures one page with 10,000 parties in three ways: opening it, typing in it, and reading a
 * workbook into it. The server's list of parties serves twice, as the answer of a plain server to
 * compare with and as the source of the names in the workbook.
 */
const endpoint = 'get_import_simple_desk'
const asked = { type: 'debtors' }

export async function openingParties(large: Trial): Promise<Row[]> {
  const { page, folder, opens } = large
  const box = '#tableBody input:focus'
  const file = join(folder, 'openings.xlsx')
  const open = async () => void (page.url().endsWith('/opening_import') || (await opens('opening_import', box)))
  async function write() {
    const names = JSON.parse((await atCloud(large, endpoint, asked)).text).data as { cus_name: string }[]
    // The amounts count up from 1, so the first party gets 1, the 10,000th gets 10000, and none is
    // zero.
    const rows = [['Name', 'Debit'], ...names.map(({ cus_name }, place) => [cus_name, place + 1])].map(row => ({ cells: row.map(value => ({ value })) }))
    await writeWorkbook(file, { name: 'Debtors', widths: [40, 14], frozen: 1, rows })
  }
  let turn = 0
  const plain = await plainServer(large.browser, (await atCloud(large, endpoint, asked)).text)
  return [
    {
      what: 'Opening opening_import, 10,000 parties, until its first box takes a key',
      // The reference is the sum of both times: 40 ms and 60 ms would allow 300 ms.
      go: () => opens('opening_import', box),
      against: { what: 'a blank page, and the same answer from a plain server', go: async () => (await opens('blank', 'input:focus')) + (await plain()) },
      limit: 3,
      goes: 8,
    },
    {
      what: 'A key in a box of opening_import, 10,000 parties',
      // With the uncounted first go, nine goes make ten presses, and the tenth is Backspace. An
      // even number of goes would leave a 1 in the box.
      async go() {
        await open()
        return large.presses(turn++ % 2 === 0 ? '1' : 'Backspace') // so that the box is empty at the end
      },
      limit: 16,
      goes: 9,
    },
    untilPreview(large, file, { what: 'A workbook of 10,000 opening balances until its preview', button: '#btnUpload', write, open }),
  ]
}
