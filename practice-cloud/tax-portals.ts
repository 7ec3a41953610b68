// Stands in for the government's portals: it checks an e-way bill or an e-invoice as they do, knows nothing but what was sent, and refuses with their codes.
// The server adds what the user can do about it.

// biome-ignore lint/suspicious/noExplicitAny: a document from outside, of which everything is in question
type Part = Record<string, any>

const list = (value: unknown): Part[] => (Array.isArray(value) ? value : [])
const cents = (amount: number) => Math.round(amount * 100)

/** The parts of a refusal in one line, as the server passes it on. */
export const refusal = (pieces: string[]) => pieces.join(' • ')

const hsnOf = (code: unknown) => {
  const digits = String(code ?? '')
  return typeof code === 'number' && digits.length % 2 === 1 ? `0${digits}` : digits // sent as a number, it has lost its 0
}
const isHsn = (code: unknown) => /^(?!00|77)\d{4}(\d\d){0,2}$/.test(hsnOf(code))
const badHsn = (items: Part[], name: string, code: string) => {
  const bad = items.filter(item => !isHsn(item[code]))
  return bad.length > 0 && `Check product HSN codes — ${bad.map(item => `${item[name]}: HSN ${item[code]}`).join(', ')}`
}

/** The types of documents that are allowed, by supply type and sub supply type. */
const together: Record<string, string> = {
  O1: 'INV BIL',
  O3: 'INV BIL',
  O4: 'CHL',
  O5: 'CHL',
  O8: 'INV BIL CHL OTH',
  O10: 'CHL',
  O11: 'CHL OTH',
  O12: 'CHL',
  I1: 'INV BIL',
  I2: 'BOE',
  I5: 'CHL',
  I8: 'INV BIL CHL OTH',
  I12: 'CHL',
}
const rates = [0, 0.1, 0.25, 1, 1.5, 3, 5, 6, 7.5, 12, 18, 28, 40]
const pin = /^[1-9]\d{5}$/
const vehicle = /^([A-Z]{2}\d{2}[A-Z]{0,3}\d{4}|(TR|TM)[A-Z0-9]{5,13})$/

type Fault = [isWrong: (sent: Part) => unknown, code: string, hint: (sent: Part) => string | false]

const wrongVehicle: Fault = [
  ({ transMode, vehicleNo }) => transMode === '1' && !vehicle.test(vehicleNo),
  'Invalid Vehicle Number Format (225)',
  () => 'Correct the vehicle number — it reads like KA01AB1234',
]

const ewayFaults: Fault[] = [
  [
    ({ supplyType, subSupplyType, docType }) => !together[`${supplyType}${subSupplyType}`]?.split(' ').includes(docType),
    'Document type does not match with transaction & Sub trans type (205)',
    () => 'Open Vehicle Details — choose supply type, sub supply type and document type that go together',
  ],
  [({ fromPincode }) => !pin.test(fromPincode), 'Invalid or Blank Supplier PIN Code (210)', ({ fromTrdName }) => `Correct the PIN code — of ${fromTrdName}`],
  [({ toPincode }) => !pin.test(toPincode), 'Invalid or Blank Consignee PIN Code (214)', ({ toTrdName }) => `Correct the PIN code — of ${toTrdName}`],
  [
    ({ itemList }) => badHsn(list(itemList), 'productName', 'hsnCode'),
    'Invalid HSN Code (216)',
    ({ itemList }) => badHsn(list(itemList), 'productName', 'hsnCode'),
  ],
  [
    ({ itemList, fromStateCode, toStateCode }) =>
      fromStateCode === toStateCode &&
      list(itemList).some(({ cgstRate, sgstRate, igstRate }) => igstRate !== 0 || cgstRate !== sgstRate || !rates.includes(cgstRate + sgstRate)),
    'Invalid Tax Rate for Intra State Transaction (218)',
    () => 'Correct the GST rate — of the products on this document',
  ],
  [
    ({ itemList, fromStateCode, toStateCode }) =>
      fromStateCode !== toStateCode && list(itemList).some(({ cgstRate, sgstRate, igstRate }) => cgstRate + sgstRate !== 0 || !rates.includes(igstRate)),
    'Invalid Tax Rate for Inter State Transaction (219)',
    () => 'Correct the GST rate — of the products on this document',
  ],
  wrongVehicle,
]

const found = (faults: Fault[], sent: Part) => {
  const wrong = faults.filter(([isWrong]) => isWrong(sent))
  return [...wrong.map(([, code]) => code), ...new Set(wrong.flatMap(([, , hint]) => hint(sent) || []))]
}

/** The faults of an e-way bill, and what to do about them. Empty: the portal takes it. */
export const ewayErrors = (sent: Part) => found(ewayFaults, sent)
export const vehicleErrors = (sent: Part) => found([wrongVehicle], sent)

export const wrongLogin = [
  'Invalid login credentials. (108)',
  'Check the login — it is the one for e-way bills and e-invoices by program, which is made on the portal',
]
export const tooLate = ['Validity period lapsed, you cannot cancel this eway bill (315)', 'Make a credit note — an e-way bill can be cancelled for 24 hours']

const near = (one: number, other: number) => Math.abs(cents(one) - cents(other)) <= 100 // the portal lets a rupee pass
const sum = (items: Part[], name: string) => items.reduce((total, item) => total + Number(item[name]), 0)

const einvoiceFaults: Fault[] = [
  [
    ({ TranDtls }) => TranDtls.SupTyp === 'B2C',
    'Invalid Supply Type (5002)',
    ({ BuyerDtls }) => `Enter the GSTIN — of ${BuyerDtls.LglNm}: only bills to registered buyers are registered`,
  ],
  [
    ({ SellerDtls, BuyerDtls, ItemList }) => Number(SellerDtls.Stcd) === Number(BuyerDtls.Pos) && list(ItemList).some(({ IgstAmt }) => IgstAmt > 0),
    'For intra-state transaction IGST amounts are not applicable, only CGST and SGST amounts are applicable (2172)',
    ({ BuyerDtls }) => `Correct the state — of ${BuyerDtls.LglNm} in Customer master`,
  ],
  [({ ItemList }) => badHsn(list(ItemList), 'PrdDesc', 'HsnCd'), 'Invalid HSN code(s) (2176)', ({ ItemList }) => badHsn(list(ItemList), 'PrdDesc', 'HsnCd')],
  [
    ({ ItemList, ValDtls }) => !near(sum(list(ItemList), 'AssAmt'), ValDtls.AssVal),
    'Taxable value of all items must be equal to total taxable value (2182)',
    () => false,
  ],
  [
    ({ ItemList, ValDtls }) => !near(sum(list(ItemList), 'TotItemVal') - ValDtls.Discount + ValDtls.OthChrg + ValDtls.RndOffAmt, ValDtls.TotInvVal),
    'Invalid total invoice value (2189)',
    () => false,
  ],
  [
    ({ ItemList }) => list(ItemList).some(({ TotAmt, Discount, AssAmt }) => !near(TotAmt - Discount, AssAmt)),
    'AssAmt value should be equal to (TotAmt - Discount) (2193)',
    () => false,
  ],
]
export const einvoiceErrors = (sent: Part) => found(einvoiceFaults, sent)
export const duplicate = ['Duplicate IRN (2150)']
