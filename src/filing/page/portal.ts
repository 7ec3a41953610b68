// What all pages need that speak to the GST portal: requests, error messages, and buttons that can't be pressed twice.
import { withBusyButton } from '../../gst/page/return-file.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { FieldsOf, PortalWord, ReplyOf, ReturnName } from '../operations.ts'
import { refusalMarkup } from '../rules/portal.ts'
import './filing.css'

let site = ''
/** Returns the address of the GST portal's own pages, to show to users. */
export const portalSite = () => site || 'the GST portal’s website'
/** Sets the address of the GST portal that users are shown. */
export const nameSite = (name: string) => void (site = name)

/** The errors after which nobody knows whether the step was done. */
const silence = ['Network error', 'No response', 'No response from server']

/** A reply. `unanswered`: none came, and the step may have been done all the same. */
export type Answered<Word extends PortalWord> = ReplyOf<Word> & { unanswered?: true }
export type Portal = <Word extends PortalWord>(action: Word, fields: FieldsOf<Word>) => Promise<Answered<Word>>

/**
 * Returns the function that does steps at the GST portal for this GSTIN. It takes a step's name and fields, and returns the reply. It never throws: after an
 * error the reply's `success` is false.
 */
export const portalOf =
  (gstin: string, return_type?: ReturnName): Portal =>
  async (action, fields) => {
    try {
      const reply = await ask('gstFiling', { action, payload: { ...(fields as object), gstin, ...(return_type && { return_type }) } })
      if (!reply) return { success: false, message: 'No response', unanswered: true } as Answered<typeof action>
      return (!reply.success && silence.includes(reply.message ?? '') ? { ...reply, unanswered: true } : reply) as Answered<typeof action>
    } catch (error) {
      return { success: false, message: error instanceof Error ? error.message : String(error), unanswered: true } as Answered<typeof action>
    }
  }

/** Shows the user why a step at the GST portal failed, with the portal's code and what he can do. */
export const showError = (reply: { message?: string; code?: string; hint?: string }, title?: string | null) =>
  ui.alert(title || 'Could not complete this step', refusalMarkup(reply), 'error')

/**
 * Runs `work` and returns its result. Meanwhile `button` is disabled and shows `text`. If the button is disabled already, nothing runs, and undefined comes
 * back.
 */
export async function unlessBusy<T>(button: HTMLButtonElement, text: string, work: () => Promise<T>) {
  if (!button.disabled) return withBusyButton(button, work, text)
}

/** Keeps blanks and hyphens out of what is pasted into the box for a PAN or an OTP: its last characters would no longer fit. */
export const pasteBare = (box: HTMLInputElement) =>
  box.addEventListener('paste', event => {
    event.preventDefault()
    document.execCommand('insertText', false, event.clipboardData!.getData('text').replace(/[\s-]/g, ''))
  })

export const showGuide = (title: string, content: Markup) => ui.form({ title, content, read: () => true, yes: 'Got it', no: '' })
