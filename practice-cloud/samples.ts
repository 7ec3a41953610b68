// The samples of the practice companies, beside the first rows of any company.
import type { Database } from '../src/books/database.ts'
import type { Company } from './companies.ts'
import { seedAssets } from './seed/assets.ts'
import { seedBeats } from './seed/beats.ts'
import { seedBusyYears } from './seed/busy.ts'
import { seedAssetWorth, seedCapital, seedInvestor } from './seed/capital.ts'
import { seedAttendance } from './seed/days.ts'
import { seedEmployees } from './seed/employees.ts'
import { seedHiring } from './seed/growth.ts'
import { seedYearOfTrade } from './seed/history.ts'
import { seedStays } from './seed/hotel.ts'
import { seedParties } from './seed/masters.ts'
import { seedStickyNotes } from './seed/notes.ts'
import { seedUnpaidExpenses } from './seed/open.ts'
import { seedOrders } from './seed/orders.ts'
import { seedOrganisation, seedUsers } from './seed/organisation.ts'
import { seedHrPay } from './seed/pay.ts'
import { seedShopWages } from './seed/payroll.ts'
import { seedHrPeople } from './seed/people.ts'
import { seedProducts, seedRates } from './seed/products.ts'
import { seedPurchaseOrders } from './seed/purchase-orders.ts'
import { seedMenu, seedRestaurantTables } from './seed/restaurant.ts'
import { seedReturnedGoods } from './seed/returns.ts'
import { seedFeePlans, seedFees } from './seed/school.ts'
import { seedGodown } from './seed/stock.ts'
import { seedVoiceUse } from './seed/voice.ts'
import { seedWarrantyReturns } from './seed/warranty.ts'
import { seedStaff } from './staff-database.ts'

type Seed = (db: Database, company: Company) => Promise<unknown>
const only =
  (code: string, seed: Seed): Seed =>
  async (db, company) =>
    company.code === code && seed(db, company)

async function seedSales(db: Database, { busy }: Company) {
  await seedYearOfTrade(db)
  if (busy) await seedBusyYears(db)
}

/** What is written when a table is made, in this order. New samples come last, so that the others keep their ids. */
export const samples: [table: string, seed: Seed][] = [
  ['tax_mas', seedRates],
  ['user_mas', seedUsers],
  ['org_mas', seedOrganisation],
  ['emp_mas', seedEmployees],
  ['invest_mas', seedInvestor],
  ['block_sub', seedAssets],
  ['cus_mas', seedParties],
  ['prod_mas', seedProducts],
  ['bill_mas', only('NIVRA1', seedSales)],
  ['edu_bill_mas', only('NIVRA4', seedFees)],
  ['class_fee', only('NIVRA4', seedFeePlans)],
  ['stock_mas', only('NIVRA1', seedGodown)],
  ['sticky_mas', seedStickyNotes],
  ['so_mas', only('NIVRA1', seedOrders)],
  ['payable_mas', only('NIVRA1', seedUnpaidExpenses)],
  ['sales_return_mas', only('NIVRA1', seedReturnedGoods)],
  ['waranty_return_mas', only('NIVRA1', seedWarrantyReturns)],
  ['po_mas', only('NIVRA1', seedPurchaseOrders)],
  ['opening_mas', only('NIVRA1', seedCapital)],
  ['opening_mas', only('NIVRA4', seedAssetWorth)],
  ['dining_table_mas', only('NIVRA3', seedRestaurantTables)],
  ['hotel_booking', only('NIVRA3', seedStays)],
  ['menu_detail_mas', only('NIVRA3', seedMenu)],
  ['payroll', only('NIVRA1', seedShopWages)],
  ['employee_mas', only('NIVRA1', seedStaff)],
  ['beat_mas', only('NIVRA1', seedBeats)],
  ['harlo_role', only('NIVRA2', seedHrPeople)],
  ['voice_usage', seedVoiceUse],
  ['harlo_attendance', seedAttendance],
  ['harlo_job', only('NIVRA2', seedHiring)],
  ['harlo_salary_struct', only('NIVRA2', seedHrPay)],
]
