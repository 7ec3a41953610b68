// What all pages need that speak to the GST portal: requests, error messages, and buttons that can't be pressed twice.
import { working } from '../../gst/page/return-file.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { FieldsOf, PortalWord, ReplyOf, ReturnName } from '../operations.ts'
import { refusalMarkup } from '../rules/portal.ts'
import './filing.css'

let site = ''
/** The address of the portal's own pages, to show to users. */
export const portalSite = () => site || 'the GST portal’s website'
export const nameSite = (name: string) => void (site = name)

/** The errors after which nobody knows whether the step was done. */
const silence = ['Network error', 'No response', 'No response from server']

/** A reply. `unanswered`: none came, and the step may have been done all the same. */
export type Answered<Word extends PortalWord> = ReplyOf<Word> & { unanswered?: true }
export type Portal = <Word extends PortalWord>(action: Word, fields: FieldsOf<Word>) => Promise<Answered<Word>>

/** Returns the function that does steps at the portal for a GSTIN. It never throws: an error is a reply without `success`. */
export const portalOf =
  (gstin: string, return_type?: ReturnName): Portal =>
  async (action, fields) => {
    try {
      const reply = await ask('gstFiling', { action, fields: { ...(fields as object), gstin, ...(return_type && { return_type }) } })
      if (!reply) return { success: false, message: 'No response', unanswered: true } as Answered<typeof action>
      return (!reply.success && silence.includes(reply.message ?? '') ? { ...reply, unanswered: true } : reply) as Answered<typeof action>
    } catch (error) {
      return { success: false, message: error instanceof Error ? error.message : String(error), unanswered: true } as Answered<typeof action>
    }
  }

export const showError = (reply: { message?: string; code?: string; hint?: string }, title = 'Could not complete this step') =>
  ui.alert(title, refusalMarkup(reply), 'error')

/** Does `work` while `button` shows the text `says`. A press meanwhile does nothing. */
export async function busy<T>(button: HTMLButtonElement, says: string, work: () => Promise<T>) {
  if (!button.disabled) return working(button, work, says)
}

export const showGuide = (title: string, content: Markup) => ui.form({ title, content, read: () => true, yes: 'Got it', no: '' })
