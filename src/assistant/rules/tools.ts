// Lists what the assistant may look up. Each row is a tool: its description for the AI service, the operations that it asks, and the figures that it makes of
// their answers. These are ready to be read out, so the service never adds anything up.

import type { MenuAccessRow } from '../../core/operations.ts'
import type { WidgetAccessRow } from '../../frame/operations.ts'
import { isAllowedTile } from '../../frame/rules/menu-access.ts'
import { openPages } from '../../frame/rules/open-pages.ts'
import { tilesWith } from '../../frame/rules/tiles.ts'
import type { operations } from '../../operations.ts'
import { type Day, indiaDay, looksLikeDay } from '../../toolkit/rules/calendar.ts'
import { money, roundMoney, roundQuantity } from '../../toolkit/rules/inr.ts'
import type { AnswerOf, ArgsOf } from '../../toolkit/rules/operations.ts'
import { type ScreenName, screens } from '../../toolkit/rules/screens.ts'
import { paidTo } from '../../vouchers/rules/expense.ts'
import { type Section, topicsOf } from './knowledge.ts'

/**
 * Only types are taken from the operations here, so this module doesn't load their code when it
 * runs.
 */
type Operations = typeof operations
/**
 * A union with one tuple per operation, so the compiler checks the arguments against the very
 * operation that the first element names. A plain pair of "some name" and "some arguments" would
 * let them be mixed up.
 */
type Question = { [Name in keyof Operations]: readonly [name: Name, args?: ArgsOf<Operations[Name]>] }[keyof Operations]
/** The answers to a tool's questions. The first is always there: without it the tool fails. */
type Answers<Asks extends Record<string, Question>> = { [Key in keyof Asks]: AnswerOf<Operations[Asks[Key][0]]> | undefined }

/** The arguments from the AI service, which may be anything. */
export type Given = Record<string, unknown>
/**
 * What a tool may use besides the answers. `widgets` hides single figures, `menu` and `widgets`
 * together decide which screens are open, and `help` is read by get_help alone.
 */
export interface Known {
  today: Day
  widgets: WidgetAccessRow[]
  menu: MenuAccessRow[]
  help: Map<string, Section>
}
/**
 * The loose form in which all rows are stored. `asks` names the questions, their answers come back
 * under the same keys, and `tells` turns them into the object for the service. The typed form that
 * rows are written in is that of `tool` below.
 */
export interface Tool {
  description: string
  parameters: Record<string, object>
  required?: string[]
  /** The screen that shows the same. Users who may not open it get no answer. */
  shownOn?: ScreenName
  /** True when the tool is for a period, from `fromDate` to `toDate`. */
  isDated?: true
  /** The error when the first question fails without a message. */
  otherwise?: string
  /**
   * Has to cope with missing arguments, since `given` may be anything: a test calls it with an
   * empty object for each tool. The key order matters, because the first question is the one that
   * the tool can't do without.
   */
  asks?(given: Given): Record<string, Question>
  tells(answers: Record<string, unknown>, given: Given, known: Known): object
}
/**
 * Does nothing at run time but cast. The `const` type parameter keeps the operation names as
 * literals, so that `tells` sees the exact answer type of each question. The cast is needed
 * because a `tells` with such narrow answers doesn't fit the loose one of Tool.
 */
const tool = <const Asks extends Record<string, Question>>(
  row: Omit<Tool, 'asks' | 'tells'> & { asks(given: Given): Asks; tells(answers: Answers<Asks>, given: Given, known: Known): object },
) => row as unknown as Tool

/**
 * Turns null, an empty string, words and infinite values into 0. The difference between "no
 * figure" and 0 is lost here, so callers that must keep it test for null before they call this.
 */
const num = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0)
/** Returns the amount as "₹6,12,923.00" or "-₹2,789.00". */
export const inr = (value: unknown) => `${roundMoney(num(value)) < 0 ? '-' : ''}₹${money(Math.abs(num(value)))}`
/**
 * Null and undefined become an empty string, while 0 stays "0".
 */
const text = (value: unknown) => String(value ?? '')
/**
 * Ignores case and the spaces around the search. Each text is searched on its own, so words that
 * are spread over a name and a brand aren't found together. A blank search matches every row that
 * has at least one text.
 */
const says = (search: unknown, ...texts: unknown[]) => {
  const wanted = text(search).trim().toLowerCase()
  return texts.some(part => text(part).toLowerCase().includes(wanted))
}
/** Returns the fields that have a value. */
const filled = (item: Record<string, unknown>) => Object.fromEntries(Object.entries(item).filter(([, value]) => value != null && value !== ''))
/**
 * `total_count` is taken before the list is shortened, so the service can tell that there is more
 * than it was shown: 55 rows give total_count 55 and showing 40. Empty fields are left out of each
 * item, but a 0 stays.
 */
