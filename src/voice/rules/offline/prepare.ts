// Prepares a sentence that was heard on this PC: mends what was misheard, and applies what the user has corrected while speaking.
import { type Known, lineNamed } from '../known.ts'
import { fix } from './fix.ts'
import { forForm } from './form.ts'

/** The bar's own question, caught by the microphone. */
const ownVoice = /^\s*(?:(?:sorry,?\s*)?(?:please repeat|please say it again|please say that again)|sorry,?\s*didn['’]?t catch that)[\s.,!]*/i
const number = String.raw`\d+(?:\.\d+)?`
/** A price in any of its spellings: "₹40", "Rs. 40", "40 rs", "40/-". For some prices the model writes "$40". A sentence goes on behind "40 rs. by card". */
const price = /(?:₹|\$|\b[Rr][Ss]\.?)\s*(\d+(?:,\d+)*(?:\.\d+)?)(?:\s*(?:\/-|rupees?\b))?|(?<=\d)\s*(?:\/-|[Rr][Ss]\b(?:\.(?=\s*[a-z]))?)/g
const counted = 'qty|quantity|quantities|nos|pieces?|plates?'
const correction = new RegExp(
  String.raw`(\b${number}\s*(?:(?:qty|quantity|nos|pieces?|plates?)\b)?)\s*[,.]?\s*\b(?:not|(?<=[a-z,.]\s*)no)\s*${number}\s*[.!]?\s*$`,
  'i',
)
const onlySo = new RegExp(String.raw`^(.*?)[\s,.]*\bonly\s+(${number})\s*(?:${counted})?[\s.!]*$`, 'i')
const soMany = new RegExp(String.raw`^(\D*[a-z]\D*?)\s*(${number})\s*(?:qty|quantity|quantities)[\s.!]*$`, 'i')

/**
 * Mends misheard words in a sentence that this PC has heard. Applies what the user has corrected: "3 plates, not 2" → "3 plates". Returns '' when nothing was
 * said. `focused`: the id of the box with the cursor.
 */
export function prepared(said: string, known: Pick<Known, 'lines' | 'lastLine' | 'form' | 'question'>, focused?: string) {
  const text = fix(said.trim().replace(price, (_all, amount = '') => `${amount.replaceAll(',', '')} rupees`)) // so that it isn't taken for a quantity
    .trim()
    .replace(ownVoice, '')
    .trim()
  if (/^[\s.,!?]*$/.test(text)) return ''
  const meant = text
    .replace(correction, '$1')
    .replace(onlySo, (_all, name: string, count: string) => `${name} quantity ${count}`.trim())
    .replace(soMany, (all, name: string, count: string) => {
      const line = name
        .toLowerCase()
        .replace(/[^a-z0-9 ]/g, ' ')
        .trim()
      return lineNamed(line, known) === undefined ? all : `${name} quantity ${count}` // it is on the bill: not one more of it
    })
    .trim()
  return known.form ? forForm(meant, known.form, known.question ? undefined : focused) : meant // "yes" answers, and is no product's name
}
