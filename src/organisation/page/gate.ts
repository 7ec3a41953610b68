// Asks for the company's password before a saved record is edited or deleted, where the company wants that.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'

/** Runs the action, or doesn't; answers what the action answers. */
export async function guardEditDelete<T>(action: () => T): Promise<Awaited<T> | undefined> {
  let wanted: boolean
  try {
    wanted = (await must('getSettings')).data.edit_delete_pwd_enabled === '1'
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Error', 'Unable to load settings', 'error')
    return
  }
  return !wanted || (await isGiven()) ? await action() : undefined
}

async function isGiven(): Promise<boolean> {
  const password = await ui.secret({ title: 'Enter Edit & Delete Password', missing: 'Password is required' })
  if (password === undefined) return false
  const { success, notSet } = await ask('verifyEditDeletePassword', { password })
  if (success) return true
  if (notSet) {
    await ui.alert('No password set', 'An Admin or Owner needs to create the Edit & Delete Password first, in Organisation Master.')
    return false
  }
  await ui.alert('Incorrect Password', 'Please try again.', 'error')
  return isGiven()
}

publish({ guardEditDelete })
