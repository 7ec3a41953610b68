/** The `bank_ref_no` that a payment sends. Undefined: the server keeps the reference that it has. A payment without bank money sends an empty one. */
export const bankReference = (reference: string | undefined, bankAmount: number | string) =>
  reference === undefined ? undefined : Number(bankAmount) > 0 ? reference.trim() : ''
