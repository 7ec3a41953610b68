// Forty people of a company with four departments, and their logins: NIVRA2 is the one to try HR in.
import type { Database } from '../../src/books/database.ts'
import { addEmployeeType, saveRole } from '../../src/server/hr-people.ts'
import { addDays, addMonths, today } from '../../src/toolkit/rules/calendar.ts'

/**
 * Each name must match a key of staff and of work exactly, because the ids stored for these names
 * are looked up by those keys.
 */
const departments = ['Shop floor', 'Godown & delivery', 'Billing counter', 'Office']
/**
 * The order counts: work refers to these by position, counted from 1, so a new designation belongs
 * at the end.
 */
const designations = ['Manager', 'Team lead', 'Sales assistant', 'Storekeeper', 'Driver', 'Cashier', 'Accountant']

/** The employees by department. The first one leads it and reports to the first of all; the others report to him. */
const staff: Record<string, string[]> = {
  Office: ['Vikram Shetty', 'Padmavathi Srinivasan', 'Chitra Iyer', 'Anitha Devadiga', 'Joseph D’Souza'],
  'Shop floor': [
    'Basavaraj Chikkanagoudar',
    'Deepika Poojary',
    'Venkatasubramanian Krishnamoorthy',
    'Jayalakshmi Ammal',
    'Ganesh Kumar Shettigar',
    'Rekha Bhat',
    'Sunil Hegde',
    'Manjula Gowda',
    'Pradeep Nayak',
    'Shobha Acharya',
    'Kiran Rai',
    'Usha Kamath',
    'Naveen Kumar',
    'Divya Prabhu',
  ],
  'Godown & delivery': [
    'Mohammed Ashraf',
    'Harish Kulal',
    'Lokesh Naik',
    'Nagaraj Hegde',
    'Eshwarappa Mallikarjun',
    'Santhosh Moolya',
    'Abdul Khader',
    'Raju Poojary',
    'Shivappa Lamani',
    'Yogish Salian',
    'Dinesh Bangera',
    'Ismail Beary',
  ],
  'Billing counter': [
    'Fathima Zohra Begum',
    'Sowmya Rao',
    'Asha Kotian',
    'Prakash Shenoy',
    'Lavanya Suvarna',
    'Rohan Pinto',
    'Nandini Karkera',
    'Girish Alva',
    'Mamatha Shetty',
  ],
}
/**
 * Lead and other are positions in designations, and wage is the lowest monthly pay of the
 * department. In Office, 1 makes the first person Manager and 7 makes the others Accountant.
 */
const work: Record<string, [lead: number, other: number, wage: number]> = {
  Office: [1, 7, 28_000],
  'Shop floor': [2, 3, 17_500],
  'Godown & delivery': [2, 4, 16_000],
  'Billing counter': [2, 6, 18_500],
}

/** Employees with a login, by the id of the user. The company has its usual users, too. */
export const hrLogins = {
  7: ['Vikram Shetty', 'manager'],
  8: ['Deepika Poojary', 'employee'],
  /** Leads the shop floor. */
  9: ['Basavaraj Chikkanagoudar', 'manager'],
} as const

/**
 * Works on a database that already has user 1, whose stored password the new logins share.
 * Departments and designations go in first because the profiles hold their ids, and logins come
 * last because each is tied to an employee by name.
 */
export async function seedHrPeople(db: Database) {
  const now = today(new Date())
  const manager = await db.insert('user_type_mas', { user_type_name: 'Manager' })
  await saveRole(db, manager, 'manager')
  const types = { manager, employee: await addEmployeeType(db, 'Employee') }
  const [owner] = await db.query<{ password: string }>('SELECT password FROM user_mas WHERE id = 1')
  // Inserts one row per name and returns the new ids by name. A name given twice would make two
  // rows, and the map would keep only the later id.
  const ids = async (table: string, column: string, names: string[]) => {
    const made = new Map<string, number>()
    for (const name of names) made.set(name, await db.insert(table, { [column]: name }))
    return made
  }
  const departmentIds = await ids('department_mas', 'dept_name', departments)
  const designationIds = await ids('designation_mas', 'desig_name', designations)
  const employees = new Map<string, number>()
  // Counts through all departments without starting again, so employee codes go on from one
  // department to the next. The varied pay, dates and statuses below hang on it, and moving a name
  // in staff changes them for everybody after it.
  let place = 0
  let first = 0
  for (const [department, names] of Object.entries(staff)) {
    const [lead, other, wage] = work[department]!
    const dept_id = departmentIds.get(department)!
    // Stays 0 until the department's first employee is stored. That one therefore gets the lead
    // designation and reports to the first of all, who himself reports to 0, as nobody was there
    // before him.
    let head = 0
    for (const emp_name of names) {
      const at = place++
      const emp_id = await db.insert('emp_mas', {
        emp_name,
        phone: String(9_880_040_000 + at * 37),
        address: `${at + 3}, ${at % 2 ? 'Kadri' : 'Bejai'}, Mangaluru`,
      })
      employees.set(emp_name, emp_id)
      // The remainders spread the rarer cases over the forty. Numbers 12, 25 and 38 get shift 2,
      // every ninth person is on contract, and number 30 (code GV031) alone has status 2. Joining
      // lies at least twelve months back and at most 59 days are added to that, so nobody joins in
      // the future.
      await db.insert('emp_profile', {
        emp_id,
        emp_code: `GV${String(at + 1).padStart(3, '0')}`,
        dept_id,
        desig_id: designationIds.get(designations[(head ? other : lead) - 1]!),
        reports_to: head || first,
        shift_id: at % 13 === 12 ? 2 : 0,
        emp_type: at % 9 === 8 ? 'contract' : 'permanent',
        emp_stat: at === 30 ? '2' : '1',
        week_off: '0',
        wage_type: 'monthly',
        wage_rate: wage + (at % 5) * 1000,
        ctc_annual: (wage + (at % 5) * 1000) * 12,
        doj: addDays(addMonths(now, -12 * (1 + (at % 9))), (at * 11) % 60),
        dob: addDays(addMonths(now, -12 * (22 + ((at * 7) % 30))), (at * 17) % 200),
        probation_end: at % 11 === 3 ? addDays(now, at) : '',

        gender: 'aeiou'.includes(emp_name.split(' ')[0]!.at(-1)!) ? 'female' : 'male',
        email: `${emp_name.split(' ')[0]!.toLowerCase()}@greenvalley.test`,
      })
      head ||= emp_id
      first ||= emp_id
    }
    // Can only be set now, since the head's id exists once the employees are stored.
    await db.update('department_mas', { id: dept_id }, { head_emp_id: head })
  }
  for (const [user, [name, type]] of Object.entries(hrLogins)) {
    // Object keys are text, so the id is turned back into a number. The split expects a name of
    // exactly two words, and a third would be dropped.
    const [id, [f_name, l_name]] = [Number(user), name.split(' ')]
    const username = f_name!.toLowerCase()
    await db.insert('user_mas', {
      id,
      user_type: types[type],
      username,
      password: owner!.password,
      f_name,
      l_name,
      email_id: `${username}@greenvalley.test`,
      mobile: `98801000${id}0`,
    })
    // The name has to be spelled as in staff, or no employee id is found for the login.
    await db.update('emp_profile', { emp_id: employees.get(name) }, { user_id: id })
  }
  // The accountant's login is HR, and belongs to an employee like the others.
  await db.update('emp_profile', { emp_id: employees.get('Chitra Iyer') }, { user_id: 3 })
}
