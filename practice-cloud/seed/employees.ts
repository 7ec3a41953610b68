// The employees of the practice companies.
import type { Database } from '../../src/books/database.ts'
import type { Company } from '../companies.ts'
import { openedOn } from './products.ts'

/**
 * Fills the designations and departments of a company, then its employees, each as an emp_mas row
 * and an emp_profile row tied to it by emp_id. The lists of people refer to designations and
 * departments by plain numbers, so those tables must be empty beforehand and filled first. NIVRA2
 * gets nothing here, and NIVRA3 gets the waiters as well.
 */
export async function seedEmployees(db: Database, { code }: Company) {
  if (code === 'NIVRA2') return // its people come with all that HR knows of them
  for (const desig_name of ['Helper', 'Driver', 'Accountant', 'Waiter', 'Captain']) await db.insert('designation_mas', { desig_name })
  for (const dept_name of ['Counter', 'Godown', 'Office']) await db.insert('department_mas', { dept_name })
  // Whatever is not named here, such as wage and designation, lands in beside and goes to
  // emp_profile.
  for (const { phone, emp_name, address, ...beside } of code === 'NIVRA3' ? [...people, ...waiters] : people) {
    const emp_id = await db.insert('emp_mas', { emp_name, phone, address, create_date: `${openedOn()} 05:30:00` })
    await db.insert('emp_profile', { emp_id, week_off: '0', emp_type: 'permanent', ...beside })
  }
}

/**
 * desig_id and dept_id count from 1 in the lists of seedEmployees: 3 and 3 mean Accountant and
 * Office.
 */
const people = [
  { emp_name: 'Ramesh Gowda', phone: '9845010010', address: 'Shivarampet, Mysuru', wage_type: 'monthly', wage_rate: 18_000, desig_id: 3, dept_id: 3 },
  { emp_name: 'Lakshmi Bai', phone: '9845010011', address: 'Nazarbad, Mysuru', wage_type: 'daily', wage_rate: 650, desig_id: 1, dept_id: 1 },
  { emp_name: 'Imran Pasha', phone: '9845010012', address: 'Udayagiri, Mysuru', wage_type: 'hourly', wage_rate: 90, desig_id: 2, dept_id: 2 },
]
/** The waiters of the hotel's restaurant. */
const waiters = ['Manjunath Gowda', 'Ravi Shetty', 'Suresh', 'Abdul Rahman'].map((emp_name, place) => ({
  emp_name,
  phone: `984501002${place}`,
  address: 'Mysuru',
  wage_type: 'monthly',
  wage_rate: 15_000,
  desig_id: place === 0 ? 5 : 4,
  dept_id: 1,
}))
