// The name of a bank account.

/** Returns the name by which a bank account is chosen and shown: "Canara - 4711". Imported accounts may have no number. */
export const accountName = ({ org_bank_name, org_acc_no }: { org_bank_name: string | null; org_acc_no?: string | null }) =>
  [org_bank_name, org_acc_no].filter(Boolean).join(' - ')
