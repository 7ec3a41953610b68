/*
 * Checks the assistant from the user's question to the text that goes back, with a practice AI
 * service and a practice till in place of the real ones. Most tests call `opened`, queue the
 * service's replies, ask something and then read from the service's log what the assistant sent to
 * it. Where exact rows matter, a tool's `tells` is called directly with handmade answers. Queued
 * replies are used up in order, so they must be set before the question is asked.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { dispatcher } from '../../core/host/dispatcher.ts'
import { operations } from '../../operations.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'
import { openAssistant } from '../host/answer.ts'
import type { Asking } from '../operations.ts'
import { inr, tools } from '../rules/tools.ts'

const day = today(new Date())
const from = {} as never

/**
 * The user's words, each with the help topic that has to be among those chosen for them. Several
 * questions may lead to the same topic.
 */
const questions = {
  'customer returned a torn packet': 'sales-return',
  'how do I pay salary': 'payroll',
  'print small bill': 'printing',
  'how to give a discount on the bill': 'billing',
  'bill was wrong, cancel it': 'edit-bill',
  'customer paid his old dues': 'debtors',
  'I have to pay my supplier': 'creditors',
  'put cash in bank': 'contra',
  'enter electricity bill': 'expense',
  'how much rice is left in stock': 'stock-report',
  'change the price of an item': 'product',
  'stock of an item is running out': 'low-stock',
  'send damaged goods back to the supplier': 'purchase-return',
  'apply for leave': 'hr-leave',
  'employee is absent today': 'hr-dashboard',
  'print payslip': 'hr-payroll',
  'who deleted my bill': 'audit-trail',
  'internet is down, how to bill': 'shop-network',
  'file gst return of this month': 'gstr1-filing',
  'give quotation to customer': 'estimate',
  'send order to kitchen': 'restaurant',
  'guest wants to check out': 'booking',
  'how much profit this year': 'combined',
  'change my password': 'organisation',
  'collect school fees from student': 'fee-collect',
  'owner took money out': 'withdrawal',
  'new financial year': 'fy-master',
  'send account statement to customer': 'ledger-account',
  'mobile repair job': 'jobsheet',
  'move goods to godown': 'stocktransfer',
  'printer is not working': 'printing',
  'scan supplier bill photo': 'purchaseorder',
  'add new staff member': 'employeemas',
  'how to log in': 'login',
  'gst number of customer': 'customer',
  'salary advance to employee': 'advance',
  'employee resigned': 'hr-exit',
  'print barcode stickers': 'purchasereport',
  'bank statement does not match': 'bank-reconciliation',
  'electricity went off while saving': 'unfinished',
}

/**
 * Sets up a fresh service, till and assistant for one test. `session` is handed out as well, so
 * that a test can log the user out after the assistant was opened.
 */
async function opened() {
  const service = await aiService()
  // Registered at once, so the service is closed even when a later step or the test itself fails.
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  const till = await openTill()
  const { ask } = dispatcher(operations, {}, till.host, { call: async () => ({}) } as never)
  const session = { checkLocalLogin: () => true }
  const answer = openAssistant({ session } as never, 'assets/zevra-knowledge.md', ask)
  /** Returns the answers of the tools, which the service asks for in one reply. */
  async function looks(...wanted: [name: string, args: object | string][]) {
    // Two replies are queued, as one question takes two rounds: first the service asks for the
    // tools, then it writes its text once it has their answers.
    service.wants(...wanted)
    service.writes('Done.')
    expect(await say('?')).toBe('Done.')
    const { messages } = service.log.at(-1)!.sent
    // The last request ends with one message per tool, in the order in which they were wanted, so
    // the last `wanted.length` messages are the answers.
    return messages.slice(-wanted.length).map(({ content }: { content: string }) => JSON.parse(content))
  }
  const say = async (message: string, history: Asking['history'] = []) => (await answer({ message, history }, from)).content
  return { service, till, say, looks, session }
}

