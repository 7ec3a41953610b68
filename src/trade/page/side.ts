// What a kind of document answers about itself. Its screen hands these answers over; everything else is the same for bills, purchases and orders.
import type { Party, Product } from '../../masters/operations.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import type {
  AssetItem,
  BillToSave,
  Catalogue,
  OldInvoiceDetails,
  OpenAdvance,
  PartyCard,
  PaymentAnswer,
  SalePayment,
  SaveAnswer,
  SavedBill,
} from '../operations.ts'
import type { Held } from '../rules/balance-deltas.ts'
import type { BillState } from '../rules/bill-state.ts'
import type { BillingItem, Pricing } from '../rules/line.ts'
import type { Joins, LineOrder } from '../rules/lines.ts'
import type { Money } from '../rules/money.ts'
import type { billFromSaved } from '../rules/saved-bill.ts'
import type { Bill, BillFacts } from './bill.ts'
import type { Face } from './bill-actions.ts'
import type { Column } from './line-columns.ts'
import type { MissingWords } from './missing.ts'
import type { Finish } from './payment-buttons.ts'
import type { Due } from './payment-popup.ts'

export interface Side<Own extends object, Sent, Saved extends SavedBill = SavedBill> {
  words: Words
  /** The document is for what the company buys: its parties are suppliers. */
  buys?: true
  /** A school bills fees with the document: to students, always without GST in the price, one of each thing. Its papers are worded for parents. */
  fees?: true
  /** The screens where a document is made, and where saved ones are listed. */
  screen: ScreenName
  list?: ScreenName
  /** The page's words and looks, where it can be several things. */
  face?(now: BillState & Own): Face

  /** `own`: the fields that only this kind has, as in a new document. `withParty`: what another party changes in them. */
  own: Own
  withParty(party: Party, now: BillState & Own): Partial<Own>
  /** The fields that tie a document to others, as a copy has them: to none. */
  alone?: Partial<Own>

  catalogue: {
    /** Returns this PC's copy at once. `fresh` is called with the server's catalogue, unless `wanted` resolves to false. */
    first(day: string, fresh: (catalogue: Catalogue) => void, wanted?: Promise<boolean>): Promise<Catalogue>
    /** Reads the server's catalogue, which becomes this PC's copy: after a product was entered on the way. */
    fresh(day: string): Promise<Catalogue>
    /** Reads one product as the catalogue lists it, where the server tells that; null when it can't be read. */
    product?(id: number): Promise<Product | null>
    /** The fixed assets that can be traded on a day, where the page has a switch for them. */
    assets?(day: string): Promise<AssetItem[]>
    /** Returns how to read another catalogue, when a change of the document needs it. */
    again?(now: BillState, before: BillState): (() => Promise<Catalogue>) | undefined
    /** The catalogue says what is in stock. */
    hasStock: boolean
  }
  /** The party's card tells whether the tax is IGST; those of purchases always do. */
  cardHasState?: true
  /** The list of parties has their phone numbers: "Ganesh Stores (9845012345)". */
  listsPhones?: true
  /** How many rows the list of parties has at most; all that fit without it. */
  mostParties?: number
  /** Reads the party's card; undefined for a party that has none. */
  card(party: Party): Promise<PartyCard | null> | undefined

  /** Returns how this document prices its lines. */
  pricing(now: BillState & Own, facts: BillFacts): Pricing
  columns(bill: Bill): Column[]
  /** Returns a line that an add-on has written, with its price in `prod_price` and no field missing. Without it lines are taken as they are. */
  written?(line: BillingItem): BillingItem
  /** Products entered on the way may bring their quantity, when the company wants that. */
  buysAtOnce?: true
  /** What happens when a product is added that the document already has. */
  joins: Joins
  order: LineOrder
  /** The total discount includes that of the lines. */
  showsLineDiscounts: boolean
  latestDay: 'today' | 'year'
  /** Whether prices contain GST can't be switched: a badge with this id shows it. */
  priceBadge?: string
  /** Who gives it its number. */
  number: 'server' | 'typed'
  /** Shows the number that a new document is expected to get. */
  previewNumber?(bill: Bill<Own, Sent>): void
  /** Goods must be in stock to get onto a line, when the company wants that. `always`: the user can't skip the check. */
  checksStock: boolean | 'always'
  /**
   * Returns the godown that the document's goods leave, or the saved bill that knows it. Otherwise that is the user's own place. `exclude_so_id`: the saved order
   * whose reserved goods count as in stock.
   */
  keptAt?(now: BillState): { godown_id?: number; bill_mas_id?: number; exclude_so_id?: number }

  /** Returns the record that is sent to save the document. */
  record(bill: Bill<Own, Sent>): Sent
  save(bill: BillToSave<Sent>): Promise<SaveAnswer>
  /** `read` gets a saved document from the server; `fromSaved` returns what the page shows of it. */
  read(id: number): Promise<Saved | null>
  fromSaved(saved: Saved, bill: Pick<Bill, 'catalogue' | 'facts' | 'now'>): ReturnType<typeof billFromSaved> & Pick<BillState, 'held'> & Own

  /** Missing for a document that isn't paid, such as an order. */
  payments?: Payments
}

/** How a document is paid on its page. */
export interface Payments {
  money: Money
  settled(id: number): Promise<OldInvoiceDetails>
  /** Reads the party's open advances; throws when that fails. */
  advances(due: Due): Promise<OpenAdvance[]>
  /** What the party owes on older documents that money beyond this one clears. */
  owed(due: Due): Promise<number>
  save(payment: SalePayment): Promise<PaymentAnswer>
  /** True when the company can't claim the tax back: it is part of the goods' cost then, and no tax is booked. */
  bearsTax?(bill: Pick<Bill, 'now' | 'facts'>, old: OldInvoiceDetails | null): boolean
  /** Returns what the document adds to each block of fixed assets, where that isn't the sum of its lines. */
  blocks?(bill: Bill): Held
  /** The popup's main button. */
  finish: Finish
}

/** The page's words for the document and its party, with a capital as at the start of a sentence: "Bill", "Customer". */
export interface Words {
  title: string
  document: string
  documents: string
  party: string
  /** The words on the button that saves a new document, and one that was saved before. */
  save: string
  update: string
  /** Shown while the document is being saved. */
  saving?: string
  /** Returns what the page says once the document is saved. */
  saved(number: string, wasSaved: boolean): string
  /** How many milliseconds that note stays, where it isn't the usual time. */
  savedLasts?: number
  /** The title of the message that the document couldn't be saved, where it isn't "Not Saved". */
  unsaved?: string
  /** Returns what the page says when the stock is too short for a line. `inStock`: all that the line can have. */
  short?(product: string, inStock: number): string
  /** The words for a discount and for what is on the lines. */
  discount?: string
  product?: string
  /** The words for what a document lacks before it can be saved. */
  missing?: MissingWords
}
