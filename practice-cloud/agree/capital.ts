// What is left of an investment must be what the owner or lender has brought, less what was withdrawn or paid back.
import { CAPITAL, invested } from '../../src/books/documents.ts'
import { EVERY_YEAR } from '../../src/books/years.ts'
import { sums } from './sums.ts'

/** SQL: true for a company with a database of its own. Only there entries can be dated in every year. */
const isOwnDatabase = `EXISTS (SELECT 1 FROM app_settings s WHERE s.name = '${EVERY_YEAR}' AND s.value = '1')`

export const capital = sums({
  // With its own database a company keeps an owner's capital as one sum, and doesn't post what is withdrawn beyond it.
  'what is left of the money from': `SELECT MIN(investor_name) AS what, SUM(invest_amt) AS kept,
      CASE WHEN owner <> '' AND SUM(invest_amt) = 0 AND SUM(brought) < SUM(drawn) THEN 0 ELSE SUM(brought) - SUM(drawn) END AS documents FROM (
      SELECT m.id, m.investor_name, m.invest_amt, ${invested('m')} AS brought, COALESCE(w.drawn, 0) AS drawn,
        CASE WHEN m.invest_type = ${CAPITAL} AND ${isOwnDatabase} THEN LOWER(TRIM(m.investor_name)) ELSE '' END AS owner
      FROM invest_mas m LEFT JOIN (SELECT invest_own_id, SUM(amt - interest) AS drawn FROM withdrawal_mas WHERE del_flag = 0 GROUP BY invest_own_id) w
        ON w.invest_own_id = m.id WHERE m.del_flag = 0
    ) sums GROUP BY owner, CASE WHEN owner = '' THEN id ELSE 0 END`,
})