test('the tools return finished figures, which agree with Home and the reports', async () => {
  const { till, looks } = await opened()
  // With 32 bills there are still more than 30 after one is deleted, so the list has to be cut.
  // They are dated 40 days back to stay out of today's figures.
  for (let bill = 0; bill < 32; bill++) await till.sell({ party: 1001, lines: [[1, 1, 100, 5]], cash: 105, day: addDays(day, -40) })
  const old = { fromDate: addDays(day, -40), toDate: addDays(day, -40) }
  const [last] = await till.db.query<{ id: number }>('SELECT MAX(id) AS id FROM bill_mas')
  // Read before the deletion, as the count to compare with afterwards.
  const [before] = await looks(['get_invoice_report', old])
  await till.db.update('bill_mas', { id: last!.id }, { del_flag: 1 })
  // The summary gets an empty text instead of JSON arguments and must answer all the same. The
  // search "SALT" shows that case doesn't matter.
  const [home, period, bills, products, parties, debtors, stock, expenses] = await looks(
    ['get_business_summary', ''],
    ['get_period_summary', { fromDate: day, toDate: day }],
    ['get_invoice_report', old],
    ['get_products', { search: 'SALT' }],
    ['get_customers', { type: 'all' }],
    ['get_ledger', { ...old, toDate: day, search: 'customers' }],
    ['get_product_stock', {}],
    ['get_expenses', { ...old, toDate: day, search: 'electricals' }],
  )
  // Read past the assistant, straight from the till, so that the told figures are compared with
  // Home's own.
  const stats = (await till.must('getDashboardStats_desk')).data
  expect(home).toMatchObject({
    today: { sales: inr(stats.daily_sales) },
    overall: { cash_balance_total: inr(stats.cashRows), stock_value: expect.stringMatching(/^₹[\d,]+\.\d\d$/) },
    counts: { products: stats.products, parties_customers_and_suppliers: parties.total_count },
  })
  // A period of only today has to agree with Home's figures for today, though it comes from
  // another operation.
  expect(period).toMatchObject({
    sales: { amount: home.today.sales },
    cash: { net_movement: home.today.cash_daily_net_movement, closing_balance: inr(stats.cashRows) },
  })
  expect(bills.invoice_count).toBe(before.invoice_count - 1)
  expect(bills).toMatchObject({ showing: 30, total_count: bills.invoice_count })
  expect(products.items).toMatchObject([{ name: 'Tata Salt 1 kg', selling_price: '₹28.80', mrp: '₹30.00' }])
  expect(new Set(parties.items.map(({ type }: { type: string }) => type))).toEqual(new Set(['customer', 'supplier']))
  // The pattern wants at least five digits or commas before the point, so the first customer must
  // owe 1,000 or more ("1,000" is just five). That holds only if the largest balance comes first.
  expect(debtors.items[0]).toEqual({ ledger: expect.any(String), group: 'Customers', balance: expect.stringMatching(/^₹[\d,]{5,}\.\d\d$/) })
  // The stock list reaches the default limit of 40. The search leaves a single expense, so the
  // total equals its amount.
  expect([stock.showing, expenses.total_amount]).toEqual([40, expenses.items[0].amount])
  expect(expenses.items).toMatchObject([{ party: 'Sri Ganesha Electricals' }]) // typed, and none of the parties
})

test('a figure that the company’s cloud doesn’t send isn’t told as 0', () => {
  const known = { today: day, widgets: [], menu: [], help: new Map() }
  // Only one figure is given, and it is 0: that one is told as an amount, and the others as not
  // available. `daily` and `closing` are absent, as when their questions fail.
  expect(tools.get_business_summary!.tells({ stats: { total_sales: 0 } }, {}, known)).toMatchObject({
    today: { bank_daily_net_movement: 'not available' },
    overall: { total_sales: '₹0.00', capital_investment_total: 'not available', stock_value: 'not available' },
  })
  // Two trays that differ only in null or 0 as their price. Null leaves the price fields out, 0 is
  // told, and the MRP of 0 is left out for both.
  const products = [null, 0].map(price => ({ prod_name: 'Tray', prod_price: price, cp: price, mrp: 0 }))
  const tray = { name: 'Tray', type: 'purchase / raw material' }
  expect(tools.get_products!.tells({ products }, {}, known)).toHaveProperty('items', [tray, { ...tray, selling_price: '₹0.00', cost_price: '₹0.00' }])
})