const cut = (items: Record<string, unknown>[], most = 40) => ({
  total_count: items.length,
  showing: Math.min(items.length, most),
  items: items.slice(0, most).map(filled),
})
/** The groups of ledgers that are told as a whole when they are searched for. */
const wholeGroups = ['customers', 'suppliers', 'employees']
/**
 * Also the arguments of getAIPeriodSummary, so the two names must remain `from` and `to`.
 */
const period = (given: Given) => ({ from: text(given.fromDate), to: text(given.toDate) })

/**
 * Three different reasons for a missing figure: this one is about the user's rights, `unknown` is
 * for a value that didn't come, and `unread` is an error for the whole period.
 */
export const hidden = 'this user may not see it'
const unknown = 'not available'
const unread = 'Could not load figures for that period'
/**
 * A figure that no tile shows has no widget number and counts as visible. A field name that is
 * misspelt in `summary` would therefore never be hidden.
 */
const seesTile = ({ widgets }: Known, widget: number | undefined) => widget === undefined || isAllowedTile(widget, widgets)

/** Names Home's figures for the assistant. A user gets those whose tile they see. */
const summary: Record<'today' | 'overall' | 'counts', Record<string, string>> = {
  today: {
    sales: 'daily_sales',
    purchase: 'total_daily_purchase_amt',
    expenses: 'daily_expense',
    other_income: 'daily_otherincome',
    fee_collection: 'daily_fees',
    cash_daily_net_movement: 'dailyCash',
    bank_daily_net_movement: 'dailyBank',
  },
  overall: {
    total_sales: 'total_sales',
    total_purchase: 'total_purchase_amt',
    total_expenses: 'expenses',
    total_other_income: 'total_otherincome',
    total_fee_collection: 'total_fees',
    cash_balance_total: 'cashRows',
    bank_balance_total: 'bankRows',
    amount_pending_from_customers: 'debtamt',
    payment_pending_creditors: 'credamt',
    payment_pending_outstanding: 'outstandingamt',
    advance_received_remaining: 'adv_received_rem',
    advance_paid_remaining: 'adv_paid_rem',
    capital_investment_total: 'invest',
    withdrawal_total: 'withdrawal',
    stock_value: 'stock',
  },
  counts: { parties_customers_and_suppliers: 'customers', products: 'products', employees: 'empCnt', students: 'stud' },
}
/**
 * Only the first tile with the field counts, should several show it. Undefined when there is none.
 */
const tileOf = (field: string) => tilesWith(field)[0]?.widget

const day = (description: string) => ({ type: 'string', description: `${description}, YYYY-MM-DD` })
const dates = { fromDate: day('Start date'), toDate: day('End date; the same as fromDate for a single day') }
/**
 * An object with one property, to be spread among other parameters. No tool lists `search` as
 * required, so each `tells` has to work without it.
 */
const search = (description: string) => ({ search: { type: 'string', description: `Optional: ${description}, or a part of one` } })

/**
 * The key is the name by which the service calls the tool. All rows go through `tool` except
 * get_help, which asks no operation and has no answers to type.
 */
