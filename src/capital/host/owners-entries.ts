// Saves money that comes from owners, lenders and deposits, or goes to them. The server books all of it but withdrawals: the sums that these move are sent from
// here.
import type { Page } from '../../shell/windows.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import type { Write } from '../../toolkit/host/write-steps.ts'
import { compareMoney, money } from '../../toolkit/rules/inr.ts'
import { ifThere, moveHead, type SavedKind, type SumMove, type Sums, type VoucherKept, voucherSaver } from '../../vouchers/host/save-voucher.ts'
import { capital, type OwnersEntries, type OwnersKind, type SentWithdrawal, type Withdrawal } from '../operations.ts'
import { broughtIn } from '../rules/investment.ts'
import { emptied, IN_HAND, isBank, sumsMovedBy, withdrawalMoves } from '../rules/withdrawal.ts'

const nothing: Sums<never> = { held: () => ({}), moves: () => [], nameOf: () => undefined, send: async () => {} }

const withdrawalSums: Sums<Withdrawal> = {
  held: sumsMovedBy,
  moves: withdrawalMoves,
  nameOf: (mark, withdrawal) => withdrawalMoves(withdrawal).find(move => move.mark === mark)?.name,
  send(write: Write, move: SumMove, { withdraw_date }) {
    const { mark, by, name } = move
    const [sort, ...of] = mark.split(' ')
    if (sort === 'head') return moveHead(write, move, withdraw_date)
    const what = `${name} (₹ ${money(by)})`
    if (sort === 'investment') return write(what, capital.updateInvestorAmount, { owner: Number(of[0]), amount: by }, { mark, by })
    return write(what, capital.reduceBlockAmount, { block_name: of.join(' '), amount: 0 - by }, { mark, by })
  },
}

/** Returns a withdrawal with the names that its fields are sent by, and without those that only replies have. */
const asSent = ({ id, invest_withdrawal_id, in_cash, in_bank, interest, org_bank_id, bank_ref_no, ...entry }: Withdrawal): SentWithdrawal => ({
  id,
  withdrawDate: entry.withdraw_date,
  invest_withdrawal_id,
  owner: entry.invest_own_id,
  owner_name_text: entry.owner_name,
  asset: entry.asset_type,
  amount: entry.amt,
  in_cash,
  in_bank,
  interest,
  org_bank_id,
  bank_ref_no,
})

/** Returns the operation `row`, but it takes a withdrawal with the names that pages use. */
const renaming = ({ isNeeded: _always, ...row }: typeof capital.addWithdrawal) => ({ ...row, send: (entry: Withdrawal) => row.send(asSent(entry)) })

const kinds: { [Kind in OwnersKind]: SavedKind<OwnersEntries[Kind]> } = {
  investment: {
    word: 'investment',
    screen: 'investment',
    idIn: 'data',
    mayLackId: true,
    sums: nothing,
    day: ({ invest_date }) => invest_date,
    amount: broughtIn,
    async read(cloud, id) {
      return (await cloud.must(capital.getInvestments, undefined)).find(row => row.id === id) ?? null
    },
    add: capital.addInvestment,
    update: capital.updateInvestment,
    content: ({ invest_type, investor_id, investor_name, in_cash, in_bank }) => [Number(invest_type), Number(investor_id), investor_name, in_cash, in_bank],
    like: async (cloud, asked) =>
      (await cloud.must(capital.getInvestments, undefined)).filter(row => compareMoney(broughtIn(row), broughtIn(asked)) === 0).map(({ id }) => id),
  },
  withdrawal: {
    word: 'withdrawal',
    screen: 'withdrawal',
    idIn: 'data',
    mayLackId: true,
    sums: withdrawalSums,
    day: ({ withdraw_date }) => withdraw_date,
    amount: ({ amt }) => amt,
    async read(cloud, id) {
      const saved = await ifThere(cloud.must(capital.getWithdrawalById, id))
      return saved && { ...saved, in_cash: saved.asset_type === IN_HAND ? saved.amt : 0 }
    },
    add: renaming(capital.addWithdrawal),
    update: renaming(capital.updateWithdrawal),
    content: ({ invest_withdrawal_id, invest_own_id, owner_name, asset_type, amt, interest }) => [
      Number(invest_withdrawal_id),
      Number(invest_own_id),
      owner_name,
      asset_type,
      amt,
      interest,
    ],
    like: async (cloud, { amt }) => (await cloud.must(capital.getWithdrawals, undefined)).filter(row => compareMoney(row.amt, amt) === 0).map(({ id }) => id),
    removal: { row: capital.deleteWithdrawal, emptied, party: ({ owner_name }) => owner_name },
  },
  deposit: {
    word: 'deposit',
    screen: 'deposit',
    idIn: 'data',
    mayLackId: true,
    sums: nothing,
    day: ({ deposit_date }) => deposit_date,
    amount: ({ in_cash, in_bank }) => in_cash + in_bank,
    async read(cloud, id) {
      return (await cloud.must(capital.getDeposits, undefined)).find(row => row.id === id) ?? null
    },
    add: capital.addDeposit,
    update: capital.updateDeposit,
    content: ({ deposit_type, depositor_name, in_cash, in_bank }) => [Number(deposit_type), depositor_name, in_cash, in_bank],
    like: async (cloud, { in_cash, in_bank }) =>
      (await cloud.must(capital.getDeposits, undefined)).filter(row => compareMoney(row.in_cash + row.in_bank, in_cash + in_bank) === 0).map(({ id }) => id),
  },
  depositWithdrawal: {
    word: 'deposit withdrawal',
    screen: 'deposit_withdrawal',
    idIn: 'data',
    mayLackId: true,
    sums: nothing,
    day: ({ withdraw_date }) => withdraw_date,
    amount: ({ amt }) => amt,
    read: (cloud, id) => ifThere(cloud.must(capital.getDepositWithdrawalById, id)),
    add: capital.addDepositWithdrawal,
    update: capital.updateDepositWithdrawal,
    content: ({ deposit_id, amt, interest, asset_type }) => [Number(deposit_id), amt, interest, isBank(asset_type) ? 'bank' : 'cash'],
    like: async (cloud, { amt }) =>
      (await cloud.must(capital.getDepositWithdrawals, undefined)).filter(row => compareMoney(row.amt, amt) === 0).map(({ id }) => id),
  },
}

/** Returns functions that save entries of owners, lenders and deposits, such as `investment.save`. Only withdrawals can be deleted: `withdrawal.remove`. */
export function ownersEntries(unfinished: Unfinished) {
  function entries<Kind extends OwnersKind>(name: Kind) {
    const { completion, save, remove } = voucherSaver<OwnersEntries[Kind]>(kinds[name])
    const inRecord = unfinished.saverOf<VoucherKept<OwnersEntries[Kind]>, OwnersEntries[Kind]>(name, completion)
    return {
      save: (entry: OwnersEntries[Kind], party: string, draft: string, from: Page) =>
        inRecord({ id: entry.id, draft, asked: entry }, from, (cloud, record) => save(cloud, record, entry, party)),
      remove: (id: number, from: Page) => inRecord({ id }, from, (cloud, record) => remove(cloud, record, id)),
    }
  }
  return { investment: entries('investment'), withdrawal: entries('withdrawal'), deposit: entries('deposit'), depositWithdrawal: entries('depositWithdrawal') }
}
