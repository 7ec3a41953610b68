// The samples of the practice companies, beside the first rows of any company.
import type { Database } from '../src/books/database.ts'
import type { Company } from './companies.ts'
import { seedAssets } from './seed/assets.ts'
import { seedBeats } from './seed/beats.ts'
import { seedBusy } from './seed/busy.ts'
import { seedCapital, seedInvestor } from './seed/capital.ts'
import { seedAttendance } from './seed/days.ts'
import { seedEmployees } from './seed/employees.ts'
import { seedGrowth } from './seed/growth.ts'
import { seedHistory } from './seed/history.ts'
import { seedStays } from './seed/hotel.ts'
import { seedMasters } from './seed/masters.ts'
import { seedNotes } from './seed/notes.ts'
import { seedOpen } from './seed/open.ts'
import { seedOrders } from './seed/orders.ts'
import { seedOrganisation, seedUsers } from './seed/organisation.ts'
import { seedPay } from './seed/pay.ts'
import { seedPayroll } from './seed/payroll.ts'
import { seedPeople } from './seed/people.ts'
import { seedProducts, seedRates } from './seed/products.ts'
import { seedPurchaseOrders } from './seed/purchase-orders.ts'
import { seedMenu, seedTables } from './seed/restaurant.ts'
import { seedReturns } from './seed/returns.ts'
import { seedFees, seedPlans } from './seed/school.ts'
import { seedStock } from './seed/stock.ts'
import { seedVoice } from './seed/voice.ts'
import { seedWarranty } from './seed/warranty.ts'
import { seedStaff } from './staff-database.ts'

type Seed = (db: Database, company: Company) => Promise<unknown>
const only =
  (code: string, seed: Seed): Seed =>
  async (db, company) =>
    company.code === code && seed(db, company)

async function seedSales(db: Database, { busy }: Company) {
  await seedHistory(db)
  if (busy) await seedBusy(db)
}

/** What is written when a table is made, in this order. New samples come last, so that the others keep their ids. */
export const samples: [table: string, seed: Seed][] = [
  ['tax_mas', seedRates],
  ['user_mas', seedUsers],
  ['org_mas', seedOrganisation],
  ['emp_mas', seedEmployees],
  ['invest_mas', seedInvestor],
  ['block_sub', seedAssets],
  ['cus_mas', seedMasters],
  ['prod_mas', seedProducts],
  ['bill_mas', only('NIVRA1', seedSales)],
  ['edu_bill_mas', only('NIVRA4', seedFees)],
  ['class_fee', only('NIVRA4', seedPlans)],
  ['stock_mas', only('NIVRA1', seedStock)],
  ['sticky_mas', seedNotes],
  ['so_mas', only('NIVRA1', seedOrders)],
  ['payable_mas', only('NIVRA1', seedOpen)],
  ['sales_return_mas', only('NIVRA1', seedReturns)],
  ['waranty_return_mas', only('NIVRA1', seedWarranty)],
  ['po_mas', only('NIVRA1', seedPurchaseOrders)],
  ['opening_mas', only('NIVRA1', seedCapital)],
  ['dining_table_mas', only('NIVRA3', seedTables)],
  ['hotel_booking', only('NIVRA3', seedStays)],
  ['menu_detail_mas', only('NIVRA3', seedMenu)],
  ['payroll', only('NIVRA1', seedPayroll)],
  ['employee_mas', only('NIVRA1', seedStaff)],
  ['beat_mas', only('NIVRA1', seedBeats)],
  ['harlo_role', only('NIVRA2', seedPeople)],
  ['voice_usage', seedVoice],
  ['harlo_attendance', seedAttendance],
  ['harlo_job', only('NIVRA2', seedGrowth)],
  ['harlo_salary_struct', only('NIVRA2', seedPay)],
]
