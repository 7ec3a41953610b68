// The document on the screen, here called the bill: one state, the changes that can be made to it, and the points at which others may act. Every
// button, key, scan and add-on goes through here; what shows the bill subscribes with `whenChanged`.
import { warnCap } from '../../frame/page/number-boxes.ts'
import type { Party } from '../../masters/operations.ts'
import { the } from '../../toolkit/page/dom.ts'
import { hook } from '../../toolkit/page/hook.ts'
import type { TypeOn } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { markChanged } from '../../toolkit/page/unsaved.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import type { Catalogue, OldInvoiceDetails } from '../operations.ts'
import { atOwnPrice } from '../rules/area-price.ts'
import { changingState } from '../rules/bill-changes.ts'
import { type BillState, betweenStates, emptyBill } from '../rules/bill-state.ts'
import { type BillingItem, editLine, forCustomerType, type LineCell, withFigures } from '../rules/line.ts'
import type { Split } from '../rules/money-split.ts'
import { type BillTotals, billTotals } from '../rules/trade-math.ts'
import { billCatalogue } from './bill-catalogue.ts'
import { type LineTool, usualTools } from './line-columns.ts'
import { addProduct, type Entry } from './line-entry.ts'
import { endingOf } from './next-bill.ts'
import { saveBill } from './save-bill.ts'
import type { Side } from './side.ts'

/** Facts of the company that the bill follows; read when the page starts. */
export interface BillFacts {
  /** The company has a GSTIN and charges GST. */
  taxed: boolean
  /** The setting: prices start from the MRP. It counts only while prices include GST. */
  mrpEnabled: boolean
  /** The company enters an MRP for its products, and no selling price. */
  noSellingPrice: boolean
  stockChecked: boolean
  manufacturer: boolean
  /** Schools and colleges buy fixed assets only. */
  education: boolean
  /** Goods may be given on top of the quantity that is paid. */
  freeQuantity: boolean
  /** Product suggestions show the MRP in place of the selling price. */
  showMrp: boolean
  /** Changing a saved document asks for the company's password. */
  editsAsk: boolean
  userId: number
}

/** A bill that the server has just saved. */
export interface SavedSale {
  invoiceId: number
  number: string
  /** The bill had been saved before; `old` tells how it was settled then. */
  wasSaved: boolean
  old: OldInvoiceDetails | null
}

/** A bill whose payment has been recorded. */
export interface PaidSale extends Split {
  invoiceId: number
  /** What the customer owes on all other bills; negative: paid in advance. Undefined when it couldn't be read. */
  oldBalance: number | undefined
}

/**
 * Where parties and products are entered, as selectors: a box gets the cursor, anything else is pressed. A view that lies over the page has its own, and
 * perhaps the fields below.
 */
export interface View {
  party: string
  product: string
  /** The title of the page while this view shows. */
  title?: string
  /** Handles a scanned code in place of the page. */
  scanned?: (code: string) => unknown
}
/** The boxes of the page itself. */
export const ownView: View = { party: '#customerSearch', product: '#productSearch' }

/** Modules for all kinds of documents take a plain `Bill`; a side's own modules name its state and the record that it sends. */
// biome-ignore lint/suspicious/noExplicitAny: each kind sends a record of its own
export type Bill<Own extends object = object, Sent = any> = ReturnType<typeof openBill<Own, Sent>>

/**
 * Returns a new bill with all its actions, but doesn't show it. `side`: what this kind of document does differently. `start`: the first fields. `next` is
 * called after the bill has ended, and puts another bill on the page. It must then call its argument, which types what the user has typed meanwhile.
 */
