// The tab of facilities, extras that a stay can have for a rate per day, with the form for a facility. Any product or service can bill it.
import { ask } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen, topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import { nameRank, wholeFirst } from '../../toolkit/rules/names.ts'
import type { Facility, HotelProduct } from '../operations.ts'
import { type Desk, saveOrAlert } from './desk.ts'
import { facilityIcon } from './drawer.ts'
import { walkTiles } from './walk-tiles.ts'

/** Full names, because the page loads only icons whose names are in its code. */
const icons = [
  'bi-snow',
  'bi-wifi',
  'bi-tv',
  'bi-droplet',
  'bi-cup-hot',
  'bi-egg-fried',
  'bi-basket',
  'bi-thermometer-sun',
  'bi-fan',
  'bi-lamp',
  'bi-car-front',
  'bi-bicycle',
  'bi-water',
  'bi-bucket',
  'bi-safe',
  'bi-telephone',
  'bi-stars',
  'bi-flower1',
  'bi-heart-pulse',
  'bi-bag',
  'bi-moon-stars',
  'bi-sun',
  'bi-plug',
  'bi-door-open',
]
const usualIcon = 'bi-stars'
const MOST = 60

export const facilitiesMarkup = html`<div class="filters"><button type="button" class="btn btn-quiet" id="addFacilityBtn">Add Facility</button></div><div class="cards small" id="facilityCards"></div>`

