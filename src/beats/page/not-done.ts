import { ui } from '../../toolkit/page/ui.ts'
import { incomplete } from '../../toolkit/rules/operations.ts'

/** Tells the user that something wasn't done, and why. When the server neither did nor refused it, a passing notice is enough. */
export async function notDone(message?: string) {
  if (message === incomplete) ui.toast(`Not done: ${message}`, 'error')
  else await ui.alert('Not done', message || 'Something went wrong', 'error')
}