export const tools: Record<string, Tool> = {
  get_business_summary: tool({
    description:
      'Exactly the figures of the Home dashboard: today\'s (sales, purchase, expenses, other income, fees, net movement of cash and bank) and overall ones (total sales, purchase and expenses, cash balance, bank balance, amount pending from customers, payments pending, advances, stock value, counts). For questions about "today" and "total" or "overall".',
    parameters: {},
    otherwise: 'Could not load dashboard figures',
    // `stats` comes first and so is required. The other two may fail without spoiling the rest:
    // their figures are then told as not available.
    asks: () => ({ stats: ['getDashboardStats'], daily: ['knownDailyCashBank'], closing: ['getClosingStock'] }),
    // The stats are spread first because later keys replace earlier ones. `customers` is
    // overwritten with customers plus suppliers, so 40 and 12 are told as 52 parties.
    tells({ stats, daily, closing }, _given, known) {
      const figures: Record<string, unknown> = {
        ...stats,
        dailyCash: daily?.dailyCash,
        dailyBank: daily?.dailyBank,
        stock: closing?.stock,
        customers: num(stats!.customers) + num(stats!.suppliers),
      }
      // Rights are checked before the value, so a user without the tile doesn't even learn whether
      // there is a figure. Only null and undefined become "not available"; a real 0 goes through
      // `form` and is told as "₹0.00".
      const group = (name: keyof typeof summary, form: (value: unknown) => unknown) =>
        Object.fromEntries(
          Object.entries(summary[name]).map(([told, field]) => [
            told,
            !seesTile(known, tileOf(field)) ? hidden : figures[field] == null ? unknown : form(figures[field]),
          ]),
        )
      return {
        as_of_date: known.today,
        today: group('today', inr),
        overall: group('overall', inr),
        counts: group('counts', num),
        note: "The today figures hold only today's entries; the daily cash and bank figures are today's net movement (in minus out), while the cash and bank totals are full balances; the overall figures cover all entries.",
      }
    },
  }),

  get_period_summary: tool({
    description:
      'Totals for any date or range: sales, purchases, expenses, other income and fees (amount and count), and for cash and bank the opening balance, money in, money out, net movement and closing balance. For yesterday, a given date, this week, month or year, last month, or between two dates.',
    parameters: dates,
    required: ['fromDate', 'toDate'],
    isDated: true,
    otherwise: unread,
    asks: given => ({ sums: ['getAIPeriodSummary', period(given)] }),
    tells({ sums }, _given, known) {
      // The operation may succeed and still bring no data. Without this line the destructuring
      // below would throw on null.
      if (!sums) return { error: unread }
      const { from, to, sales, purchases, expenses, other_income, fees, cash, bank } = sums
      // The field serves only to find the tile, not to read a value. These are the same fields as
      // in `summary`, so a tile that is hidden on Home hides the matching part of the period too.
      const told = <Part>(field: string, part: Part, form: (part: Part) => object) => (!seesTile(known, tileOf(field)) ? hidden : part ? form(part) : unknown) // some servers have no fees
      const total = ({ amount, count }: typeof sales) => ({ amount: inr(amount), entries: num(count) })
      // `in` is a reserved word and can't be a variable name, hence the renaming. The new names
      // are also the ones that the service reads, so they should explain themselves.
      const moved = ({ opening_balance, in: money_in, out: money_out, net: net_movement, closing_balance }: typeof cash) =>
        Object.fromEntries(Object.entries({ opening_balance, money_in, money_out, net_movement, closing_balance }).map(([name, value]) => [name, inr(value)]))
      return {
        from,
        to,
        sales: told('daily_sales', sales, total),
        purchases: told('total_daily_purchase_amt', purchases, total),
        expenses: told('daily_expense', expenses, total),
        other_income: told('daily_otherincome', other_income, total),
        fee_collection: told('daily_fees', fees, total),
        cash: told('cashRows', cash, moved),
        bank: told('bankRows', bank, moved),
      }
    },
  }),

  get_products: tool({
    description: 'Products with selling price, purchase or cost price, MRP, HSN, UOM, GST and barcode, optionally filtered.',
    parameters: search('product name, brand, model or barcode'),
    shownOn: 'product',
    otherwise: 'Could not load products',
    asks: () => ({ products: ['knownProducts'] }),
    // A price of null becomes undefined and `cut` then drops the field, while a price of 0 is told
    // as "₹0.00". An MRP of 0 is treated as not entered and is dropped.
    tells: ({ products }, { search }) =>
      cut(
        products!
          .filter(row => !search || says(search, row.prod_name, row.brand_name, row.model_name, row.variant, row.barcode))
          .map(row => ({
            name: row.prod_name,
            brand: row.brand_name,
            model: row.model_name,
            variant: row.variant,
            type: row.prod_cat === 0 ? 'sales product' : 'purchase / raw material',
            hsn: row.hsn_code,
            uom: row.uom,
            gst: row.tax_name,
            selling_price: row.prod_price === null ? undefined : inr(row.prod_price),
            cost_price: row.cp === null ? undefined : inr(row.cp),
            mrp: num(row.mrp) ? inr(row.mrp) : undefined,
            barcode: row.barcode,
          })),
      ),
  }),

  get_product_stock: tool({
    description: 'Current stock per product, closing quantity and closing value, the same as the Stock Report.',
    parameters: search('product name'),
    shownOn: 'stock_report',
    otherwise: 'Could not load the stock',
    // Nothing of the given arguments goes into the question. The whole report is fetched and the
    // search works on the answer.
    asks: () => ({ stock: ['getStockReport', { prod_id: null, loc: 'all', from: '', to: '' }] }),
    // The quantity stays a number, while the value becomes finished text with the currency sign.
    // Filtering comes before `cut`, so total_count is the number of matches and not of all
    // products.
    tells: ({ stock }, { search }) =>
      cut(
        stock!
          .filter(({ name }) => !search || says(search, name))
          .map(({ name: product, uom, loose_stat, loose_count, sales_uom_name, closing_qty, closing_amt }) => ({
            product,
            uom: loose_stat === 1 && loose_count > 0 ? sales_uom_name || 'Pcs' : uom, // loose goods are counted in pieces
            closing_qty: roundQuantity(num(closing_qty)),
            closing_value: inr(closing_amt),
          })),
      ),
  }),

  get_customers: tool({
    description: 'Customers and/or suppliers with phone, GST number, city, state and address. Always pass type.',
    parameters: {
      type: { type: 'string', enum: ['customer', 'supplier', 'all'], description: 'Which parties to return; "customer" when omitted' },
      ...search('name, phone or GST number'),
    },
    shownOn: 'customer',
    otherwise: 'Could not load customers',
    asks: () => ({ parties: ['getCustomers'] }),
    tells({ parties }, { type, search }) {
      // A missing type counts as "customer" and gives [0]. "all" is not a key of the table, so it
      // falls through to both categories.
      const categories = { customer: [0], supplier: [1] }[text(type || 'customer')] ?? [0, 1]
      return cut(
        parties!
          .filter(row => categories.includes(row.cus_cat) && (!search || says(search, row.cus_name, row.cus_phone, row.gst_num)))
          .map(row => ({
            name: row.cus_name,
            type: row.cus_cat === 1 ? 'supplier' : 'customer',
            phone: row.cus_phone,
            gst_number: row.gst_num,
            email: row.cus_email,
            city: row.cus_city,
            state: row.state_name,
            address: row.cus_addr,
          })),
      )
    },
  }),

  get_invoice_report: tool({
    description: "Sales invoices of a date range, the same as the Sales Report's normal bills, with the total amount and the count already calculated.",
    parameters: { ...dates, customerName: { type: 'string', description: 'Optional: customer name, or a part of one' } },
    required: ['fromDate', 'toDate'],
    shownOn: 'invoiceReport',
    isDated: true,
    otherwise: 'Could not load invoices',
    asks: ({ fromDate, toDate }) => ({ bills: ['getInvoiceReport', { fromDate: text(fromDate), toDate: text(toDate) }] }),
    // Taking `customerName` out leaves the dates in `given`, which `period` then echoes so that
    // the service can name the range it tells about.
    tells({ bills }, { customerName, ...given }) {
      // Deleted bills are dropped before anything is counted or summed. The name is looked for in
      // both the party and the walk-in name, as a bill may carry its customer in either.
      const rows = bills!.filter(row => row.del_flag === 0 && (!customerName || says(customerName, row.cus_name, row.walkin_name)))
      // Count and total are made of all rows, and only the list is cut to 30. With 45 bills the
      // total covers 45, so the service must not add up the items that it sees.
      return {
        ...period(given),
        invoice_count: rows.length,
        total_amount: inr(rows.reduce((sum, row) => sum + num(row.grand_tot_amt), 0)),
        ...cut(
          rows.map(row => ({
            invoice_no: row.inv_num,
            date: row.inv_date,
            customer: row.walkin_name || row.cus_name,
            amount: inr(row.grand_tot_amt),
          })),
          30,
        ),
      }
    },
  }),

  get_expenses: tool({
    description: 'Expense entries of a date range with the total already calculated.',
    parameters: { ...dates, ...search('expense name or party name') },
    required: ['fromDate', 'toDate'],
    shownOn: 'expense',
    isDated: true,
    otherwise: 'Could not load expenses',
    // This operation spells its arguments with underscores, unlike the other dated ones.
    asks: ({ fromDate, toDate }) => ({ expenses: ['getExpenses', { from_date: text(fromDate), to_date: text(toDate) }] }),
    tells({ expenses }, { search, ...given }) {
      // The party may stand in any of several fields, so all of them are searched along with the
      // description.
      const rows = expenses!.filter(row => !search || says(search, row.exp_descr, row.party_name, row.exp_cus_name, row.cus_name))
      return {
        ...period(given),
        entry_count: rows.length,
        total_amount: inr(rows.reduce((sum, row) => sum + num(row.exp_amt), 0)),
        ...cut(
          rows.map(row => ({ date: indiaDay(row.exp_date), expense: row.exp_descr, party: paidTo(row), amount: inr(row.exp_amt) })),
          30,
        ),
      }
    },
  }),

  get_ledger: tool({
    description:
      "Ledger (account) balances at the end of a date range, the same as Ledger Account and Trial Balance, optionally filtered by a ledger's name (a customer, a supplier, cash, bank, an expense head). Search for Customers, Suppliers or Employees to get all of these, the largest balance first. Above 0, a customer owes it to the company, and the company owes it to a supplier or an employee.",
    parameters: { ...dates, ...search('ledger name') },
    required: ['fromDate', 'toDate'],
    shownOn: 'ledger_account',
    isDated: true,
    otherwise: 'Could not load ledger',
    asks: ({ fromDate, toDate }) => ({ ledgers: ['getLedgerBalance', { fromDate: text(fromDate), toDate: text(toDate), own: false, balances: true }] }),
    tells({ ledgers }, { search, ...given }) {
      // Rows without a name can't be told or searched, so they go first, even when there is no
      // search.
      const named = ledgers!.filter(({ p_name }) => p_name)
      const wanted = text(search).trim().toLowerCase()
      // Only a search that is exactly one of the whole groups, apart from case and outer spaces,
      // picks ledgers by their head. "customer" or "capital" leaves this empty and is looked for
      // in the names alone.
      const group = wholeGroups.includes(wanted) ? named.filter(({ main_head }) => text(main_head).toLowerCase() === wanted) : []
      // Leaves out what the group already has, so that a ledger in the customers' group with
      // "customers" in its name isn't told twice.
      const others = named.filter(row => !group.includes(row) && (!search || says(search, row.p_name)))
      // The group goes first, with the largest balance on top, so what `cut` drops after 40 rows
      // are the smaller ones. Negative balances come last. `toSorted` returns a copy. Other rows
      // keep the order of the answer.
      const rows = [...group.toSorted((a, b) => num(b.per_amt) - num(a.per_amt)), ...others]
      // Some ledgers have the text "0" for a head, which is truthy and so is ruled out by name.
      // When neither head is usable the group is undefined and `cut` leaves it out.
      return {
        ...period(given),
        ...cut(rows.map(row => ({ ledger: row.p_name, group: [row.main_head, row.categ].find(head => head && head !== '0'), balance: inr(row.per_amt) }))),
      }
    },
  }),

  get_help: {
    description:
      'The official Nivra help text (exact menu paths, buttons, fields, shortcuts, settings and workflows) for one to three topic ids. Call it before you answer any how-to, where-is, settings or workflow question.',
    parameters: {
      topics: {
        type: 'array',
        items: { type: 'string' },
        description: 'One to three topic ids from the topic list of the instructions, such as ["expense"], or ["settings", "settings-gst"]',
      },
    },
    required: ['topics'],
    // The topics are passed on just as the service gave them, so `topicsOf` has to deal with wrong
    // ones.
    tells: (_answers, { topics }, { help }) => topicsOf(help, topics),
  },
}

