// Lets the user enter and correct parties without leaving the document: by New beside the search box, and by the pencil on the party's card.
import type { Party } from '../../masters/operations.ts'
import { partyPopup, type SavedParty } from '../../masters/page/party-popup.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { usable } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { onDemand } from '../../toolkit/page/lifetime.ts'
import { topModal, untilShown } from '../../toolkit/page/modals.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { phone } from '../../toolkit/rules/fields.ts'
import type { Bill } from './bill.ts'

/**
 * Lets the user enter and correct the bill's customer or supplier in a pop-up. Returns functions that open the pop-up. `picked`: moves the cursor on to the
 * goods.
 */
export function showQuickParty(bill: Bill, picked: () => unknown) {
  const { buys, fees } = bill.side
  const word = buys ? 'Supplier' : fees ? 'Student' : 'Customer'
  const opened = onDemand(() => {
    const isOrder = !bill.side.payments // nothing is owed for one yet
    if (!fees) return partyPopup({ word, cus_cat: buys ? 1 : 0, needs: buys || bill.facts.manufacturer ? ['cus_addr'] : [], noOpening: isOrder })
    const list = async () => (await bill.side.catalogue.fresh(bill.now.date).catch(() => ({ customers: [] }))).customers
    return partyPopup({ word, cus_cat: 3, needs: ['roll_no', 'class_id', 'cus_addr'], list })
  })

  /** Makes the party that was just saved the bill's party. */
  async function take(saved: Omit<SavedParty, 'name'> | undefined) {
    if (!saved) return
    const catalogue = await bill.lookUp(() => bill.catalogue)
    if (saved.parties.length > 0) bill.setCatalogue({ ...catalogue, customers: saved.parties })
    if (!saved.party) return
    if (document.activeElement === the(bill.view.party)) picked()
    await bill.setParty(saved.party)
  }

  /** Returns what was typed to find a party that isn't there yet: a name, or a phone number. */
  function wanted(): Partial<Party> {
    const typed = the<HTMLInputElement>(bill.view.party).value.trim()
    if (typed === bill.now.party?.cus_name) return {}
    return /^[\d\s+-]*$/.test(typed) ? { cus_phone: phone.clean(typed) } : { cus_name: typed }
  }
  /** Opens the pop-up for a new party, which becomes the bill's. */
  async function create() {
    const saved = await opened().create(wanted())
    // One that could not be entered may be there already, from another PC.
    await take(saved ?? (fees ? undefined : { parties: await ask('getPartyList', buys ? 1 : 0) }))
  }
  async function edit() {
    const { party } = bill.now
    if (!party?.id) return tellFault({ title: `No ${word}`, text: `Please select a ${word.toLowerCase()} first`, at: bill.view.party })
    if (isWalkIn(party)) {
      const text = `All bills without a named ${word.toLowerCase()} share this one. Choose a ${word.toLowerCase()}, or add a new one.`
      return tellFault({ title: party.cus_name, text, at: bill.view.party })
    }
    await take(await opened().edit(party.id))
  }

  const button = the('#addQuickCustomerBtn')
  const card = the('#customerDetails')
  const isPencil = ({ target }: Event) => (target as Element).closest('[data-edit-party]') !== null
  // The cursor stays where it is needed afterwards.
  button.addEventListener('mousedown', event => event.preventDefault())
  card.addEventListener('mousedown', event => isPencil(event) && event.preventDefault())
  button.addEventListener('click', () => void create())
  card.addEventListener('click', event => isPencil(event) && guardEditDelete(edit))
  addKeys([
    {
      key: 'F3',
      label: `New ${word.toLowerCase()}`,
      group: `This ${bill.side.words.document.toLowerCase()}`,
      when: () => usable(button),
      act: () => void create(),
    },
  ])
  if (fees)
    addKeys([
      {
        key: 'Alt+Q',
        label: `Edit ${word.toLowerCase()}`,
        group: `This ${bill.side.words.document.toLowerCase()}`,
        when: () => !topModal(),
        act: () => guardEditDelete(edit),
      },
    ])
  publish({
    editSelectedCustomer: () => untilShown(edit()),
    loadQuickCustomerStates: () => opened().readLists(),
    setQuickDefaultState: () => opened().chooseOwnState(),
    resetQuickCustomerModal: () => opened().renew(),
    ...(fees ? { editSelectedStudent: () => untilShown(edit()) } : { autoSelectStateFromGSTQuick() {}, autoSelectTaxTypeFromGSTQuick: async () => {} }), // the form has its own, once it is there
  })
  return {
    create,
    /** Opens the pop-up for the bill's party, after the Edit & Delete password. */
    edit: async () => guardEditDelete(edit),
    /** Opens the pop-up for others who need a new party, and returns what was saved. The bill stays as it is. */
    enter: (start?: Partial<Party>) => opened().create(start),
  }
}
