// What printing a bill must know of the company's settings.
import { type Settings, settingsOf } from '../../core/rules/settings.ts'
import { must } from '../../toolkit/page/ask.ts'
import { richText } from '../../toolkit/page/rich-text.ts'
import { ui } from '../../toolkit/page/ui.ts'

/** Nothing when they can't be read, which the user was told: the template would be another one, and the terms missing. */
export async function readSettings() {
  const settings = await must('getSettings').catch(() => null)
  if (!settings) await ui.alert('Error', 'Unable to load settings', 'error')
  return settings && settingsOf(settings)
}

const clean = async (terms: string) => (terms ? (await richText(terms)).text : '')
export const termsOf = (settings: Settings) => clean(settings.use_invoice_terms ? settings.terms_rtf : '')
/** A proforma's. */
export const quotationTermsOf = (settings: Settings) => clean(settings.use_quotation_terms ? settings.quotation_terms_rtf : '')
