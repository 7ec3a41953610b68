// A practice company with its own database (SQLite) and no cloud. E-way bills and e-invoices are switched on, as in a company that had a cloud before.
import { ownServer } from '../src/direct/server/own-server.ts'
import { saveSetting } from '../src/server/settings.ts'
import { companies, openCompany } from './companies.ts'

/** Opens a practice company without a cloud. Nivra's host asks `road` where it would ask one. `inVain` lists what was asked although it needs a cloud. */
export async function alone(code = 'NIVRA1') {
  const books = await openCompany(companies.find(company => company.code === code)!)
  for (const name of ['e_way_bill_enabled', 'e_invoice_enabled']) await saveSetting(books.db, name, '1')
  const road = ownServer(async () => ({ books, code }))
  /** The endpoints that were asked for although they need a cloud. */
  const inVain: string[] = []
  return {
    base: '',
    road: {
      ...road,
      async carry(endpoint: string, request: RequestInit) {
        const answer = await road.carry(endpoint, request)
        if (answer.includes('This needs Nivra’s cloud')) inVain.push(endpoint)
        return answer
      },
    },
    books: () => books.db,
    inVain,
    close: road.close,
  }
}