test('where the company’s cloud answers without figures, none are made up', async () => {
  const { till, looks } = await opened()
  // Both answers succeed but hold no data, which is a different path from a refused call.
  for (const endpoint of ['getDailyCashBank_desk', 'getAIPeriodSummary_desk']) till.cloud.misbehave(endpoint, { status: 200, data: null }, 1)
  const dates = { fromDate: day, toDate: day }
  expect(await looks(['get_business_summary', {}], ['get_period_summary', dates])).toMatchObject([
    { today: { cash_daily_net_movement: 'not available' } },
    { error: 'Could not load figures for that period' },
  ])
  // Now there is data, but with sales alone. The missing parts must not spoil the part that came.
  till.cloud.misbehave('getAIPeriodSummary_desk', { status: 200, data: { sales: { amount: 5, count: 1 } } }, 1)
  expect(await looks(['get_period_summary', dates])).toMatchObject([{ sales: { amount: '₹5.00' }, fee_collection: 'not available' }])
  await till.cloud.books().update('prod_batch', {}, { cp: null }) // never entered
  const [{ items }] = await looks(['get_products', { search: 'tata salt' }])
  expect(items).toEqual([expect.not.objectContaining({ cost_price: expect.anything() })])
})

test('ledgers are searched by their names; customers also come as a whole group', () => {
  const ledgers = [
    { p_name: 'Own Capital', main_head: '0', categ: '0', per_amt: 5 },
    { p_name: 'Reserves', main_head: 'Capital', per_amt: 7 },
    { p_name: 'Advance from Customers', main_head: 'Current Liabilities', per_amt: 9 },
    { p_name: 'Hotel Sagar', main_head: 'Customers', per_amt: 3 },
  ]
  const found = (search: string) => (tools.get_ledger!.tells({ ledgers }, { search }, {} as never) as { items: object[] }).items
  // "Reserves" belongs to the head Capital but isn't found, as this search looks at names only.
  // "Own Capital" has "0" for both heads and so is told without a group.
  expect(found('capital')).toEqual([{ ledger: 'Own Capital', balance: '₹5.00' }])
  // The customer with 3 comes before the other ledger with 9: the group goes first, and balances
  // are compared only within it.
  expect(found('Customers')).toMatchObject([{ ledger: 'Hotel Sagar' }, { ledger: 'Advance from Customers' }])
})

test('users get only the figures that their tiles and menu show', async () => {
  const { till, looks, session } = await opened()
  await till.db.update('widget_access', { widg_id: 15 }, { stat: 0 }) // Bank
  await till.db.update('menu_access', { menu_id: 27 }, { stat: 0 }) // Ledger
  const dates = { fromDate: day, toDate: day }
  const [home, period, ledger] = await looks(['get_business_summary', {}], ['get_period_summary', dates], ['get_ledger', dates])
  const hidden = 'this user may not see it'
  // One switched-off tile hides the bank in three places: today's movement, the overall balance
  // and the period.
  expect([home.today.bank_daily_net_movement, home.overall.bank_balance_total, period.bank]).toEqual([hidden, hidden, hidden])
  expect(home.overall.cash_balance_total).toMatch(/^-?₹/)
  expect(ledger).toEqual({ error: `"Ledger": ${hidden}` })
  // When the user's tiles can't be read, the whole answer is an error. Telling the figures anyway
  // would show some that the user may not see.
  till.cloud.misbehave('getDashboardWidgets', 'refuse', 1)
  expect((await looks(['get_business_summary', {}]))[0]).toEqual({ error: expect.any(String) })
  session.checkLocalLogin = () => false
  // The wrong dates are reported even without a login, so they are checked before it.
  expect(await looks(['get_products', {}], ['get_ledger', { fromDate: day, toDate: '2020-01-01' }])).toEqual([
    { error: "No user is currently logged in, so I can't fetch that data." },
    { error: 'fromDate is after toDate.' },
  ])
})

