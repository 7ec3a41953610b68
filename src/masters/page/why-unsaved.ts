// Says why a party wasn't saved.
import { ask } from '../../toolkit/page/ask.ts'
import { whyUnsaved } from '../../toolkit/rules/operations.ts'

/**
 * Returns why the last party wasn't saved, in words for the user; empty when the server gave no reason. After a lost connection the user is asked to look at the
 * list before he tries again.
 */
export async function whyPartyUnsaved() {
  const why = await ask('getLastCustomerSaveMessage')
  return why === 'Network error' ? whyUnsaved(why, { success: false }) : why
}
