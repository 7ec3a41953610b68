// Opening balances that companies bring along. All of them are stored in one way, whatever screen they are typed on.
import { type Database, dayPart } from '../books/database.ts'
import { CAPITAL } from '../books/documents.ts'
import { groupFor, heads } from '../books/heads.ts'
import { movedUntil, sideBalances } from '../books/ledgers.ts'
import {
  investOpenings,
  isOpeningKind,
  ledgerOpenings,
  type OpeningKind,
  type PartyOpening,
  type PartySide,
  partyOpenings,
  removeInvestOpening,
  removeLedgerOpening,
  removeOpening,
  saveInvestOpening,
  saveLedgerOpenings,
  saveOpening,
  whyUsed,
} from '../books/openings.ts'
import { activeOwners } from '../books/owners.ts'
import { saveSalaryOpening } from '../books/payroll.ts'
import { activeYear } from '../books/years.ts'
import { student, supplier, walkIn } from '../masters/rules/party.ts'
import { managers } from '../organisation/rules/lists.ts'
import { addDays } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { type Answer, done, namedIn, type Request, type Subsystem } from './answers.ts'
import { collection } from './collection.ts'
import { columns } from './tables.ts'

const funds = collection('owner_fund_mas', 'fund_name')

/**
 * Throws instead of returning an answer, so that handlers can use it within a call and get on with
 * a kind that is known to be valid.
 */
const kindOf = (kind: unknown): OpeningKind => {
  if (!isOpeningKind(kind)) throw new Refusal('There is no such kind of opening')
  return kind
}

/** A party's opening balance on one side of trade, as its form shows it. */
function sideOf(side: PartySide, opening: PartyOpening | undefined) {
  if (!opening) return { exists: false }
  const reason = whyUsed(side, opening)
  const { debit, credit, date } = opening
  // An empty reason means that the opening isn't used yet. Otherwise the text goes along, so that
  // the form can say why.
  return { exists: true, debit, credit, date, used: reason !== '', reason }
}

const importParties =
  (side: PartySide): Answer =>
  async ({ entry_date: date, rows = [] }, { db }) => {
    // Rows are saved one after the other. The first that fails ends the import, and those after it
    // aren't tried.
    for (const { cus_id, debit, credit } of rows) {
      const [party] = await db.query<{ cus_name: string }>('SELECT cus_name FROM cus_mas WHERE id = ? AND del_flag = 0', Number(cus_id))
      // The walk-in customer gets no opening balance here, just as get_import_simple_desk doesn't
      // list him.
      if (!party || Number(cus_id) === walkIn) throw new Refusal('One of these parties no longer exists')
      await namedIn(party.cus_name, saveOpening(db, Number(cus_id), { side, debit, credit, date }))
    }
    return done()
  }

/** The last day before the active financial year. Balances of that day are carried over into the year. */
const eveOfYear = async (db: Database) => addDays((await activeYear(db)).from_dt, -1)

/**
 * Returns a function that takes a party's id and its opening balance, and returns what the party has from last year beside that. `only`: the one party that is
 * needed.
 */
async function carriedOver(db: Database, side: PartySide, only?: number) {
  const eve = await eveOfYear(db)
  // The balances are fetched once, here. The function returned needs no further query, so a caller
  // can use it for thousands of parties within a plain loop or filter.
  const before = await sideBalances(db, side === 'sales' ? 'sale' : 'purchase', eve, only)
  // The balance on the eve includes the party's own opening if that is dated on or before it, so
  // that part is taken off. With 500 on the eve and an own opening of 300 debit from that day, 200
  // is carried over. An opening dated on the first day of the year isn't in the 500, and nothing
  // is taken off.
  return (party: number, own?: PartyOpening) => roundMoney(before(party) - (own && own.date <= eve ? own.debit - own.credit : 0))
}

/** The type of bank accounts in a workbook, whose rows say nothing else of them. */
const bankType = heads.bank

/**
 * Returns the request handler that imports opening balances of a kind. Each row names a ledger by its id, and says whether it is a bank account. `side`: the
 * side on which balances of this kind grow.
 */
