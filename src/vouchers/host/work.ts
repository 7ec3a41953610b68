import type { UserCloud } from '../../core/host/cloud.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'
import { type Advance, type VoucherKind, type Vouchers, vouchers } from '../operations.ts'
import { advanceHeads } from '../rules/voucher-heads.ts'
import { type SavedKind, savedVoucher, type VoucherKept } from './save-voucher.ts'

const kinds: { [Kind in VoucherKind]: SavedKind<Vouchers[Kind]> } = {
  advance: {
    word: 'advance',
    screen: 'advance',
    day: ({ adv_date }) => adv_date,
    amount: ({ adv_amt }) => adv_amt,
    read: vouchers.getAdvanceById,
    add: vouchers.addAdvanceFull,
    update: vouchers.updateAdvanceFull,
    idIn: 'insertId',
    heads: advanceHeads,
    content: ({ per_sub_id, adv_stat, cus_id, in_cash, in_bank, description }) => [per_sub_id, adv_stat, cus_id, in_cash, in_bank, description],
    like: async (cloud: UserCloud, { per_sub_id, adv_amt }: Advance) =>
      (await cloud.must(vouchers.getAdvances, per_sub_id)).filter(row => compareMoney(row.adv_amt, adv_amt) === 0).map(({ id }) => id),
  },
}

export function vouchersWork(unfinished: Unfinished): WorkOf<typeof vouchers> {
  function saving<Kind extends VoucherKind>(name: Kind) {
    const { own, save } = savedVoucher<Vouchers[Kind]>(kinds[name])
    const inRecord = unfinished.kind<VoucherKept<Vouchers[Kind]>>(name, own)
    return (voucher: Vouchers[Kind], party: string, draft: string, from: Parameters<typeof inRecord>[1]) =>
      inRecord({ id: voucher.id, draft }, from, (cloud, record) => save(cloud, record, voucher, party))
  }
  const savers = { advance: saving('advance') }
  return { saveVoucher: ({ kind, voucher, party, draft }, from) => savers[kind](voucher, party, draft, from) }
}
