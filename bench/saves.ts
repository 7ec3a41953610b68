// What it costs that a save is kept on the disk as it goes.
import { renameSync } from 'node:fs'
import { join } from 'node:path'
import { aPayment, aSale } from '../src/billing/test/a-sale.ts'
import { unpacked } from '../src/toolkit/rules/travel.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

export function savedBill({ host, cloud, folder, windows }: Trial): Row {
  const ask = async (name: string, args: object) => unpacked(String(await host.ask(name, args, windows.main))).answer as { success: boolean; invoiceId: number }
  async function save() {
    const sale = aSale(
      1001,
      Array.from({ length: 20 }, (_, at) => [at + 1, 1, 100]),
    )
    cloud.misbehave('*', 'far')
    const from = performance.now()
    const { success, invoiceId } = await ask('saveSale', sale)
    const paid = await ask('saveSalePayment', { ...aPayment(sale.bill, {}), invoiceId, number: '' })
    const time = performance.now() - from
    cloud.behave()
    if (!success || !paid.success) throw new Error('The bill was not saved')
    return time
  }
  /** A disk that takes nothing doesn't stop the sale. */
  async function saveWithout() {
    const records = join(folder, 'unfinished')
    const { error } = console
    renameSync(records, `${records}-away`)
    console.error = () => {}
    return save().finally(() => {
      console.error = error
      renameSync(`${records}-away`, records)
    })
  }
  return {
    what: 'Saving and paying a bill of 20 lines, each answer taking 50 ms',
    go: save,
    against: { what: 'the same without its record', go: saveWithout },
    limit: 1.1,
  }
}
