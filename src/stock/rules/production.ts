import type { ProductionReportRow } from '../operations.ts'

/** The headings of a product's figures, in the production report and in its workbook. */
export const productionHeads: Record<Exclude<keyof ProductionReportRow, 'prod_name'>, string> = {
  tot_prd: 'Total Plates',
  total_plate: 'Total Remaining Plates',
  tot_sel: 'Total Plates Sale',
  tot_new_bag: 'Total Bags',
  total_bag: 'Total Remaining Bags',
  bag_usss: 'Total Bags Used',
}
