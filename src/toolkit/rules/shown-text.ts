// How texts of a page are shown: stored amounts with commas, stored days as "10 Nov 2026".
import { months, shownClock, shownDay } from './calendar.ts'
import { groupDigits } from './inr.ts'

const storedDay = /(?<![\d\-/:.])(?:19|20)\d\d-(\d\d)-(\d\d)(?:[ T](\d\d:\d\d)(:\d\d(?:\.\d{1,6})?)?(Z|[+-]\d\d:?\d\d)?)?(?![\d\-/:])/g

function withDays(text: string) {
  return text.replace(storedDay, (stored, month: string, day: string, clock = '00:00', seconds = '', zone = '') => {
    if (!months[Number(month) - 1] || day < '01' || day > '31') return stored
    if (!/[1-9]/.test(clock + seconds)) return shownDay(stored)
    return zone ? stored : `${shownDay(stored)}, ${shownClock(clock)}`
  })
}

// An amount may be the whole text ("175300.00"), with its sign and its mark, or follow a ₹ within a longer one. Whole numbers without a mark are bill
// numbers, codes, years.
const alone = /^(\s*[+-]?\s*(?:₹|Rs\.?|INR)?\s*-?)([1-9]\d{3,}|\d{1,3}(?:,\d{3})+)(?=\.\d{1,3}\s*$)/
const afterMark = /(₹\s?-?)([1-9]\d{3,}|\d{1,3}(?:,\d{3})+)(?![\d,])/g

function withAmounts(text: string) {
  const amount = alone.test(text) ? alone : afterMark
  return text.replace(amount, (_, before: string, whole: string) => before + groupDigits(whole.replaceAll(',', '')))
}

/** The end of a text that names a file. Its days stay as they are, or nobody would find the file by its name. */
const file = /\.(xlsx?|csv|pdf|xml|json|zip|html|png)\s*$/i

/** Writes the stored amounts and days in a text as people do: "₹175300.00" → "₹1,75,300.00", "2026-11-10" → "10 Nov 2026". Null when nothing changes. */
export function shownText(text: string | null | undefined) {
  if (!text || text.length > 400 || !/\d{3}/.test(text) || file.test(text)) return null
  const dated = text.includes('-') ? withDays(text) : text
  const shown = withAmounts(dated)
  return shown === text ? null : shown
}
