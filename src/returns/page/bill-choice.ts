// The boxes in which the user chooses whose goods come back, or of which bill.
import type { Party } from '../../masters/operations.ts'
import { besideName } from '../../masters/rules/party.ts'
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellNotLoaded } from '../../toolkit/page/needed.ts'
import { isOld } from '../../toolkit/page/old.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { html } from '../../toolkit/rules/html.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { ReturnableBill, WhichBills } from '../operations.ts'
import type { ChoiceBoxes } from './line-search.ts'
import type { OpenReturn } from './open-return.ts'
import type { ReturnProfile } from './profile.ts'

interface ChoiceOptions {
  /** Called to put the lines of the chosen bills on the page; without an argument to empty it. Resolves when that is done. */
  read: (which?: WhichBills) => Promise<unknown>
  /** Returns the newest reading, which may be under way. */
  lastRead: () => Promise<unknown>
}

/**
 * Lets the user choose a party or a bill in their boxes. `read` is called with the choice, or without arguments when the box was emptied. Call `readNames` to
 * offer names, and `show` with each return that is opened.
 */
export function billChoice({ words, side, bills: readBills, billText, catalogue, emptiesWithBox }: ReturnProfile, { read, lastRead }: ChoiceOptions) {
  const partyBox = the<HTMLInputElement>('#customerSearch')
  const billBox = the<HTMLInputElement>('#invoiceSearch')
  let customer: OpenReturn['customer']
  /** True from a choice on, while its lines are still being read. */
  let isChosen = false
  function choose(which: WhichBills) {
    isChosen = true
    void read(which)
  }

  const known = { parties: undefined as readonly Party[] | undefined, bills: [] as readonly ReturnableBill[] }
  let findParty = (_typed: string): readonly Party[] => []
  const parties = suggest<Party>(partyBox, {
    id: 'customerDropdown',
    rows: typed => findParty(typed),
    text: ({ cus_name }) => cus_name,
    beside: besideName,
    key: party => party.id,
    upLeaves: true,
    get nothing() {
      return known.parties ? 'No Match' : words.loading
    },
    pick(party) {
      partyBox.select() // another name takes its place
      bills.settle('')
      choose({ invoiceId: 0, customerId: party.id })
    },
  })
  let findBill = (_typed: string): readonly ReturnableBill[] => []
  const bills = suggest<ReturnableBill>(billBox, {
    id: 'invoiceDropdown',
    rows: typed => findBill(typed),
    text: ({ inv_num }) => inv_num,
    line: bill => html`${billText(bill)}`,
    key: bill => bill.id,
    upLeaves: true,
    nothing: 'No Match',
    eager: true,
    ...(side === 0 && { whole: true }), // two suppliers can have the same number
    pick(bill) {
      billBox.select()
      choose({ invoiceId: bill.id, customerId: 0 })
    },
  })
  // A name that was typed and not chosen gives way to the party on the page.
  partyBox.addEventListener('blur', () => void lastRead().then(() => customer && document.activeElement !== partyBox && parties.settle(customer.cus_name)))
  const isEmptied = (box: HTMLInputElement) => box.value.trim() === '' && isChosen && emptiesWithBox
  partyBox.addEventListener('input', () => isEmptied(partyBox) && void read().then(() => bills.settle('')))
  billBox.addEventListener('input', () => {
    if (!isEmptied(billBox)) return
    void read(partyBox.value.trim() && customer?.id ? { invoiceId: 0, customerId: customer.id } : undefined)
  })

  /** Reads the parties; where their own list can't be read, those that come with the products. */
  async function readParties() {
    const listed = await must('getPartyList', side).catch((error: Error) => error)
    if (!(listed instanceof Error) && listed.length > 0) return listed
    const { customers } = await catalogue(() => {})
    if (listed instanceof Error && customers.length === 0) throw listed
    return customers
  }
  let readAt = Date.now()
  function readNames() {
    readAt = Date.now()
    const partiesCome = readParties().then(all => {
      known.parties = all
      findParty = nameSearch(all, ({ cus_name }) => cus_name)
      parties.refresh()
    })
    const billsCome = readBills().then(all => {
      const live = all.filter(({ del_flag }) => !del_flag)
      known.bills = live
      findBill = nameSearch(
        live,
        () => '',
        ({ inv_num }) => inv_num,
      )
      bills.refresh()
    })
    Promise.all([partiesCome, billsCome]).catch(error => tellNotLoaded(`The ${words.party.toLowerCase()}s and their bills`, error))
  }
  for (const box of [partyBox, billBox]) box.addEventListener('input', () => isOld(readAt) && readNames()) // the bill may have been made since

  /** Returns the box with the cursor, and its list. */
  const used = () => (document.activeElement === billBox ? { box: billBox, list: bills } : { box: partyBox, list: parties })
  const boxes: ChoiceBoxes = {
    box: () => used().box,
    untype(held) {
      const { list } = used()
      list.close()
      list.settle(held)
    },
  }

  return {
    boxes,
    /** The parties and bills that are offered. Until they are read, `parties` is undefined, and `bills` is empty. */
    known,
    /** Shows the party of a return, and the bill of a saved one. */
    show(open: OpenReturn) {
      customer = open.customer
      isChosen = customer !== undefined
      const isHere = document.activeElement === partyBox
      if (!isHere || partyBox.value === '') parties.settle(customer?.cus_name ?? '') // the next name may be typed already
      if (isHere && partyBox.value === customer?.cus_name) partyBox.select()
      if (open.header?.inv_num) bills.settle(open.header.inv_num)
    },
    empty() {
      parties.settle('')
      bills.settle('')
    },
    /** Reads the names of the parties and the numbers of their bills. */
    readNames,
  }
}
