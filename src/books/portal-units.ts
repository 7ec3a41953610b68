// The units that the GST portal knows. Whatever shops call theirs, a return names one of these.

export const uqcCodes = new Set(
  `BAG BAL BDL BKL BOU BOX BTL BUN CAN CBM CCM CMS CTN DOZ DRM GGK GMS GRS GYD KGS KLR KME LTR MLT MTR MTS NOS OTH PAC PCS PRS QTL ROL SET SQF SQM SQY TBS
   TGM THD TON TUB UGS UNT YDS`.split(/\s+/),
)

/** The names that shops have for each code. "MT" has always been metres there. */
const names: Record<string, string> = {
  KGS: 'KG KGS KILO KILOS KILOGRAM KILOGRAMS',
  GMS: 'G GM GMS GRAM GRAMS',
  LTR: 'L LT LTR LTRS LITRE LITRES LITER LITERS',
  MLT: 'ML MLT',
  MTR: 'M MT MTR MTRS METER METERS METRE METRES',
  NOS: 'NO NOS NUMBER NUMBERS',
  PCS: 'PC PCS PIECE PIECES',
  UNT: 'UNIT UNITS',
  BOX: 'BOXES',
  PAC: 'PKT PKTS PACK PACKS PACKET PACKETS',
  DOZ: 'DOZEN DOZENS',
  SET: 'SETS',
  PRS: 'PAIR PAIRS',
  ROL: 'ROLL ROLLS',
  TON: 'TONNE TONNES TONS',
  QTL: 'QUINTAL',
  BAG: 'BAGS',
  BTL: 'BOTTLE BOTTLES',
  CTN: 'CARTON CARTONS',
  SQF: 'SQFT',
  SQM: 'SQMTR',
}
const known = new Map(Object.entries(names).flatMap(([code, own]) => own.split(' ').map(name => [name, code] as const)))

/** Codes that were looked up already: a shop has a dozen units, and many thousand lines. */
const found = new Map<unknown, string>()

/** Returns the GST portal's code for a shop's unit: "Kg." → "KGS", "Box(es)" → "BOX". Unknown units are "OTH". */
export function uqcCode(unit: unknown) {
  let code = found.get(unit)
  if (code === undefined) {
    const name = String(unit ?? '')
      .toUpperCase()
      .replace(/[^A-Z]/g, '')
    code = known.get(name) ?? (uqcCodes.has(name) ? name : 'OTH')
    found.set(unit, code)
  }
  return code
}

/** True for the HSN code of a service: these begin with 99. */
export const isService = (hsn: string) => hsn.startsWith('99')
/** Returns the unit that a GST return names for goods with this HSN code: the portal's code, or for services "NA". */
export const portalUnit = (hsn: string, unit: unknown) => (isService(hsn) ? 'NA' : uqcCode(unit))
