/*
 * Runs the given save and reports the outcome: a toast for success, an alert for failure, nothing
 * for a cancelled save.
 */
import { Unanswered } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'

/** Saves the template of a workbook, and says how it went. */
export async function sayTemplate(save: () => Promise<Accepted & { canceled?: boolean }>) {
  try {
    const { success, canceled, message } = await save()
    if (success) ui.toast('Downloaded', 'success', 'Template downloaded successfully', 1500)
    else if (!canceled) await ui.alert('Failed', message || 'Download failed', 'error')
  } catch (error) {
    // Any other error goes on to the caller.
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Failed', error.message, 'error')
  }
}
