// A company of 5,000 people: whom one looks for is found as one types.
import type { KeyInput } from 'puppeteer-core'
import type { Row } from './bench.ts'
import { openTrial, type Trial } from './trial.ts'

const PEOPLE = 5000

let opened: Promise<Trial> | undefined
export const closePeople = async () => (await opened)?.close()

async function open() {
  const trial = await openTrial({ company: 'NIVRA2' })
  const db = trial.cloud.books()
  const names = (await db.query<{ emp_name: string }>('SELECT emp_name FROM emp_mas')).map(({ emp_name }) => emp_name.split(' '))
  for (let at = names.length; at < PEOPLE; at++) {
    const emp_name = `${names[at % names.length]![0]} ${names[(at * 7) % names.length]!.at(-1)} ${at}`
    const emp_id = await db.insert('emp_mas', { emp_name, phone: String(9_700_000_000 + at), address: 'Mangaluru' })
    await db.insert('emp_profile', { emp_id, emp_code: `GV${at}`, dept_id: (at % 4) + 1, desig_id: (at % 7) + 1, emp_stat: '1' })
  }
  await trial.page.goto(`${trial.origin}/hr_org?tab=dept`)
  await trial.page.waitForSelector('tr[data-rk]')
  await trial.page.click('#gSearch')
  return trial
}

const typed = [...'shetty 41'] as KeyInput[]
export const employeeSearch: Row = {
  what: 'A key in the employee search, 5,000 employees',
  go: async () => (opened ??= open()).then(({ presses }) => presses(typed.shift() ?? 'Backspace')),
  limit: 16,
  goes: 16,
}
