// Asks for the company's password before a saved record is changed or deleted, if the company has switched that on.
import { settingsOf } from '../../core/rules/settings.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'

/**
 * Asks for the Edit & Delete password each time, then runs `action` and returns its result. If the company has switched the password off, nobody is asked.
 * Returns undefined without running `action` when the user cancels or the settings can't be read.
 */
export async function guardEditDelete<T>(action: () => T): Promise<Awaited<T> | undefined> {
  if (typeof action !== 'function') return // scripts of add-ons call this function by name, perhaps wrongly
  return (await isAllowed()) ? await action() : undefined
}

async function isAllowed() {
  let asking = 'Unable to load settings'
  try {
    const settings = await must('getSettings', { refresh: true }) // another PC may just have switched the password on
    if (!settingsOf(settings).edit_delete_pwd_enabled) return true
    asking = 'Could not verify the password — please try again.'
    return await isGiven()
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Error', asking, 'error')
    return false
  }
}

async function isGiven(): Promise<boolean> {
  const password = await ui.secret({ title: 'Enter Edit & Delete Password', missing: 'Password is required' })
  if (password === undefined) return false
  const { success, notSet } = await must('verifyEditDeletePassword', { password })
  if (success) return true
  if (notSet) {
    await ui.alert('No password set', 'An Admin or Owner needs to create the Edit & Delete Password first, in Organisation Master.')
    return false
  }
  await ui.alert('Incorrect Password', 'Please try again.', 'error')
  return isGiven()
}
