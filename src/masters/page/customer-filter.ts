// The filter box of reports that shows one customer's records.
import { ask } from '../../toolkit/page/ask.ts'
import { party } from '../../toolkit/page/report-filters.ts'

export const customerFilter = (id = 'customerSearch') =>
  party({
    id,
    hint: 'All customers',
    says: 'Customer',
    find: typed => ask('getCustomersBySearch', typed),
    name: ({ cus_name }) => cus_name,
  })