/**
 * The form in which the service is told of the tools. `shownOn`, `isDated` and `otherwise` are
 * left out, as they are for this side only. The schema is no guarantee of what comes back, which
 * is why `Given` holds unknown values.
 */
export const toolDefinitions = Object.entries(tools).map(([name, { description, parameters, required = [] }]) => ({
  type: 'function',
  function: { name, description, parameters: { type: 'object', properties: parameters, required, additionalProperties: false } },
}))

/** Returns what is wrong with the dates that were given for a tool; undefined when they are right. */
export function whyWrongDates({ isDated }: Tool, given: Given) {
  if (!isDated) return
  // Must come before the comparison below, which makes sense only for two texts of this form.
  if (!looksLikeDay(given.fromDate) || !looksLikeDay(given.toDate)) return 'Dates must be in YYYY-MM-DD format.'
  // Year, month and day stand in that order with leading zeros, so comparing the texts compares
  // the dates: "2024-03-09" is before "2024-03-10". Equal dates pass and mean a single day.
  if (given.fromDate > given.toDate) return 'fromDate is after toDate.'
}
/** Returns the error when the user may not open the screen that shows the same as this tool; undefined when that is allowed. */
export function whyHidden({ shownOn }: Tool, { menu, widgets: tiles }: Known) {
  // Tools without `shownOn` always pass. The summaries among them hide figure by figure instead,
  // through `seesTile`. The message starts with the screen's title, as in "Ledger": this user may
  // not see it.
  if (shownOn && !openPages({ user_type: 0 }, { menu, tiles }).has(shownOn)) return `"${screens[shownOn].title}": ${hidden}`
}