const importLedgers =
  (kind: OpeningKind, side: 'debit' | 'credit', ledger = 'head'): Answer =>
  async ({ entry_date, rows = [] }, { db, user }) => {
    // Turns debit less credit into an amount that is positive on the side where the kind grows.
    // Liabilities with 800 credit give -1 × (0 - 800) = 800.
    const sign = side === 'debit' ? 1 : -1
    // An amount other than zero goes before debit and credit, and is taken with its own sign. The
    // key joins the sort of ledger and the id: id 4 becomes "bank:4" if either mark says bank,
    // else "head:4", or "block:4" for fixed assets.
    const openings = rows.map(({ cus_id, debit, credit, amount, is_bank, ledger_type }: Request) => ({
      key: `${Number(is_bank) || Number(ledger_type) === bankType ? 'bank' : ledger}:${cus_id}`,
      amount: Number(amount) || sign * ((Number(debit) || 0) - (Number(credit) || 0)),
    }))
    await saveLedgerOpenings(db, kind, entry_date, openings, user.id)
    return done()
  }

/**
 * Lists the ledgers of a kind for a workbook, with the name under the property which that screen
 * reads. `ledger_type` and `is_bank` are the marks by which importLedgers tells a bank account, so
 * both must agree on them. Of fixed assets only blocks are listed, because that import makes
 * "block" keys.
 */
const listed =
  (kind: OpeningKind, name: string): Answer =>
  async (_request, { db }) =>
    done(
      (await ledgerOpenings(db, kind))
        .filter(({ ledger }) => kind !== 'fixed_assets' || ledger === 'block')
        .map(row => ({ id: row.id, [name]: row.name, ...(row.ledger === 'bank' ? { ledger_type: bankType, is_bank: 1 } : { ledger_type: 0, is_bank: 0 }) })),
    )

/**
 * Capital is left out, so a loan import can neither offer nor accept it: importOpening_desk looks
 * its rows up in this same list.
 */
const loanTypes = (db: Database) =>
  db.query<{ id: number; item_name: string }>(
    `SELECT id, invest_type_name AS item_name FROM invest_type_mas WHERE id <> ${CAPITAL} AND del_flag = 0 AND inactive = 0 ORDER BY id`,
  )

