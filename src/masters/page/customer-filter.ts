// A filter for reports: a box to choose one customer or student.
import { ask } from '../../toolkit/page/ask.ts'
import { party } from '../../toolkit/page/report-filters.ts'

export const customerFilter = (id = 'customerSearch', who: 'Customer' | 'Student' = 'Customer') =>
  party({
    id,
    hint: `All ${who.toLowerCase()}s`,
    says: who,
    find: typed => ask('getCustomersBySearch', typed),
    name: ({ cus_name }) => cus_name,
  })
