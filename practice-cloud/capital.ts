// What the owners brought in, and loans.
import { rebook } from '../src/books/balances.ts'
import { CAPITAL } from '../src/books/documents.ts'
import { groups } from '../src/books/heads.ts'
import { done, type Subsystem } from './answers.ts'
import { openedOn } from './seed/products.ts'
import { columns } from './tables.ts'

export const capital: Subsystem = {
  tables: {
    invest_type_mas: columns({ whole: 'bal_map', text: 'invest_type_name' }),
    investor_mas: columns({ money: 'invest_perc', text: 'investor_name' }),
    invest_mas: columns({
      entered: true,
      keeps: { org_bank_id: 'capital' },
      whole: 'invest_type investor_id created_usr',
      money: 'invest_amt in_cash in_bank',
      text: 'invest_date investor_name bank_ref_no',
    }),
  },

  async seed(db, { owner }) {
    await db.insert('invest_type_mas', { id: CAPITAL, invest_type_name: 'Capital', bal_map: groups.capital })
    for (const invest_type_name of ['Secured Loans', 'Unsecured Loans']) await db.insert('invest_type_mas', { invest_type_name, bal_map: groups.loans })
    if (owner) return
    const investor_name = 'Asha Rao'
    const investor_id = await db.insert('investor_mas', { investor_name, invest_perc: 100 })
    const money = { invest_amt: 350_000, in_cash: 50_000, in_bank: 300_000, org_bank_id: 1 }
    const made = { invest_date: openedOn(), invest_type: CAPITAL, investor_id, investor_name, created_usr: 1 }
    await rebook(db, 'investment', null, () => db.insert('invest_mas', { ...made, ...money }))
  },

  answers: {
    getInvestTypes_desk: async (_request, { db }) => done(await db.query('SELECT id, invest_type_name FROM invest_type_mas WHERE del_flag = 0 ORDER BY id')),
  },
}
