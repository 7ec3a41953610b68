// The tab with the hotel's rooms as cards, and the form for a room. Every room is a service of its own, so that it has its own line, price and GST on bills.
import { ratesFor, taxField } from '../../masters/page/service-fields.ts'
import { hasOtherPrice } from '../../masters/rules/service.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { along, focusFlow, formStops } from '../../toolkit/page/focus-flow.ts'
import { keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { type Field, recordForm } from '../../toolkit/page/record-form.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import type { Room } from '../operations.ts'
import { cleanRoomNo, type RoomBoxes, roomFault, roomProdName, roomService, usualSac } from '../rules/rooms.ts'
import { READY, roomWords } from '../rules/stay.ts'
import { type Desk, doneOr, readOrAlert } from './desk.ts'
import { type PhotoViewer, photoPane, photosMarkup } from './photos.ts'

export const roomsMarkup = html`<div class="filters"><span class="muted" id="roomCount"></span>
  <input type="search" class="form-control list-search" id="cardSearch" placeholder="Room, floor, type" aria-label="Room, floor, type" autocomplete="off">
  <button type="button" class="btn btn-quiet" id="addRoomBtn">Add Room</button></div><div class="cards" id="roomCards"></div>`

const looks = ['good', 'warn', 'bad']

/**
 * Makes the tab where rooms are added, changed and deleted. Returns `draw`, which shows them as the desk has them, and `add`, which opens the form for a new
 * room. `view` shows photos in full size.
 */
export function showRoomMaster(desk: Desk, view: PhotoViewer) {
  const search = the<HTMLInputElement>('#cardSearch')
  const cards = keptRows(the('#roomCards'))
  const form = roomForm(desk, view, () => draw())

  function draw() {
    const { rooms, role } = desk.hotel
    the('#roomCount').textContent = counted(rooms.length, 'room')
    the('#addRoomBtn').hidden = !role.manager
    const typed = search.value.trim().toLowerCase()
    const found = rooms.filter(({ room_no, floor_name, room_type }) => [room_no, floor_name, room_type].some(text => text.toLowerCase().includes(typed)))
    const [title, text] = rooms.length > 0 ? ['No rooms match', 'Clear the search.'] : ['No rooms yet', 'Click “Add Room” to create your first room.']
    cards.show(
      found.length > 0 ? found.map(room => [String(room.id), card(room)]) : [['empty', html`<div class="sheet empty"><h2>${title}</h2><p>${text}</p></div>`]],
    )
  }
  function card(room: Room) {
    const photos = desk.photosOf(room.id)
    const gst = room.cgst + room.sgst
    return html`<button type="button" class="sheet card" data-card="${room.id}"><span class="card-photo">${photos[0] ? html`<img src="${photos[0].small}" alt="" loading="lazy">` : html`<i class="bi bi-image"></i>`}</span>
      <b>${room.room_no}</b><span class="badge-soft ${looks[room.room_stat] ?? 'good'}">${roomWords[room.room_stat] ?? roomWords[READY]}</span><strong>${trimmedRupees(room.rate_day)}/day</strong>
      <span class="card-type">${room.room_type}</span><span class="muted">${room.floor_name} <i class="bi bi-person"></i> ${room.max_adults}${photos.length > 0 && html` <i class="bi bi-images"></i> ${photos.length}`}</span>
      <small class="muted"><i class="bi bi-receipt"></i> ${room.prod_name || '—'}${gst > 0 && ` · GST ${gst}%`}</small></button>`
  }
  search.addEventListener('input', draw)
  the('#addRoomBtn').addEventListener('click', () => void form.open())
  the('#roomCards').addEventListener('click', ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-card]')?.dataset.card
    if (id) void form.open(desk.room(Number(id)))
  })
  return { draw, add: () => form.open() }
}

const fields = (taxes: Field<RoomBoxes>[]): Field<RoomBoxes>[] => [
  { name: 'id', id: 'room_id', label: '', kind: 'hidden', start: 0, blank: true },
  { name: 'room_no', label: 'Room number', required: true, wide: 3 },
  { name: 'room_type', label: 'Room type', wide: 5 },
  { name: 'rate', id: 'rate_day', label: 'Rate per day', kind: 'amount', start: null, required: true, wide: 2 },
  { name: 'max_adults', label: 'Adults', kind: 'amount', start: 2, wide: 2 },
  { name: 'floor_name', label: 'Floor', wide: 5 },
  { name: 'floor_ord', label: 'Floor order', kind: 'amount', start: 0, wide: 2 },
  ...taxes,
  { name: 'descr', label: 'Description', wide: 12 },
]

