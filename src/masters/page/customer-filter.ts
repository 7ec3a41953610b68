// A filter for reports: a box to choose one customer or student.
import { ask } from '../../toolkit/page/ask.ts'
import { partyFilter } from '../../toolkit/page/report-filters.ts'

/** Returns a report's filter: a box, with this id, in which one customer or student is searched and chosen. */
export const customerFilter = (id = 'customerSearch', who: 'Customer' | 'Student' = 'Customer') =>
  partyFilter({
    id,
    hint: `All ${who.toLowerCase()}s`,
    says: who,
    find: typed => ask('getCustomersBySearch', typed),
    name: ({ cus_name }) => cus_name,
  })
