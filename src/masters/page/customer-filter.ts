// A filter for reports: a box to choose one customer or student.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { partyFilter } from '../../toolkit/page/report-filters.ts'
import { besideName } from '../rules/party.ts'
import { toldApart } from './told-apart.ts'

/** Returns a search box above a report, for one customer or student. Its value is the id of the chosen record, or null for all. */
export const customerFilter = (who: 'Customer' | 'Student' = 'Customer') =>
  partyFilter({
    id: 'customerSearch',
    hint: `All ${who.toLowerCase()}s`,
    says: who,
    async find(typed) {
      const found = await ask('getCustomersBySearch', typed)
      return who === 'Student' ? toldApart(found, ({ id }) => id) : found
    },
    name: ({ cus_name }) => cus_name,
    beside: found => besideName(found),
  })

/**
 * Calls `load` shortly after the user has left the search box `#customerSearch` empty: the list then also has what others have entered meanwhile. His next
 * keys and presses come first, for the list as he saw it.
 */
export function whenLeftEmpty(load: () => unknown) {
  const box = the<HTMLInputElement>('#customerSearch')
  // A half-typed date counts as none, which would be all days. The list is read anyway when the date is complete, or left like this.
  const read = () => document.querySelector('.filters [type=date]:invalid') ?? load()
  // `true`: before the box empties itself of a text that is no customer, for then it reads the list itself.
  box.addEventListener('blur', () => box.value.trim() === '' && setTimeout(read, 300), true)
}
