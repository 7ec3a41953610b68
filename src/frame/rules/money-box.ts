// Which number boxes hold money, where a blank means 0, by what a box calls itself.

const always = /free_?qty/i
const never =
  /qty|quantity|search|filter|from|limit|page|year|phone|mobile|pin_?code|hsn|barcode|code|serial|imei|invoice_?no|bill_?no|roll|class|otp|days|month|\bmin|\bmax|_no\b|\bno\b/i
const money =
  /price|mrp|rate|disc|concession|amount|amt|charge|cess|freight|round|fee|paid|cash|bank|cost|tax|gst|free|percent|pct|margin|value|total|adjust|less|extra|packing|transport|labou?r/i

export const namesMoney = (words: string) => always.test(words) || (!never.test(words) && money.test(words))

/** Only a zero, however it is written. */
export const isZero = (text: string) => /^\s*0+(\.0+)?\s*$/.test(text)
