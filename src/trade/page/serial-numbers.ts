// Serial numbers and other details of a line. They are printed with it.
import { ui } from '../../toolkit/page/ui.ts'
import type { Bill } from './bill.ts'

export async function editSerial(bill: Bill, index: number) {
  const line = bill.now.lines[index]
  if (!line) return
  const serial_num = await ui.write({
    title: 'Serial No. / Additional Details',
    holds: line.serial_num,
    hint: 'Type or paste serial number(s) — one per line if more than one',
    yes: 'Save',
  })
  const place = bill.now.lines.indexOf(line)
  if (serial_num !== undefined && place >= 0) bill.putLine(place, { ...line, serial_num: serial_num.trim() })
}
