// The guest of a booking: a customer who is found by name, phone, GSTIN or city, or a new one.
import { partyGstin, phoneOf } from '../../masters/rules/party.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { firstLetter } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { nameRank } from '../../toolkit/rules/names.ts'
import { type Guest, repriced } from '../rules/draft.ts'
import type { Desk } from './desk.ts'
import type { Stepped } from './guest-step.ts'

const MOST = 60

const newGuest = { cus_name: 'Name', cus_phone: 'Phone', gst_num: 'GSTIN', cus_addr: 'Address', cus_city: 'City', cus_email: 'E-mail' }

export const guestSection = html`<section class="guest"><div class="guest-find"><div class="tabs" role="group" aria-label="Customer"><button type="button" class="tab" data-guest="known" tabindex="-1">Existing customer</button><button type="button" class="tab" data-guest="new" tabindex="-1">New customer</button></div>
    <input class="form-control" id="bookingCustomer" placeholder="Customer: name, phone, GSTIN or city" aria-label="Customer" autocomplete="off">
    <div class="guest-new" id="newGuest">${Object.entries(newGuest).map(
      ([name, label]) =>
        html`<div><label for="guest_${name}">${label}</label><input class="form-control" id="guest_${name}" name="${name}" autocomplete="off"></div>`,
    )}<button type="button" class="btn btn-primary" id="saveGuestBtn">Save customer</button></div></div><div class="guest-card" id="guestCard"></div></section>`

const guestCard = (guest: Guest) =>
  html`<b class="avatar">${firstLetter(guest.cus_name ?? '')}</b><div><strong>${guest.cus_name}</strong><span class="muted">${[phoneOf(guest), partyGstin(guest) ? `GST : ${partyGstin(guest)}` : guest.cus_addr].filter(Boolean).join(' · ')}</span></div>
      <button type="button" class="btn btn-quiet" id="advanceBtn" tabindex="-1" title="Receive an advance from this customer">Any Advances</button><button type="button" class="icon-row" id="changeGuestBtn" tabindex="-1" title="Change customer" aria-label="Change customer"><i class="bi bi-arrow-repeat"></i></button>`

interface Does {
  /** Runs when a guest was chosen, or entered and saved. */
  chosen(): unknown
  /** Opens the page of advances for the guest. */
  openAdvances(): unknown
}

/** Connects the boxes for the guest to the booking in the wizard. Returns the function that shows the booking's guest. Without a guest it shows the search. */
export function guestChoice(wizard: Stepped, desk: Desk, { chosen, openAdvances }: Does) {
  const input = (id: string) => the<HTMLInputElement>(`#${id}`)
  const part = the('.guest')
  const find = input('bookingCustomer')

  function pick(guest: Guest) {
    wizard.change(repriced({ ...wizard.now, cus: guest, dirty: true }, id => desk.price(id, guest.cus_pr_type)))
    showGuest()
    chosen()
  }
  const empty = () => {
    for (const field of Object.keys(newGuest)) input(`guest_${field}`).value = ''
  }
  function choose(which: 'known' | 'new') {
    for (const tab of part.querySelectorAll<HTMLElement>('[data-guest]')) tab.classList.toggle('active', tab.dataset.guest === which)
    find.hidden = which === 'new'
    the('#newGuest').hidden = which === 'known'
  }
  /** Counts how often a guest was shown, to tell whether the same booking is still open, with the same guest. */
  let turn = 0
  function showGuest() {
    turn++
    const { cus } = wizard.now
    choose('known')
    picker.settle('')
    empty()
    the('.guest-find').hidden = cus !== null
    const card = the('#guestCard')
    card.hidden = cus === null
    if (!cus) return
    card.innerHTML = guestCard(cus).text
  }
  /** No customer fits the typed text: Enter makes a new one of it. */
  let isUnknown = false
  const picker = suggest<Guest>(find, {
    rows() {
      const text = find.value.trim().toLowerCase() // also when the cursor comes back to it
      const rows = desk.hotel.customers.filter(
        ({ cus_name, cus_phone, gst_num, cus_city }) =>
          nameRank(cus_name, text) > 0 || [cus_phone, gst_num, cus_city].some(value => value?.toLowerCase().includes(text)),
      )
      isUnknown = text !== '' && rows.length === 0
      return rows
    },
    text: ({ cus_name }) => cus_name,
    line: guest => html`${guest.cus_name} <small>${[phoneOf(guest), partyGstin(guest), guest.cus_city].filter(Boolean).join(' · ')}</small>`,
    key: ({ id }) => id,
    pick,
    most: MOST,
    nothing: 'No match',
    note: () => (isUnknown ? 'Enter: add as a new customer' : undefined),
    wrap: true,
    eager: true,
    best: 'offered',
    tabTakes: true,
    enter: () => isUnknown && enterGuest({ anew: true }),
  })
  /** Shows the boxes for a new guest. They keep what was typed there before, unless it is `anew`. */
  function enterGuest({ anew = false } = {}) {
    if (anew) empty()
    const name = find.value.trim()
    picker.close()
    choose('new')
    input('guest_cus_name').value ||= name
    input(name ? 'guest_cus_phone' : 'guest_cus_name').focus()
  }
  const saveGuest = once(async () => {
    const typed = Object.fromEntries(Object.keys(newGuest).map(field => [field, input(`guest_${field}`).value.trim()])) as Record<keyof typeof newGuest, string>
    const before = turn
    const answer = await ask('hotelCustomerAdd', { ...typed, gst_num: typed.gst_num.toUpperCase() })
    const isWanted = wizard.isOpen && turn === before
    if (answer.success) {
      desk.hotel.customers.unshift(answer.guest)
      ui.toast(`Customer ${answer.guest.cus_name} added`)
      if (isWanted) pick(answer.guest)
    }
    if (answer.success || !isWanted) return
    const { existing, message } = answer
    if (!existing) return tellFault({ title: 'Customer', text: message || 'Could not save the customer.', at: input('guest_cus_name') })
    const text = `${message} Use "${existing.cus_name}"?`
    if (await ui.ask({ title: 'Customer exists', text, yes: 'Use this customer', no: 'Cancel' })) pick(desk.guest(existing.id) ?? existing)
  })
  the('#saveGuestBtn').addEventListener('click', () => void saveGuest())
  the('#newGuest').addEventListener('input', () => wizard.change({ ...wizard.now, dirty: true })) // so that leaving asks first
  part.addEventListener('click', ({ target }) => {
    const pressed = (target as Element).closest<HTMLElement>('button')
    const which = pressed?.dataset.guest
    if (which === 'new') return enterGuest()
    if (which) {
      choose('known')
      find.focus()
    }
    if (pressed?.id === 'advanceBtn') return void openAdvances()
    if (pressed?.id !== 'changeGuestBtn') return
    wizard.change({ ...wizard.now, cus: null, dirty: true })
    showGuest()
    find.focus()
  })

  addKeys([
    {
      key: 'Alt+C',
      label: 'Customer',
      when: () => wizard.isOpen && wizard.now.step === 0 && !topModal(),
      act: () => (wizard.now.cus ? the('#changeGuestBtn').click() : find.focus()),
    },
  ])
  return showGuest
}
