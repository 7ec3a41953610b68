// Makes the address for a payment by UPI, which a phone reads from the code on a bill.
import type { PrintMeta } from './document.ts'

/** Returns the address "upi://…" that pays `amount` rupees to the company. Empty when the company takes no payment by UPI. */
export const upiAddress = (bank: PrintMeta['bank'], payee: string | undefined, amount: number) =>
  bank?.upi_id_bank
    ? `upi://pay?pa=${encodeURIComponent(bank.upi_id_bank)}&pn=${encodeURIComponent(payee || bank.org_account_name || 'Merchant')}&am=${(amount || 0).toFixed(2)}&cu=INR`
    : ''