function roomForm(desk: Desk, view: PhotoViewer, changed: () => void) {
  let built: ReturnType<typeof build> | undefined
  return {
    open: once(async (room?: Room) => {
      if (!desk.hotel.role.manager) return ui.alert('Room Master', 'Only Super Admin, Admin or Owner can change rooms.', 'info')
      // The GST rates must be read first: without them rooms would be saved without tax.
      const rates = built ? [] : await readOrAlert(() => ui.busy('Opening…', () => must('getTaxes')))
      if (!rates) return
      built ??= build(rates)
      await built(room)
    }),
  }

  function build(rates: Awaited<ReturnType<typeof must<'getTaxes'>>>) {
    const { gst } = desk
    const form = recordForm<RoomBoxes>(
      fields([
        { ...taxField(rates), id: 'room_tax', label: 'GST %', required: true, wide: 3 },
        { name: 'hsn_code', id: 'room_sac', label: 'SAC code', longest: 8, required: true, wide: 2 },
      ]),
      {
        prefix: 'r_',
        checks: [
          boxes => roomFault({ ...boxes, id: kept?.id ?? 0 }, { gst, rooms: desk.hotel.rooms }),
          async ({ room_no }) => {
            const name = roomProdName(cleanRoomNo(room_no))
            if (!(await ask('checkProductExist', { prod_name: name, id: kept?.id }))) return
            if (await isOwn(name)) return
            const text = `An item called "${name}" already exists in your products / services. Use another room number, or rename that item.`
            return { title: 'Room', text, field: 'room_no' }
          },
        ],
      },
    )
    const modal =
      addElement(html`<div class="modal" id="roomModal" tabindex="-1" aria-labelledby="roomTitle"><div class="modal-dialog modal-lg"><form class="modal-content" id="roomForm" autocomplete="off" novalidate>
      <div class="modal-header"><h2 class="modal-title" id="roomTitle"></h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)" aria-label="Close"></button></div>
      <div class="modal-body">${form.markup}<div class="room-more"><div class="tabs" id="roomStatus" role="group" aria-label="Housekeeping">${roomWords.map((word, stat) => html`<button type="button" class="tab" data-stat="${stat}">${word}</button>`)}</div><span class="muted" id="billAs"></span></div>${photosMarkup}</div>
      <div class="form-foot"><button type="button" class="btn btn-danger-quiet" id="deleteRoomBtn">Delete</button><button class="btn btn-primary" id="saveRoomBtn" data-hint="ALT+S">Save Room</button></div></form></div></div>`)
    const element = the<HTMLFormElement>('#roomForm')
    const photos = photoPane(() => desk, view, changed)
    const taxBox = form.box('tax_id') as HTMLSelectElement
    const taxOf = () => Number(taxBox.selectedOptions[0]?.dataset.tax) || 0
    for (const name of ['tax_id', 'hsn_code'] as const) form.showField(name, gst)
    for (const name of ['room_type', 'floor_name'] as const)
      suggest<string>(form.box(name) as HTMLInputElement, {
        rows: typed => [...new Set(desk.hotel.rooms.map(room => room[name]))].filter(text => text !== '' && text.toLowerCase().includes(typed.toLowerCase())),
        text: text => text,
        pick: () => {},
        eager: true,
        free: true,
      })

    /** The room as the server has it. For a new room: the service that an earlier try has saved. */
    let kept: Room | undefined
    /** True when the room itself is saved, and not only its service. */
    let isSaved = false
    /** The name of a new service whose save got no answer. */
    let inDoubt = ''
    let stat = READY

    async function isOwn(name: string) {
      if (kept || inDoubt !== name) return false
      const found = (await must('getProducts')).find(product => product.prod_name === name)
      if (found) kept = { ...found, rate_day: found.prod_price } as Room
      return found !== undefined
    }
    function say() {
      const { room_no, hsn_code } = form.collect()
      const name = roomProdName(cleanRoomNo(room_no) || '<no>')
      the('#billAs').innerHTML =
        html`<i class="bi bi-receipt"></i> ${name} <small>Service${gst && ` · GST ${taxOf()}%`}${gst && hsn_code.trim() && ` · SAC ${hsn_code.trim()}`}</small>`.text
    }
    function choose(chosen: number) {
      stat = chosen
      for (const button of the('#roomStatus').children) {
        const isIt = Number((button as HTMLElement).dataset.stat) === stat
        button.classList.toggle('active', isIt)
        button.ariaPressed = String(isIt)
      }
    }
    function showState() {
      the('#roomTitle').textContent = isSaved ? `Edit Room ${kept!.room_no}` : 'Add Room'
      the('#deleteRoomBtn').hidden = !isSaved
      photos.show(isSaved ? kept!.id : 0)
      say()
    }

    const save = once(async () => {
      const boxes = form.collect()
      const approved = await readOrAlert(() => form.approved(boxes))
      if (!approved) return
      const room_no = cleanRoomNo(boxes.room_no)
      const product = roomService({ ...boxes, id: kept?.id ?? 0 }, { gst, tax: taxOf() }, kept)
      const answer = await ui.busy('Saving room...', () => {
        if (!kept) return ask('addProduct', product)
        return kept.batch_id && hasOtherPrice(kept, product.prod_price)
          ? ask('updateProductAndBatch', { product, before: kept })
          : ask('updateProduct', product)
      })
      if (!answer.success) {
        if (!kept) inDoubt = product.prod_name
        return ui.alert('Room', answer.message || (kept ? 'Could not update the room service.' : 'Could not create the room service.'), 'error')
      }
      const { id = kept?.id, batch_id = kept?.batch_id } = answer as { id?: number; batch_id?: number }
      kept = { ...kept, ...product, id, batch_id } as unknown as Room
      const { room_type, floor_name, floor_ord, max_adults, descr } = boxes
      const own = {
        id: Number(id),
        room_no,
        room_type: room_type.trim(),
        floor_name: floor_name.trim(),
        floor_ord,
        max_adults,
        room_stat: stat,
        descr: descr.trim(),
      }
      if (!(await doneOr('Saving room...', () => ask('hotelRoomSave', own)))) return
      await desk.renew()
      kept = desk.room(own.id) ?? { ...kept, ...own }
      changed()
      if (isSaved) {
        closeModal(modal)
        return void ui.toast(`Room ${room_no} saved`)
      }
      isSaved = true
      showState()
      ui.toast(`Room ${room_no} created — add photos now if you like`, 'success', '', 4000)
    })

    const remove = once(async () => {
      const { id, room_no } = kept!
      const text = 'Its service is deleted too. Past bookings and invoices stay.'
      if (!(await ui.ask({ title: `Delete Room ${room_no}?`, text, yes: 'Delete', no: 'Cancel', loses: true }))) return
      if (!(await doneOr('Deleting...', () => ask('hotelRoomCheckDelete', id)))) return
      const { success, message } = await ui.busy('Deleting...', () => ask('deleteProduct', id))
      if (!success) return ui.alert('Room', message || 'Could not delete the room.', 'error')
      closeModal(modal)
      await desk.renew()
      changed()
      ui.toast(`Room ${room_no} deleted`)
    })

    element.addEventListener('submit', event => {
      event.preventDefault()
      void save()
    })
    element.addEventListener('input', say)
    element.addEventListener('change', say)
    the('#deleteRoomBtn').addEventListener('click', () => void remove())
    the('#roomStatus').addEventListener('click', ({ target }) => {
      const chosen = (target as HTMLElement).dataset.stat
      if (chosen) choose(Number(chosen))
    })
    focusFlow('#roomForm', [{ at: 'input, select', Enter: along(formStops) }])
    addKeys([{ key: 'Alt+S', label: 'Save', group: 'This room', when: () => isOpen(modal.id), act: () => element.requestSubmit() }])

    return async (room?: Room) => {
      kept = room
      isSaved = room !== undefined
      inDoubt = ''
      const last = desk.hotel.rooms.at(-1)
      form.reset()
      form.setOptions('tax_id', ratesFor(rates, room))
      const { tax_id = last?.tax_id ?? 0, hsn_code = '' } = room ?? {}
      form.put({ floor_ord: 0, max_adults: 2, ...room, rate: room?.rate_day ?? null, tax_id, hsn_code: hsn_code || last?.hsn_code || usualSac })
      choose(room?.room_stat ?? READY)
      showState()
      await openModal(modal)
    }
  }
}
