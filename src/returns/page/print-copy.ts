import type { ReturnCopy } from '../../print/rules/return-note.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { RefundedProfile } from './profile.ts'

/** Prints the copy of a return. Tells the user when printing fails. `copy`: returns the copy to print. Throws when `copy` does. */
export async function printCopy({ print }: Pick<RefundedProfile, 'print'>, copy: () => Promise<ReturnCopy>) {
  const { success, error } = await ui.busy('Preparing copy...', async () => print(await copy()))
  if (!success) await ui.alert('Print Failed', error, 'error')
}
