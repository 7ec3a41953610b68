// What a kind of document answers about itself. Its screen hands the answers over; everything else is the same for bills, purchases and orders.
import type { Party } from '../../masters/operations.ts'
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
import type { BillState } from '../rules/bill-state.ts'
import type { Pricing } from '../rules/line.ts'
import type { Joins, LineOrder } from '../rules/lines.ts'
import type { Money } from '../rules/money.ts'
import type { billFromSaved } from '../rules/saved-bill.ts'
import type { Bill, BillFacts } from './bill.ts'
import type { Face } from './bill-actions.ts'
import type { Column } from './line-columns.ts'
import type { MissingWords } from './missing.ts'
import type { Due, Finish } from './payment-popup.ts'

export interface Side<Own extends object, Sent, Saved extends SavedBill = SavedBill> {
  words: Words
  /** Its parties are those that the company buys from. */
  buys?: true
  /** A school bills fees with it: to students, always without GST in the price, one of each thing. Its papers are worded for parents. */
  fees?: true
  /** Where a new one is made, and where saved ones are found; without a list its page brings one. */
  screen: ScreenName
  list?: ScreenName
  /** What the page is now, where it can be more than one thing. */
  face?(now: BillState & Own): Face

  /** What it knows beyond every document, as a new one has it, and what another party changes in that. */
  own: Own
  withParty(party: Party, now: Own): Partial<Own>
  /** The other documents that it belongs to, as a copy has them: none. */
  alone?: Partial<Own>

  catalogue: {
    /** This PC's copy at once; `fresh` gets the server's, which `wanted` may decline. */
    first(day: string, fresh: (catalogue: Catalogue) => void, wanted?: Promise<boolean>): Promise<Catalogue>
    /** The server's, which becomes this PC's copy: after a product was entered on the way. */
    fresh(day: string): Promise<Catalogue>
    /** The fixed assets that can be traded on a day, where the page has a switch for them. */
    assets?(day: string): Promise<AssetItem[]>
    /** Another one, when a change of the document asks for it. */
    again?(now: BillState, before: BillState): (() => Promise<Catalogue>) | undefined
    /** It tells what is in stock. */
    hasStock: boolean
  }
  /** The party's card tells whether the tax is IGST; those of purchases always do. */
  cardHasState?: true
  /** The party's card; nothing for a party that has none. */
  card(party: Party): Promise<PartyCard | null> | undefined

  /** How prices are read, and whose GSTIN decides on the tax. */
  pricing(now: BillState & Own, facts: BillFacts): Pricing
  columns(bill: Bill): Column[]
  /** Products entered on the way may bring their quantity, when the company wants that. */
  buysAtOnce?: true
  /** What becomes of a product that is there already. */
  joins: Joins
  order: LineOrder
  /** The total discount counts what the lines have. */
  showsLineDiscounts: boolean
  latestDay: 'today' | 'year'
  /** How its prices are read can't be switched: a badge with this id shows it. */
  priceBadge?: string
  /** Who gives it its number. */
  number: 'server' | 'typed'
  /** Shows what number a new one is expected to get. */
  previewNumber?(bill: Bill<Own, Sent>): void
  /** Goods must be there before they go onto a line, when the company wants that. `always`: the user can't say otherwise. */
  checksStock: boolean | 'always'
  /** The place that keeps its goods back, whoever enters it. Other goods leave from where the user is. */
  keptAt?: number

  /** What is sent to be saved, made from what is on the screen. */
  record(bill: Bill<Own, Sent>): Sent
  save(bill: BillToSave<Sent>): Promise<SaveAnswer>
  /** A saved one, and what the screen shows of it. */
  read(id: number): Promise<Saved | null>
  fromSaved(saved: Saved, bill: Pick<Bill, 'catalogue' | 'facts' | 'now'>): ReturnType<typeof billFromSaved> & Pick<BillState, 'held'> & Own

  /** What isn't paid, an order, has none. */
  payments?: Payments
}

/** How a document is paid on its page. */
export interface Payments {
  money: Money
  settled(id: number): Promise<OldInvoiceDetails>
  advances(due: Due): Promise<OpenAdvance[]>
  /** What the party owes on older documents that money beyond this one clears. */
  owed(due: Due): Promise<number>
  save(payment: SalePayment): Promise<PaymentAnswer>
  /** Tax that the company can't claim back is part of what it pays for the goods: the ledgers hear of none. */
  bearsTax?(bill: Pick<Bill, 'now' | 'facts'>): boolean
  /** The popup's main button. */
  finish: Finish
}

/** How the page names the document and its party, as a sentence begins with them: "Bill", "Customer". */
export interface Words {
  title: string
  document: string
  documents: string
  party: string
  /** The button that saves it, for a new one and for one that was saved before. */
  save: string
  update: string
  /** Said while it is saved. */
  saving?: string
  /** Said when it is saved. */
  saved(number: string, wasSaved: boolean): string
  /** What a discount is called, and what stands on its lines. */
  discount?: string
  product?: string
  /** What it lacks before it can be saved. */
  missing?: MissingWords
}