export const openingBooks: Subsystem = {
  tables: {
    opening_mas: columns({ entered: true, whole: 'ledger_id created_usr', money: 'amt', text: 'ledger op_date' }),
    owner_fund_mas: columns({ text: 'fund_name' }),
  },
  answers: {
    async getOpeningAccounts_desk({ kind }, { db }) {
      const isFund = kind === 'owner_fund'
      // Gives a function that looks up a ledger's balance on the eve by its key, so the rows below
      // need no query each.
      const before = await movedUntil(db, await eveOfYear(db))
      // The balance carried over is turned to the ledger's own side: -250 on a credit ledger is
      // shown as 250 with "Cr". Rows of owner funds also get `fund_id`, the id that
      // deleteOwnerFund_desk takes.
      return done({
        rows: (await ledgerOpenings(db, kindOf(kind))).map(({ id, ledger: _ledger, isDebit, entries, ...row }) => ({
          ...row,
          carried: before(row.key) * (isDebit ? 1 : -1) + 0, // + 0: never -0
          side: isDebit ? 'Dr' : 'Cr',
          entries: entries.map(entry => ({ src: 'opening', ...entry })),
          ...(isFund && { fund_id: id }),
        })),
      })
    },
    async saveOpeningAccounts_desk({ kind, entry_date, rows = [] }, { db, user }) {
      const openings = rows.map(({ key, amount }) => ({ key: String(key), amount }))
      await saveLedgerOpenings(db, kindOf(kind), entry_date, openings, user.id)
      return done()
    },
    async deleteOpeningAccount_desk({ id }, { db }) {
      await removeLedgerOpening(db, Number(id))
      return done()
    },
    async addOwnerFund_desk({ fund_name }, { db }) {
      // Spaces alone count as no name.
      const name = (fund_name ?? '').trim()
      if (!name) throw new Refusal('Enter the fund name')
      return done({ id: await funds.add(db, { fund_name: name }) })
    },
    async deleteOwnerFund_desk({ id }, { db }) {
      await funds.remove(db, id)
      return done()
    },

    async getOpeningInvest_desk(_request, { db }) {
      const names = await db.query<{ name: string }>(
        `SELECT DISTINCT investor_name AS name FROM invest_mas WHERE invest_type <> ${CAPITAL} AND del_flag = 0 ORDER BY name`,
      )
      // Here `types` includes capital, whereas `names` comes from loans only. `carried` lists who
      // has an ordinary entry, not an opening, dated up to the eve of the year, once for each type
      // and investor.
      return done({
        types: await db.query('SELECT id, invest_type_name FROM invest_type_mas WHERE del_flag = 0 AND inactive = 0 ORDER BY id'),
        investors: await activeOwners(db),
        names: names.map(({ name }) => name),
        rows: await investOpenings(db),
        carried: await db.query(
          `SELECT DISTINCT invest_type, investor_id, investor_name FROM invest_mas
           WHERE opening_amt = 0 AND invest_amt > 0 AND ${dayPart('invest_date')} <= ? AND del_flag = 0 ORDER BY invest_type, investor_id, investor_name`,
          await eveOfYear(db),
        ),
      })
    },
    async saveOpeningInvest_desk({ op_id, entry_date, invest_type, investor_id, investor_name, amount, descr }, { db, user }) {
      // Missing ids become 0, the same value that importOpening_desk gives for both. A blank
      // description gets the standard text.
      const opening = {
        op_id: op_id || 0,
        op_date: entry_date,
        invest_type: invest_type,
        investor_id: investor_id || 0,
        investor_name: investor_name ?? '',
        amt: amount,
        invest_descr: (descr ?? '').trim() || 'Opening Balance',
      }
      // Saving an opening that changes nothing is a success too, and only the message differs.
      return { ...done(), message: (await saveInvestOpening(db, opening, user.id)) ? 'Saved' : 'No change' }
    },
    async deleteOpeningInvest_desk({ op_id }, { db }) {
      await removeInvestOpening(db, op_id)
      return done()
    },

    async getPartyOpening_desk({ cus_id }, { db, user }) {
      const of = async (side: PartySide) => {
        // A new party has no id yet. Without one partyOpenings returns the openings of all
        // parties, as get_import_simple_desk uses it, and the first would be somebody else's, so
        // -1 is asked for.
        const [own] = await partyOpenings(db, side, cus_id || -1)
        // The party's id is also passed as `only`, so that balances aren't worked out for
        // everyone. A party without an id has nothing carried over.
        return { opened: sideOf(side, own), carried: cus_id ? (await carriedOver(db, side, cus_id))(cus_id, own) : 0 }
      }
      const [sales, purchase] = [await of('sales'), await of('purchase')]
      return done({
        default_date: (await activeYear(db)).from_dt,
        may_enter: managers.includes(user.user_type),
        carried: { sales: sales.carried, purchase: purchase.carried },
        sales: sales.opened,
        purchase: purchase.opened,
      })
    },
    async deletePartyOpening_desk({ cus_id, side }, { db }) {
      // Any side other than "purchase" counts as sales.
      await removeOpening(db, cus_id, side === 'purchase' ? 'purchase' : 'sales')
      return done()
    },

    /** Returns customers as debtors or suppliers as creditors, with their opening balances, and whoever else has a balance on that side. */
    async get_import_simple_desk({ type }, { db }) {
      const isDebtors = type !== 'creditors'
      const side = isDebtors ? 'sales' : 'purchase'
      // A map by party id, so that the filter below finds each opening without going through the
      // whole list.
      const opened = new Map((await partyOpenings(db, side)).map(row => [row.cus_id, row]))
      const carried = await carriedOver(db, side)
      const parties = await db.query<{ id: number; cus_cat: number; carried: number }>(
        `SELECT id, cus_cat, cus_name, cus_phone, gst_num, 0 AS op_dr, 0 AS op_cr, 0 AS op_dr_used, 0 AS op_cr_used
         FROM cus_mas WHERE del_flag = 0 AND id <> ${walkIn} ${isDebtors ? '' : `AND cus_cat <> ${student}`} ORDER BY cus_name`,
      )
      // A company may have many thousands of parties: their rows are filled in as they are, for copies take long.
      const rows = parties.filter(party => {
        // The filter also fills in each row. `carried` must be set before the last line, which
        // decides by it whether the party is listed.
        const own = opened.get(party.id)
        party.carried = carried(party.id, own)
        // Parties without an opening keep the zeros that the query gave them. The used amounts
        // become 1 or 0, as the list needs only whether there are any.
        if (own) Object.assign(party, { op_dr: own.debit, op_cr: own.credit, op_dr_used: Number(own.debit_used > 0), op_cr_used: Number(own.credit_used > 0) })
        // True for suppliers among creditors and for everyone else among debtors. Others are kept
        // only with an opening or a balance on this side: a supplier who owes 200 from sales is
        // listed as a debtor.
        const isOfSide = (party.cus_cat === supplier) !== isDebtors
        return isOfSide || own || party.carried !== 0
      })
      return done(rows)
    },
    importDebtorsOpening_desk: importParties('sales'),
    importCreditorsOpening_desk: importParties('purchase'),

    getExpenseImportList_desk: listed('expense', 'p_name'),
    importExpenseOpening_desk: importLedgers('expense', 'debit'),
    async addExpenseLedger_desk({ p_name }, { db }) {
      const name = (p_name ?? '').trim()
      if (!name) throw new Refusal('Enter expense name')
      // The new ledger must belong to a group of accounts, so the id of the one for indirect
      // expenses is fetched before the row is added.
      await collection('per_mas', 'p_name').add(db, { p_name: name, status: 1, acc_map_id: await groupFor(db, 'indirectExpenses'), apply_show: 1 })
      return done()
    },
    getLiabilitiesImportList_desk: listed('liabilities', 'display_name'),
    importLiabilitiesOpening_desk: importLedgers('liabilities', 'credit'),
    importLiabilitiesNormalOpening_desk: importLedgers('liabilities', 'credit'),
    getFixedAssetsImportList_desk: listed('fixed_assets', 'item_name'),
    importFixedAssetsOpening_desk: importLedgers('fixed_assets', 'debit', 'block'),
    getCurrentAssetsImportList_desk: listed('current_assets', 'item_name'),
    importCurrentAssetsOpening_desk: importLedgers('current_assets', 'debit'),
    getEmployeeSalaryImportList_desk: async (_request, { db }) => done(await db.query('SELECT id, emp_name FROM emp_mas WHERE del_flag = 0 ORDER BY emp_name')),
    async importEmployeeSalaryOpening_desk({ entry_date: date, rows = [] }, { db, user }) {
      for (const { cus_id, debit, credit } of rows) {
        // `cus_id` is an employee's id here, as the list above gives it. A deleted employee isn't
        // found, and ends the import.
        const [employee] = await db.find('emp_mas', { id: cus_id, del_flag: 0 })
        if (!employee) throw new Refusal('One of these employees no longer exists')
        // A side left empty counts as 0, and both are rounded before they are saved.
        const opening = { debit: roundMoney(debit || 0), credit: roundMoney(credit || 0), date }
        await namedIn(employee.emp_name, saveSalaryOpening(db, cus_id, opening, user.id))
      }
      return done()
    },
    getLoanImportList_desk: async (_request, { db }) => done(await loanTypes(db)),
    async importOpening_desk({ entry_date: op_date, rows = [] }, { db, user }) {
      // Read once for all rows. The ids are compared with `===`, so `cus_id` must come as a
      // number.
      const types = await loanTypes(db)
      for (const { cus_id, amount } of rows) {
        const type = types.find(({ id }) => id === cus_id)
        if (!type) throw new Refusal('One of these loans no longer exists')
        // A row names only the type of loan, not who gave it, so the type's name also serves as
        // the investor's, with 0 as his id.
        const loan = { op_id: 0, invest_type: type.id, investor_id: 0, investor_name: type.item_name, invest_descr: 'Opening Balance' }
        await namedIn(type.item_name, saveInvestOpening(db, { ...loan, op_date, amt: Number(amount) }, user.id))
      }
      return done()
    },
  },
}