test('questions in people’s own words lead to the right help', async () => {
  const { service, say } = await opened()
  const found: Record<string, string> = {}
  for (const [question, wanted] of Object.entries(questions)) {
    service.choosesTopics()
    service.writes('Done.')
    await say(question)
    const { messages } = service.log.at(-1)!.sent
    // The last message is the tool's answer, and the one before it is the service's own request
    // with the chosen topics.
    const { topics } = JSON.parse(messages.at(-2).tool_calls[0].function.arguments)
    // When the wanted topic is missing, the first chosen one is noted, so a failure shows where
    // the question led instead. All questions are compared at once after the loop.
    found[question] = topics.includes(wanted) ? wanted : topics[0]
  }
  expect(found).toEqual(questions)
})

test('the service is told of a tool’s failure; when the service itself fails, the user reads why', async () => {
  const { service, say, looks } = await opened()
  vi.spyOn(console, 'error').mockReturnValue()
  // A wrong call gets its own answer and doesn't stop the others of the same reply. Broken JSON is
  // taken as no arguments at all, so the ledger complains about its dates.
  expect(await looks(['delete_all', {}], ['get_ledger', '{no'], ['get_help', { topics: ['nothing'] }])).toMatchObject([
    { error: 'Unknown tool: delete_all' },
    { error: 'Dates must be in YYYY-MM-DD format.' },
    { error: 'No such help topic.' },
  ])
  const asked = service.log.length
  expect(await say('  ')).toBe('Please type a question first.')
  // A blank question is answered on the spot and never reaches the service.
  expect(service.log).toHaveLength(asked)

  // Eleven messages with the numbers 0 to 10 as content, then a null. Only 4 to 10 are sent on, as
  // text, followed by the new question; the null is dropped.
  const said = Array.from({ length: 12 }, (_, at) => (at === 11 ? null : { role: 'user', content: at }))
  service.writes(null)
  expect(await say('now', said)).toBe("Sorry, I couldn't come up with an answer for that.")
  expect(
    service.log
      .at(-1)!
      .sent.messages.slice(1)
      .map(({ content }: { content: string }) => content),
  ).toEqual([...'4567', '8', '9', '10', 'now'])

  // The service keeps asking for a tool and never writes an answer, so the assistant has to give
  // up by itself.
  for (let round = 0; round < 6; round++) service.wants(['get_help', {}])
  expect(await say('?')).toMatch(/^That request needed more steps/)
  service.goesWrong(401)
  expect(await say('?')).toMatch(/^Sorry, I couldn't reach the AI service/)
  // Works after the assistant was opened, so the key has to be looked up for each question and not
  // kept from the start.
  vi.stubEnv('OPENAI_API_KEY', '')
  expect(await say('?')).toMatch(/^The AI assistant isn't configured yet/)
})

test('tools can only read', () => {
  // Calls each `asks` without arguments and takes the operation's name from the first element of
  // each question. A new tool that asks an operation which writes makes this test fail.
  const asked = Object.values(tools).flatMap(({ asks }) => Object.values(asks?.({}) ?? {}).map(([name]) => operations[name].effect))
  expect(new Set(asked)).toEqual(new Set(['read']))
  // Words count as 0, digits are grouped the Indian way, and -0.001 rounds to zero. Its sign is
  // taken after rounding, so it doesn't become "-₹0.00".
  expect(['x', 12_345_678.456, -2789, -0.001].map(inr)).toEqual(['₹0.00', '₹1,23,45,678.46', '-₹2,789.00', '₹0.00'])
})