export function openBill<Own extends object, Sent>(
  side: Side<Own, Sent>,
  start: Pick<BillState, 'date' | 'inclusive'>,
  facts: BillFacts,
  next: (typeOn: TypeOn) => unknown,
) {
  const ending = endingOf(next)
  const state = changingState<BillState & Own>({ ...side.own, ...emptyBill(start) }, ending.isClosed)
  const catalogue = billCatalogue(
    side.catalogue,
    () => state.now,
    () => state.change({}),
  )
  const pricing = () => side.pricing(state.now, facts)
  const hasLineAids = side.payments !== undefined && !side.fees
  const adding = inTurn()
  /** How many lines are being added now. */
  let coming = 0

  const bill = {
    side,
    facts,
    /** The view that is on show. */
    view: ownView,
    /** True for sales and purchases of goods: their lines have serial numbers, product cards, calculators and a sum. Orders and fee bills have none of these. */
    hasLineAids,
    /** The buttons beside a line's product. */
    lineTools: usualTools.filter(({ name }) => name === 'remove' || hasLineAids) as LineTool[],
    /** The host's name for the bill until it has an id: with it, a save that was cut off goes on where it ended. */
    draft: crypto.randomUUID() as string,
    /** Whether prices contained GST when the bill began, as the company usually means them. */
    usuallyInclusive: start.inclusive,
    /** Stored lines were put on the bill. Their prices contain GST or not as they did then. */
    isFilled: false,
    /** The bill is being saved. A line that was added now would be on the page, and be paid, but not be on the saved bill. */
    isSaving: false,
    /** Resolves once a saved bill is on the page, with its party and its lines. */
    opening: undefined as Promise<void> | undefined,
    /** Resolves once the goods of `arrive` are on the bill. False: some aren't, and the user was told why. */
    arriving: undefined as Promise<boolean> | undefined,
    /** The bill is being saved, or goods are being added: another page would lose them. */
    get isAtWork() {
      return bill.isSaving || bill.arriving !== undefined || coming > 0
    },
    /** GST can be on the bill: suppliers may charge it, the company itself only with a GSTIN. */
    get mayBeTaxed() {
      return Boolean(side.buys) || (state.now.chargesGst ?? facts.taxed)
    },
    get now() {
      return state.now
    },
    get catalogue() {
      return catalogue.now
    },
    pricing,
    totals: (): BillTotals =>
      billTotals(state.now.lines, {
        taxed: !pricing().untaxed,
        overallDiscount: state.now.overallDiscount,
        ordered: side.showsLineDiscounts,
        // As on the supplier's paper. On the company's own bills it is the sum of two equal halves, as they are booked; orders aren't booked.
        igst: (side.buys || side.showsLineDiscounts) && betweenStates(state.now),
        bought: side.buys,
      }),
    change: state.change as (changes: Partial<BillState & Own>) => void,
    /** Adds a button beside the products, before the one that removes a line. */
    addLineTool(tool: LineTool): void {
      bill.lineTools.splice(-1, 0, tool)
    },
    /** Calls a function after each change, with the bill's state after and before it. */
    whenChanged: state.whenChanged,
    setCatalogue: catalogue.set,
    /** The goods of `day`, for when the bill turns back from fixed assets to them. */
    goods: undefined as { day: string; catalogue: Catalogue } | undefined,
    /** Takes the server's catalogue, where this PC's copy lacks something. False when it doesn't come: then the copy stays. */
    renewCatalogue: catalogue.renew,
    /** Returns what `look` finds in the catalogue: at once, or as soon as there is one. */
    lookUp: catalogue.lookUp,
    /** Looks again for goods that `lookUp` hasn't found: they may have been entered at another counter since. */
    lookAgain: catalogue.lookAgain,

    /**
     * Sets the customer or supplier. Lines on the bill take its tax, and if it is of another type, the prices of that. With `keepsLines` they stay as they are,
     * for a bill that was saved for this party.
     */
    async setParty(party: Party, { keepsLines = false } = {}) {
      if ((bill.isSaving || bill.isClosed) && !keepsLines) return
      const { lines, party: before, customerType } = state.now
      const { untaxed, customerType: type } = pricing()
      const isSame = before?.id === party.id && before.cus_pr_type === party.cus_pr_type // only its card was corrected, such as the phone number
      state.put({ party, customerType: isSame ? customerType : null, ...side.withParty(party, state.now) })
      await bill.partyChanged.run(party)
      if (keepsLines) return state.change({ lines })
      if (pricing().customerType !== type) reprice({ promised: false }) // else only typed discounts would go
      if (pricing().untaxed !== untaxed) state.change({ lines: state.now.lines.map(line => withFigures(line, pricing())) })
    },
    /** Sets the customer's type for this bill only; the party keeps its own. Null: the party's own type counts. */
    setCustomerType(type: number | null) {
      state.change({ customerType: type })
      reprice({ promised: true })
    },
    /** Sets whether typed prices contain GST. The typed figures stay, only the taxes and sums change. */
    setInclusive(inclusive: boolean) {
      state.change({ inclusive, lines: state.now.lines.map(line => withFigures(line, { ...pricing(), inclusive })) })
    },
    /** Adds a product once those before it are added. Returns the line's place; undefined when the stock is short or the bill is paid. */
    async addLine(entry: Entry): Promise<number | undefined> {
      const name = side.words.document.toLowerCase()
      if (bill.isSaving || bill.isClosed)
        return void ui.toast(`${entry.product.prod_name} is not on the ${name}`, 'warning', `It came while the ${name} was being saved.`, 8000)
      coming++
      markUnsaved()
      return adding(() => addProduct(plain(), entry)).finally(() => void coming--)
    },
    /** Lets a save wait for several goods that are being added. `goods` resolves to false when some can't be added: then the bill isn't saved. */
    arrive(goods: Promise<boolean>) {
      const arriving: Promise<boolean> = Promise.all([bill.arriving, goods])
        .then(parts => !parts.includes(false))
        .finally(() => {
          if (bill.arriving === arriving) bill.arriving = undefined
        })
      bill.arriving = arriving
      return arriving
    },
    /** Resolves once all lines that are being added are there. */
    async added() {
      await bill.arriving
      await adding(async () => {})
    },
    /** Types an amount into a cell of a line. False when it is no amount or changes nothing. What is too much is cut, and the user told. */
    editCell(index: number, cell: LineCell, typed: number) {
      const line = state.now.lines[index]!
      if (state.isFixed()) return false
      const { line: edited, warning } = editLine(line, cell, typed, pricing())
      if (warning) warnCap(warning)
      if (edited === line) return false
      markUnsaved()
      bill.putLine(index, edited)
      return true
    },
    /** Says whether a cell can be typed into. `missing`: this page has no such column; `locked`: the bill is being saved. */
    cell(field: LineCell): 'open' | 'locked' | 'missing' {
      if (!side.columns(plain()).some(column => 'field' in column && column.field === field)) return 'missing'
      return bill.isSaving || bill.isClosed ? 'locked' : 'open'
    },
    putLine: (index: number, line: BillingItem) => state.change({ lines: state.now.lines.with(index, line) }),
    /** Returns the present place of a line, whatever else has changed meanwhile; -1 once it is gone. */
    placeOf: state.placeOf,
    /** Changes a line as the user has entered it in a pop-up or said it. Meanwhile the line may have moved or got a late price. */
    changeLine(line: BillingItem, changes: Partial<BillingItem>) {
      const place = bill.placeOf(line)
      if (place < 0) return
      markUnsaved()
      bill.putLine(place, { ...state.now.lines[place]!, ...changes })
    },
    /** Lets a saved bill count as changed by the user, who has typed into no box: a scan, a pop-up or a switch has changed the bill. */
    markUnsaved,
    /** Replaces the lines after the user has corrected a product. A saved bill counts as changed if it then has another total or tax. */
    correctLines(lines: BillingItem[]) {
      const before = bill.totals()
      state.change({ lines })
      const { grandTotal, tax } = bill.totals()
      if (grandTotal !== before.grandTotal || tax !== before.tax) markUnsaved()
    },
    removeLine(index: number) {
      markUnsaved()
      state.change({ lines: state.now.lines.toSpliced(index, 1) })
    },
    /** Appends a line and lets others change it, as a last price does. Returns its place. */
    async appendLine(line: BillingItem) {
      state.change({ lines: [...state.now.lines, line] })
      const index = state.now.lines.length - 1
      const { line: changed } = await bill.lineAdded.run({ index, line })
      if (changed !== line) bill.putLine(index, changed)
      return index
    },

    /** Fixes the figures: from now on to the end of the payment, page, print and accounts have those that are saved. */
    fix: state.fix,
    /** Lets the figures change again. If the bill wasn't saved, the changes that came meanwhile are made now. */
    free: state.free,
    /** Saves the bill, then opens its payment. True when it was saved. */
    generate: (): Promise<boolean> => saveBill(plain()),
    /** Keeps what is typed from now on for what follows the save: `typeOn` types it there, or forgets it. */
    holdKeys: ending.hold,
    typeOn: ending.typeOn,
    /** Ends the bill for the user: it takes nothing more, and what is typed from now on is for the next one. */
    close: ending.close,
    get isClosed() {
      return ending.isClosed()
    },
    /** Resolves when the bill takes entries again; never, when the next one follows. */
    whenReopened: ending.whenReopened,
    /** Lets the bill take entries again after `close`, as when its payment was refused. */
    reopen: ending.reopen,
    /** Puts the next bill in its place, as soon as nothing is open on the page. */
    renew: ending.renew,

    /** Runs when the user wants to save the bill. Others may ask questions and add lines, and answer false: then it isn't saved. */
    wanted: hook<boolean>(false),
    partyChanged: hook<Party>(),
    lineAdded: hook<{ index: number; line: BillingItem }>(),
    /** Runs when the bill is about to be saved, for what still comes late and changes its figures. Don't wait long in it. */
    late: hook<void>(),
    /** Runs with the record that is sent, which others may change or add to. An error stops the save with its message. */
    beforeSave: hook<Sent>(),
    /** Runs when the server takes no entries now, and has nothing of this one. True when others have kept it. */
    paused: hook<boolean>(),
    /** Runs when the bill is saved and has its number: here it is paid. The next save waits for all of it. */
    saved: hook<SavedSale>(),
    /** Runs when the payment is in the books: for whoever offers a set-off, frees a table or sends the bill on. */
    paid: hook<PaidSale>(),
  }

  /** The bill for modules that take one of any kind. */
  const plain = (): Bill => bill as unknown as Bill

  function markUnsaved() {
    if (state.now.savedId !== null) markChanged(the('#billingTableBody'))
  }

  /** Gives the lines the prices of the present customer type. `promised`: also those that were ordered at their price. */
  function reprice({ promised }: { promised: boolean }) {
    const now = pricing()
    state.change({ lines: state.now.lines.map(line => (line.isPromised && !promised ? line : atOwnPrice(line, now, own => forCustomerType(own, now)))) })
  }
  return bill
}
