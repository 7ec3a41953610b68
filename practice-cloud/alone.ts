// A practice company on a database of its own (SQLite), without a cloud. E-way bills and e-invoices are switched on, as in one that had a cloud.
import { ownServer } from '../src/direct/server/own-server.ts'
import { keepSetting } from '../src/server/settings.ts'
import { companies, openCompany } from './companies.ts'

export async function alone(code = 'NIVRA1') {
  const books = await openCompany(companies.find(company => company.code === code)!)
  for (const name of ['e_way_bill_enabled', 'e_invoice_enabled']) await keepSetting(books.db, name, '1')
  const road = ownServer(async () => ({ books, code }))
  /** What was asked all the same, and needs a cloud. */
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