/** Makes the tab where facilities are added, changed and deleted. Call `draw` to show the facilities. */
export function showFacilities(desk: Desk) {
  const cards = keptRows(the('#facilityCards'))
  function draw() {
    const { facilities, role } = desk.hotel
    the('#addFacilityBtn').hidden = !role.manager
    const none = html`<div class="sheet empty"><h2>No facilities yet</h2><p>Add AC, Wi-Fi, TV, Extra Bed… with a per-day charge.</p></div>`
    cards.show(
      facilities.length === 0
        ? [['empty', none]]
        : facilities.map(({ id, icon, fac_name, prod_name, rate_day }) => [
            String(id),
            html`<button type="button" class="sheet card" data-facility="${id}"><span class="card-photo">${facilityIcon(icon)}</span><b>${fac_name}</b><strong>${trimmedRupees(rate_day)}/day</strong>
              <small class="muted"><i class="bi bi-receipt"></i> ${prod_name || '—'}</small></button>`,
          ]),
    )
  }

  const modal =
    addElement(html`<div class="modal" id="facilityModal" tabindex="-1" aria-labelledby="facilityTitle"><div class="modal-dialog"><form class="modal-content" id="facilityForm" autocomplete="off" novalidate>
    <div class="modal-header"><h2 class="modal-title" id="facilityTitle"></h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)" aria-label="Close"></button></div>
    <div class="modal-body"><div class="row g-3"><div class="col-8"><label for="facName">Name <span class="needed">*</span></label><input class="form-control" id="facName" autocomplete="off"></div>
      <div class="col-4"><label for="facRate">Rate per day <span class="needed">*</span></label><input class="form-control amount" type="number" step="any" id="facRate" data-allow-blank></div>
      <div class="col-12"><label for="facBill">Bill as <span class="needed">*</span></label><input class="form-control" id="facBill" placeholder="Product or service" autocomplete="off"></div></div>
      <div class="icon-picker" role="group" aria-label="Icon">${icons.map(icon => html`<button type="button" tabindex="-1" data-icon="${icon}" title="${icon.slice(3)}" aria-label="${icon.slice(3)}"><i class="bi ${icon}"></i></button>`)}</div></div>
    <div class="form-foot"><button type="button" class="btn btn-danger-quiet" id="deleteFacilityBtn">Delete</button><button class="btn btn-primary" id="saveFacilityBtn" data-hint="ALT+S">Save Facility</button></div></form></div></div>`)
  const form = the<HTMLFormElement>('#facilityForm')
  const [name, rate, bill] = ['#facName', '#facRate', '#facBill'].map(box => the<HTMLInputElement>(box)) as [
    HTMLInputElement,
    HTMLInputElement,
    HTMLInputElement,
  ]
  let editing = { id: 0, prod_id: 0, icon: usualIcon }

  const offered = () => {
    const products = desk.hotel.products.filter(({ is_room }) => !is_room)
    const isService = ({ ledg_stat }: HotelProduct) => ledg_stat === 1
    return [...products.filter(isService), ...products.filter(product => !isService(product))]
  }
  const picker = suggest<HotelProduct>(bill, {
    // Back in the box, Enter takes the chosen product again, and not the first of all.
    rows() {
      const fitting = offered().filter(({ prod_name }) => nameRank(prod_name, bill.value) > 0)
      return wholeFirst(fitting, ({ prod_name }) => prod_name, bill.value).slice(0, MOST)
    },
    text: ({ prod_name }) => prod_name,
    line({ id, prod_name, ledg_stat, cgst, sgst }) {
      const gst = cgst + sgst
      const isService = ledg_stat === 1
      return html`<i class="bi ${isService ? 'bi-receipt' : 'bi-box'}"></i> ${prod_name} <small>${trimmedRupees(desk.price(id))}${gst > 0 && ` · GST ${gst}%`}${isService && ' · Service'}</small>`
    },
    key: ({ id }) => id,
    pick: ({ id }) => void (editing.prod_id = id),
    eager: true,
    wrap: true,
    best: 'offered',
    tabTakes: true,
    nothing: 'No match',
  })
  // A changed text means no product until one is picked.
  bill.addEventListener('input', () => void (editing.prod_id = 0))

  function choose(icon: string) {
    editing.icon = icon
    for (const button of form.querySelectorAll<HTMLElement>('[data-icon]')) button.ariaPressed = String(button.dataset.icon === icon)
  }
  const open = once(async (facility?: Facility) => {
    if (!desk.hotel.role.manager) return ui.alert('Facilities', 'Only Super Admin, Admin or Owner can change facilities.', 'info')
    form.reset()
    editing = { id: facility?.id ?? 0, prod_id: facility?.prod_id ?? 0, icon: '' }
    choose(facility?.icon || usualIcon)
    the('#facilityTitle').textContent = facility ? `Edit ${facility.fac_name}` : 'Add Facility'
    name.value = facility?.fac_name ?? ''
    rate.value = facility ? String(facility.rate_day) : ''
    picker.settle(desk.hotel.products.find(({ id }) => id === facility?.prod_id)?.prod_name ?? facility?.prod_name ?? '')
    the('#deleteFacilityBtn').hidden = !facility
    await openModal(modal)
  })

  /** Reads the facilities again, also when `saved` is missing: without an answer the change may be there all the same. */
  async function follow(saved: object | undefined, says: string) {
    if (saved) closeModal(modal)
    await desk.renew()
    draw()
    if (saved) ui.toast(says)
  }
  const save = once(async () => {
    const fac_name = name.value.trim()
    if (!fac_name) return tellFault({ title: 'Facility', text: 'Enter the facility name.', at: name })
    if (rate.value === '' || !(Number(rate.value) >= 0)) return tellFault({ title: 'Facility', text: 'Enter the rate per day.', at: rate })
    if (!editing.prod_id || !bill.value.trim())
      return tellFault({ title: 'Bill as', text: 'Select the product / service used to bill this facility.', at: bill })
    const facility = { ...editing, fac_name, rate_day: Number(rate.value) }
    await follow(await saveOrAlert('Saving...', () => ask('hotelFacilitySave', facility)), `${fac_name} saved`)
  })
  const remove = once(async () => {
    if (!(await ui.ask({ title: 'Delete facility?', text: 'Existing bookings keep it.', yes: 'Delete', no: 'Cancel', loses: true }))) return
    await follow(await saveOrAlert('Deleting...', () => ask('hotelFacilityDelete', editing.id)), 'Facility deleted')
  })

  form.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  form.addEventListener('click', ({ target }) => {
    const icon = (target as Element).closest<HTMLElement>('[data-icon]')?.dataset.icon
    if (icon) choose(icon)
  })
  the('#deleteFacilityBtn').addEventListener('click', () => void remove())
  the('#addFacilityBtn').addEventListener('click', () => void open())
  walkTiles(
    () => [...document.querySelectorAll<HTMLElement>('#facilityCards .card')],
    undefined,
    () => !the('#facPane').hidden && !topModal(),
  )
  the('#facilityCards').addEventListener('click', ({ target }) => {
    const id = Number((target as Element).closest<HTMLElement>('[data-facility]')?.dataset.facility)
    if (id) void open(desk.hotel.facilities.find(facility => facility.id === id))
  })
  addKeys([{ key: 'Alt+S', label: 'Save', group: 'This facility', when: () => isOpen(modal.id), act: () => form.requestSubmit() }])
  return { draw }
}
