// Payment by UPI: the address that a phone reads from the code on a bill.
import type { PrintMeta } from './document.ts'

/** Empty when the company takes no payment this way. */
export const upiAddress = (bank: PrintMeta['bank'], payee: string | undefined, amount: number) =>
  bank?.upi_id_bank
    ? `upi://pay?pa=${encodeURIComponent(bank.upi_id_bank)}&pn=${encodeURIComponent(payee || bank.org_account_name || 'Merchant')}&am=${(amount || 0).toFixed(2)}&cu=INR`
    : ''
