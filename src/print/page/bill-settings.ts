// Reads the company's settings that a printed bill needs.
import { type Settings, settingsOf } from '../../core/rules/settings.ts'
import { must } from '../../toolkit/page/ask.ts'
import { richText } from '../../toolkit/page/rich-text.ts'
import { ui } from '../../toolkit/page/ui.ts'

/** Returns the company's settings. When they can't be read, tells the user and returns null. */
export async function readSettings() {
  const settings = await must('getSettings').catch(() => null)
  if (!settings) await ui.alert('Error', 'Unable to load settings', 'error')
  return settings && settingsOf(settings)
}

const clean = async (terms: string) => (terms ? (await richText(terms)).text : '')
/** Returns the terms below a sales bill, as rich text that was made safe; empty when the company prints none. */
export const termsOf = (settings: Settings) => clean(settings.use_invoice_terms ? settings.terms_rtf : '')
/** Returns the terms below a proforma, as rich text that was made safe; empty when the company prints none. */
export const quotationTermsOf = (settings: Settings) => clean(settings.use_quotation_terms ? settings.quotation_terms_rtf : '')
