// Checks that a period really has nothing to report in GSTR-3B: no sales, no purchases, and no documents of suppliers.
import { html } from '../../toolkit/rules/html.ts'
import { spanOf } from '../rules/portal.ts'
import type { monthReader } from './month-reader.ts'
import type { NilFound } from './shared-steps.ts'

/**
 * Checks whether a Nil return would be right for a period. `is`: "wrong" when there are sales, purchases or documents of suppliers, "unknown" when these can't
 * be read, else "right". `says`: the reason. `label`: the period's name, such as "August 2026".
 */
export async function checkNilReturn(reader: ReturnType<typeof monthReader>, visit: { label: string; from: string; to: string }): Promise<NilFound> {
  const [sales, bought, statement] = await Promise.all([reader.sales(), reader.purchases(), reader.statement()])
  const unread = [sales, bought, statement].flatMap(part => ('why' in part ? html`<br>${part.what} could not be read: ${part.why}` : []))
  const found = [
    'any' in sales && sales.any && 'sales',
    'taxes' in bought && bought.count > 0 && `${bought.count} purchase line(s)`,
    'itc' in statement && statement.count > 0 && `${statement.count} GSTR-2B document(s)`,
  ].filter(Boolean)
  if (found.length > 0) {
    const says = html`Nivra found ${found.map(what => html`<b>${what}</b>, `)}for this ${spanOf(visit)}. A Nil return would be wrong — switch to <b>Regular</b> at the top.${unread}`
    return { is: 'wrong', says }
  }
  if (unread.length > 0) return { is: 'unknown', says: html`Nobody can say yet whether a Nil return is right. Try again.${unread}` }
  return { is: 'right', says: html`No sales, purchases or GSTR-2B documents found for <b>${visit.label}</b>. A Nil return looks right.` }
}
