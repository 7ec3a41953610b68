import { ui } from '../../toolkit/page/ui.ts'

/** Tells the user that something wasn't done, and why. */
export const notDone = (message?: string) => ui.alert('Not done', message || 'Something went wrong', 'error')
