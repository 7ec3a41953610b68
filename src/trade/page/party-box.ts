// The bill's customer or supplier: the search box and the party's card.

import type { Party } from '../../masters/operations.ts'
import { besideName, partyGstin, phoneOf } from '../../masters/rules/party.ts'
import { unlessRefused } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { spacedRupees } from '../../toolkit/rules/inr.ts'
import type { PartyCard } from '../operations.ts'
import { type Bill, ownView } from './bill.ts'
import { partyFinder } from './party-finder.ts'
import { isCode } from './product-finder.ts'
import { NotYet } from './save-bill.ts'
import type { Words } from './side.ts'

/** Returns the markup of the party's search box and card. `more`: markup beside them. */
export const partyBox = ({ party }: Words, more?: Markup) => html`<div class="bill-party">
  <div class="party-search labelled"><label for="customerSearch">${party} <kbd>Alt+C</kbd></label><button type="button" class="new-one" id="addQuickCustomerBtn">New <kbd>F3</kbd></button><input class="form-control" id="customerSearch" autocomplete="off" placeholder="Name, initials or phone"></div>
  <div class="party-card" id="customerDetails"></div>${more}</div>`

const pencil = ({ words, fees }: Bill['side']) =>
  html`<button type="button" class="icon-row" data-edit-party title="Edit ${words.party}${fees && ' (Alt+Q)'}"><i class="bi bi-pencil"></i></button>`

function studentCard(found: PartyCard, side: Bill['side']) {
  const { cus_address, roll_no, class_name, open = 0, open_until } = found
  const owed = `Billed already, and open: ${spacedRupees(open)}. It is received on Fee Collection${open_until ? `, with ${open_until} in the box To` : ''}.`
  return html`<div class="known"><span>Roll No: ${roll_no || '-'} · Class: ${class_name || '-'} · Phone: ${phoneOf(found) || '-'}</span> ${pencil(side)}</div>
    ${open > 0 && html`<div class="bad" title="${owed}">${owed}</div>`}
    <div class="muted" title="${cus_address}">Address: ${cus_address || '-'}</div>`
}

/** Returns what the party's card says below the search box. */
export function cardMarkup(found: PartyCard, side: Bill['side']) {
  const { gst_number, cus_address, state } = found
  const { buys, cardHasState, fees } = side
  if (fees) return studentCard(found, side)
  const hasState = buys || cardHasState
  const first = `${hasState ? '' : `Phone: ${phoneOf(found) || '-'} · `}Address: ${cus_address || '-'}`
  const second = `GST: ${partyGstin({ gst_num: gst_number }) || '-'}${hasState ? ` · State: ${state || '-'}` : ''}`
  return html`<div title="${first}">${first}</div><div class="muted known"><span title="${second}">${second}</span> ${pencil(side)}</div>`
}

/** Returns the party's name with the phone number, if there is one. */
const withPhone = (party: Party) => html`${party.cus_name}${phoneOf(party) && ` (${phoneOf(party)})`}`

/**
 * Returns what the list of parties tells, for a card that the server has nothing for: a partner company may be among its suppliers only. Bills show nothing of
 * other parties then.
 */
const listed = ({ cus_phone, cus_addr, gst_num, state_name, community_code }: Party, { payments }: Bill['side']): PartyCard | null =>
  payments && !community_code ? null : { cus_phone, cus_address: cus_addr, gst_number: gst_num, state: state_name }

export type PartyBox = ReturnType<typeof showPartyBox>

/**
 * Lets the user search and pick the bill's party in the boxes of `partyBox`, and shows the party's card. `picked` is called before the party is set. Goods may
 * be scanned in the search box: `forCodes` returns what `whenScanned` needs for that.
 */
export function showPartyBox(bill: Bill, { picked }: { picked: () => void }) {
  const box = the<HTMLInputElement>('#customerSearch')
  const details = the('#customerDetails')

  const find = partyFinder(bill)
  const pick = async (party: Party) => {
    picked()
    await bill.setParty(party)
  }
  const list = suggest<Party>(box, {
    id: 'customerDropdown',
    rows: find,
    text: party => party.cus_name,
    ...(bill.side.listsPhones ? { line: withPhone, beside: ({ cus_city }) => cus_city } : { beside: besideName }),
    most: bill.side.mostParties,
    key: party => party.id,
    nothing: 'No match',
    wrap: true,
    skipsLast: bill.side.buys,
    keepsNothing: bill.side.buys,
    pick,
  })
  if (box.value) box.dispatchEvent(new Event('input')) // pasted, or composed, while the page was opening
  /** The name of the bill's customer. When the box has another text, the user has typed it since. */
  let shownName = ''
  function showName({ cus_name }: Party) {
    list.settle(cus_name)
    shownName = box.value // without the line breaks that names in old databases may have
  }
  // When the user goes on to another box, the name replaces what was typed and not picked. After a save or a click beside all boxes the text stays.
  box.addEventListener('blur', ({ relatedTarget }) => bill.now.party && relatedTarget instanceof HTMLInputElement && showName(bill.now.party))
  bill.beforeSave.first(() => {
    if (!bill.now.party || box.value === shownName || bill.view !== ownView) return
    const typed = box.value.trim()
    const { party, document } = bill.side.words
    box.focus()
    box.addEventListener('focus', () => setTimeout(() => box.dispatchEvent(new Event('input'))), { once: true }) // lists who fits, after the message
    throw new NotYet(`Choose the ${party.toLowerCase()}`, `${typed && `“${typed}” isn’t chosen. `}The ${document.toLowerCase()} is still for ${shownName}.`)
  })

  /** The party that was set last. A card that arrives after another one was set isn't shown. */
  let latest: Party | undefined
  /** Resolves when the card of that party is on the page. */
  let shown: Promise<void> | undefined

  async function showCard(party: Party, asked: Promise<PartyCard | null>) {
    const say = (content: Markup) => latest === party && (details.innerHTML = content.text)
    try {
      const found = (await unlessRefused(asked)) ?? listed(party, bill.side)
      say(found ? cardMarkup(bill.now.savedId === null ? found : { ...found, open: 0 }, bill.side) : html`<span class="bad">No details found</span>`)
    } catch (error) {
      console.error(error)
      say(html`<span class="bad">Error loading details</span>`)
    }
  }

  bill.partyChanged.on(party => {
    latest = party
    list.close()
    showName(party)
    details.textContent = ''
    const asked = bill.side.card(party)
    details.hidden = !asked
    shown = asked && showCard(party, asked)
  })

  publish({
    async communityFillDetailsIfMissing(party: Party) {
      await shown
      const known = listed(party, bill.side)
      if (known && details.querySelector('span.bad')) details.innerHTML = cardMarkup(known, bill.side).text
    },
  })
  return {
    offer: list.offer,
    /** Sets the party for an add-on. Resolves when the party's card is on the page. */
    async select(party: Party) {
      await bill.setParty(party)
      await shown
    },
    /** Returns the argument `names` of `whenScanned`, for goods may be scanned in this box before they have a buyer. `take` gets their codes. */
    forCodes: (take: (codes: string[]) => void) => ({
      box,
      isCode: (text: string) => isCode(text, bill.catalogue),
      scanned: (code: string) => take([code]),
      untype(held: string) {
        list.close()
        list.settle(held)
        box.dispatchEvent(new Event('change'))
      },
    }),
  }
}
