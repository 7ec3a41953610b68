// Says why a party or a school's fees weren't saved.
import { ask } from '../../toolkit/page/ask.ts'
import { whyUnsaved } from '../../toolkit/rules/operations.ts'

/** After a lost connection asks the user to look at the list before he tries again: add-ons are told only of a "Network error". Other reasons stay. */
export const lostOr = (why = '') => (why === 'Network error' ? whyUnsaved(why, { success: false }) : why)

/** Returns why the last party wasn't saved, in words for the user; empty when the server gave no reason. */
export const whyPartyUnsaved = async () => lostOr(await ask('getLastCustomerSaveMessage'))
