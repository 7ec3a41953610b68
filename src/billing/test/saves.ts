/*
 * Runs the billing and voucher saves against whichever cloud a test passes in, without a real
 * host. The saves share one store of unfinished work, kept in a folder on disk, and each runs
 * under `answering`, which gets the user's replies from `says`.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
import { answering, choosing } from '../../test/answering.ts'
import { atOneServer } from '../../test/at-one-server.ts'
import { openUnfinished } from '../../toolkit/host/unfinished.ts'
import type { SalePayment } from '../../trade/operations.ts'
import { vouchersWork } from '../../vouchers/host/work.ts'
import type { VoucherToSave } from '../../vouchers/operations.ts'
import { billingWork } from '../host/work.ts'
import type { SaleToSave } from '../operations.ts'

/** Saves bills as a host without windows does. Another one on the same folder is the same PC after a restart. `says`: the user's answer to all questions. */
export function openSaves(folder = mkdtempSync(join(tmpdir(), 'nivra-')), says = choosing('here', 'same')) {
  // Vitest accepts this hook only while a test runs, so call `openSaves` inside one. `force` lets
  // two of them share a folder: the second removal finds nothing and still passes.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const page = { tell: () => {} }
  // The cloud of the latest call. The store reads it only when it needs it, so calls that overlap
  // on one `openSaves` must pass the same cloud.
  let cloud: UserCloud
  const unfinished = openUnfinished({
    folder,
    session: { getSecureCode: () => 'NIVRA1', onChange: () => {} },
    cloud: { asNow: () => atOneServer(cloud), login: () => cloud.login() },
    tell: () => {},
  } as unknown as Host)
  const work = billingWork(unfinished)
  const vouchers = vouchersWork(unfinished)
  const by =
    <Args, Answer>(save: (args: Args, from: typeof page) => Answer) =>
    (through: UserCloud, args: Args) => {
      cloud = through
      return answering(unfinished, says, () => save(args, page))
    }
  return {
    folder,
    saveSale: by<SaleToSave, ReturnType<typeof work.saveSale>>(work.saveSale),
    savePayment: by<SalePayment, ReturnType<typeof work.saveSalePayment>>(work.saveSalePayment),
    saveVoucher: by<VoucherToSave, ReturnType<typeof vouchers.saveVoucher>>(vouchers.saveVoucher),
    // Leaves from the same `page` that the saves were made from, then lists what is still
    // unfinished.
    left(through: UserCloud) {
      cloud = through
      unfinished.leave(page)
      return unfinished.list()
    },
    complete: by(unfinished.complete),
    settle: by(({ name, place, isMissing }: { name: string; place: number; isMissing: boolean }) => unfinished.settle(name, place, isMissing)),
  }
}
