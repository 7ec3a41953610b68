// The file name of a supplier's uploaded invoice.
const endings: Record<string, string> = { 'image/jpeg': 'jpg', 'image/jpg': 'jpg', 'image/png': 'png', 'image/webp': 'webp', 'application/pdf': 'pdf' }

/** Returns the file name for a supplier's uploaded invoice: "Supplier-Invoice-A_17.pdf". `type`: the file's MIME type. */
export const supplierPaperName = ({ id, inv_num }: { id: number; inv_num: string | null }, type: string) =>
  `Supplier-Invoice-${(inv_num || `purchase-${id}`).replace(/[\\/:*?"<>|\s]+/g, '_')}.${endings[type] ?? 'bin'}`
