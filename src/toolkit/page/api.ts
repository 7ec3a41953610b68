// `api`, by which pages of earlier versions ask the host. No page of today loads this script: a window that needs `api` runs it before the page's own.
import { ask } from './ask.ts'

type Packed = (...given: unknown[]) => unknown
const nothing: Packed = () => undefined
const asItIs: Packed = given => given

/** The function's name, the operation, and what is sent of its arguments. */
const rows: [name: string, operation: string, sends: Packed][] = [
  ['login', 'login', (username, password) => ({ username, password })],
  ['checkSession', 'check-session', nothing],
  ['logout', 'logout', asItIs],
  ['getCurrentUser', 'getCurrentUser', nothing],
  ['getProducts', 'getProducts', nothing],
  ['addProduct', 'addProduct', asItIs],
  ['updateProduct', 'updateProduct', asItIs],
  ['deleteProduct', 'deleteProduct', asItIs],
  ['checkProductExist', 'checkProductExist', (prod_name, id = null) => ({ prod_name, id })],
  ['getCustomers', 'getCustomers', nothing],
  ['addCustomer', 'addCustomer', asItIs],
  ['updateCustomer', 'updateCustomer', asItIs],
  ['deleteCustomer', 'deleteCustomer', asItIs],
  ['getBillingData', 'getBillingData', nothing],
  ['getCustomerDetails', 'getCustomerDetails', customerId => ({ customerId })],
  ['generateInvoice', 'generate-invoice', asItIs],
  ['getlastinvoicenumber', 'getlastinvoicenumber', nothing],
  ['printinvoice', 'print-invoice', asItIs],
  ['renderprint', 'render-print', asItIs],
  ['printdc', 'print-dc', asItIs],
  ['renderprintnew', 'render-print-new', asItIs],
  ['getDashboardStats', 'getDashboardStats', nothing],
  ['getExpenses', 'getExpenses', nothing],
  ['addExpense', 'addExpense', asItIs],
  ['updateExpense', 'updateExpense', asItIs],
  ['deleteExpense', 'deleteExpense', asItIs],
  ['getInvoiceReport', 'getInvoiceReport', asItIs],
  ['getWalkinContacts', 'getWalkinContacts', nothing],
  ['adddc', 'add-dc', asItIs],
]

const askHost = ask as (operation: string, args: unknown) => Promise<unknown>

/** Asks the host. Some rows name operations that it doesn't have: those throw. Whatever else it refuses is an ordinary answer. */
async function replyTo(operation: string, args: unknown) {
  const reply = await askHost(operation, args)
  if ((reply as { message?: string } | null)?.message === 'Unknown operation') throw new Error(`No handler registered for '${operation}'`)
  return reply
}

Object.assign(globalThis, {
  api: Object.fromEntries(rows.map(([name, operation, sends]) => [name, (...given: unknown[]) => replyTo(operation, sends(...given))])),
})
