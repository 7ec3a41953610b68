// The party's box in the form of an expense or income. The user finds a party by typing, or adds a new one. A text that fits no party is saved as a name
// without an id.
import { partyPopup } from '../../masters/page/party-popup.ts'
import { besideName } from '../../masters/rules/party.ts'
import { must } from '../../toolkit/page/ask.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { goOnFromChoice } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { type NamedBox, namedBox } from '../../toolkit/page/named-box.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { html } from '../../toolkit/rules/html.ts'

const ids = { modal: 'customerModal', form: 'customerForm', prefix: 'modal_' }
/** The texts call a supplier a customer, too. */
const words = {
  lacks: { cus_name: ['Required', 'Customer name is required'] },
  added: ['Success', 'Customer added successfully.'],
  unsaved: ['Error', 'Failed to create customer'],
} as const
const onlyBoxes = ['cus_name', 'cus_phone', 'cus_addr', 'cus_pin', 'cus_city', 'cus_email', 'cus_pan', 'gst_num', 'st_id', 'tax_type'] as const

/**
 * Makes the box for a voucher's party. Call `placed` when its `markup` is on the page. Wait for `known` before you read the `id`. `adding`: called when the
 * user begins a new party.
 */
export function partyPart(side: 'Customer' | 'Supplier', adding: () => unknown) {
  let picked = 0
  const box = () => the<HTMLInputElement>('#cus_autocomplete')
  let named: NamedBox
  const put = (id: number, name: string) => {
    picked = id
    named.put(name)
  }
  return {
    markup: html`<div><label for="cus_autocomplete">Party</label><div class="with-button"><input class="form-control" id="cus_autocomplete" autocomplete="off">
      <button type="button" class="box-button" id="addPartyBtn" title="New party (Alt+A)" tabindex="-1"><i class="bi bi-person-plus"></i></button></div></div>`,
    placed() {
      const popup = partyPopup({ word: side, cus_cat: side === 'Supplier' ? 1 : 0, needs: side === 'Supplier' ? ['cus_phone'] : [], onlyBoxes, ids, words })
      box().addEventListener('input', () => (picked = 0))
      named = namedBox(box(), {
        id: 'cusSuggestions',
        rows: async typed => (typed.trim() ? must('searchCustomers', typed.trim()) : []),
        text: ({ cus_name }) => cus_name,
        beside: besideName,
        key: ({ id }) => id,
        pick({ id }, leaving) {
          picked = id
          if (!leaving) goOnFromChoice(box())
        },
        wrap: true,
      })
      async function create() {
        void adding()
        const saved = await popup.create({ cus_name: picked ? '' : box().value.trim() })
        if (!saved) return box().focus()
        const { party, name } = saved
        if (party) put(party.id, name)
        else enterValue(box(), name, { __filled: true }) // its id is looked up before the voucher is saved
        goOnFromChoice(box())
      }
      the('#addPartyBtn').addEventListener('click', create)
      publish({
        saveParty(event?: Event) {
          event?.preventDefault()
          if (isOpen(ids.modal)) the<HTMLFormElement>(`#${ids.form}`).requestSubmit()
        },
      })
      addKeys([
        { key: 'Alt+C', label: 'Party', act: '#cus_autocomplete' },
        { key: 'Alt+A', label: 'New party', act: '#addPartyBtn' },
      ])
    },
    put,
    /** Looks up a name that was typed and not picked. Wait for this before you read the `id`. */
    known: () => named.known(),
    /** Returns the party's id; 0 when no party has the typed name. */
    id: () => picked,
    /** Lets add-ons of other makers read the party's id, or set it beside the name in the box. */
    forAddOns: { get: () => picked || '', set: (id: unknown) => void (picked = Number(id) || 0) },
    name: () => box().value.trim(),
  }
}
