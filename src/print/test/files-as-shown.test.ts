import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'

interface Exported {
  columns: { label: string }[]
  rows: { kind?: string; cells: { text: string }[] }[]
}
declare global {
  interface Window {
    exported?: Exported
  }
}

/** An empty cell may show a dash, and a figure a unit. */
const bare = (text: string) => text.replace(/[₹,%+\s]|^—$/g, '')
const isSame = (shown: string, written: string) =>
  bare(written) === '' ? bare(shown) === '' : bare(shown).endsWith(bare(written)) || Number(bare(shown)) === Number(bare(written))

const ofPeople = [
  'hr_employees',
  'hr_org?tab=desig',
  'hr_shifts?tab=shifts',
  `hr_attendance?date=${addDays(today(new Date()), -1)}`,
  'hr_attendance?tab=month',
  'hr_leave',
  'hr_performance',
  'hr_assets',
  'hr_documents',
  'hr_documents?tab=letters',
]
test.each([
  ['NIVRA1', 1, ['services#serviceList']],
  ['NIVRA2', 3, ofPeople],
])('a list’s file has the same texts as the screen: %s', async (company, as, addresses) => {
  const { page, origin } = await openScreen('login', { company, as })
  await page.evaluateOnNewDocument(() => {
    const { fetch } = window
    window.fetch = async (to, options) => {
      if (!String(to).endsWith('/exportFinancialStatement')) return fetch(to, options)
      window.exported = JSON.parse(String(options!.body)).model
      return Response.json({ success: false, canceled: true })
    }
  })
  for (const address of addresses) {
    const [screen, pane] = address.split('#')
    await page.goto(`${origin}/${screen}`)
    if (pane) await page.locator(`[data-pane=${pane}]`).click()
    const row = await page.waitForSelector('.list tbody tr[data-rk]', { visible: true })
    const shown = await row!.evaluate(row => [...(row as HTMLTableRowElement).cells].map(cell => cell.textContent!))
    const heads = await page.$$eval('.list thead th', cells => cells.map(cell => cell.textContent!))
    await page.$eval('[data-file=xlsx]', button => (button as HTMLElement).click())
    const { columns, rows } = (await (await page.waitForFunction(() => window.exported)).jsonValue())!
    const written = rows.find(({ kind }) => !kind)!.cells.map(({ text }) => text)
    const both = heads.flatMap((head, place) => {
      const at = columns.findIndex(({ label }) => label === head)
      return at > 0 ? [[head, shown[place]!, written[at]!] as const] : []
    })
    expect(both.length).toBeGreaterThan(2)
    expect([address, both.filter(([, on, off]) => !isSame(on, off))]).toEqual([address, []])
  }
})
