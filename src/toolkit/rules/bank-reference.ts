/** What a payment sends as `bank_ref_no`. Absent keeps the reference that the server has; money that isn't bank money has none. */
export const bankReference = (reference: string | undefined, bankAmount: number | string) =>
  reference === undefined ? undefined : Number(bankAmount) > 0 ? reference.trim() : ''
