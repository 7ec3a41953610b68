// How a bank account is called where it is chosen or shown.

/** "Canara - 4711"; books of other programs may know the bank alone. */
export const accountName = ({ org_bank_name, org_acc_no }: { org_bank_name: string | null; org_acc_no?: string | null }) =>
  [org_bank_name, org_acc_no].filter(Boolean).join(' - ')
