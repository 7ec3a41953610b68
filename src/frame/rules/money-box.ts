// Tells number boxes that hold money from others. In a money box a blank means 0.

const always = /free_?qty/i
const never =
  /qty|quantity|search|filter|from|limit|page|year|phone|mobile|pin_?code|hsn|barcode|code|serial|imei|invoice_?no|bill_?no|roll|class|otp|days|month|\bmin|\bmax|_no\b|\bno\b/i
const money =
  /price|mrp|rate|disc|concession|amount|amt|charge|cess|freight|round|fee|paid|cash|bank|cost|tax|gst|free|percent|pct|margin|value|total|adjust|less|extra|packing|transport|labou?r/i

/** True when a box's name, id and label (`words`) are those of a money box. */
export const namesMoney = (words: string) => always.test(words) || (!never.test(words) && money.test(words))

/** True for a text that is 0, however it is written: "0", " 00.0". */
export const isZero = (text: string) => /^\s*0+(\.0+)?\s*$/.test(text)
