// What is left of advances must be what no document has used.
import { givenBack } from '../../src/books/advances.ts'
import { heads } from '../../src/books/heads.ts'
import { sums } from './sums.ts'

/**
 * Each branch gives a party, a head and one of two amounts: an advance of 1,000 with 400 left puts
 * 600 under kept, and documents that used 600 must match it. For employee advances cus_id holds an
 * employee's id, so the name comes from emp_mas, and grouping by head keeps a customer and an
 * employee with the same id apart.
 */
export const advances = sums({
  'advances used by': `SELECT CASE sums.per_sub_id WHEN ${heads.employeeAdvance} THEN e.emp_name ELSE c.cus_name END AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT cus_id, per_sub_id, adv_amt - rem_adv_amt AS kept, 0 AS documents FROM adv_pay WHERE del_flag = 0 UNION ALL
      SELECT cus_id, 13, 0, adv_inv_amt FROM acc_mas WHERE del_flag = 0 UNION ALL
      SELECT cus_id, 13, 0, adv_inv_amt FROM edu_acc_mas WHERE del_flag = 0 UNION ALL
      SELECT cus_id, 12, 0, adv_inv_amt FROM pur_acc_mas WHERE del_flag = 0 UNION ALL
      SELECT a.cus_id, a.per_sub_id, 0, e.adv_inv_amt FROM exp_mas e JOIN adv_pay a ON a.id = e.adv_id WHERE e.del_flag = 0 UNION ALL
      SELECT emp_id, ${heads.employeeAdvance}, 0, rfd FROM payroll WHERE del_flag = 0 UNION ALL
      SELECT cus_id, head, 0, amount FROM ${givenBack} g
    ) sums LEFT JOIN cus_mas c ON c.id = sums.cus_id LEFT JOIN emp_mas e ON e.id = sums.cus_id GROUP BY sums.cus_id, sums.per_sub_id, c.cus_name, e.emp_name`,
})
