// Asks for the company's password before a saved record is edited or deleted, where the company wants that.
import { settingsOf } from '../../core/rules/settings.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'

/** Runs the action, or doesn't; answers what the action answers. Nothing runs on a guess. */
export async function guardEditDelete<T>(action: () => T): Promise<Awaited<T> | undefined> {
  if (typeof action !== 'function') return // add-ons call it by name
  return (await isAllowed()) ? await action() : undefined
}

async function isAllowed() {
  let asking = 'Unable to load settings'
  try {
    if (!settingsOf(await must('getSettings')).edit_delete_pwd_enabled) return true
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

publish({ guardEditDelete })
