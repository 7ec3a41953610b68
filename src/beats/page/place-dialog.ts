// The pop-up for the position of a shop: found by this PC, or pasted from a map. Navigation and routes lead there.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Point } from '../operations.ts'
import { readPoint } from '../rules/points.ts'
import type { Call, DayState } from './day.ts'
import { dialog } from './dialog.ts'
import { notDone } from './not-done.ts'
import { findPosition, noPosition } from './position.ts'

const LIMIT_MS = 8000
/** In metres: a position that is less exact may be in another street. */
const ROUGH = 200
const example = '12.9715987, 77.5945627'

const whyNot: Record<number, string> = {
  [noPosition.refused]: 'Location access is turned off for desktop apps on this computer.',
  [noPosition.late]: 'The computer took too long to find a location (Wi-Fi must be ON to locate a laptop).',
}
const otherwise = 'This computer could not get a location (turn ON Wi-Fi and Windows Location).'

const written = ({ lat, lng }: Point) => `${lat}, ${lng}`

/** Returns the function that opens the pop-up for a shop's position. There the user finds or types the position, and saves it. `known`: the saved position. */
export function placeDialog(day: DayState): (call: Call, known: Point | null) => Promise<unknown> {
  let call: Call
  const { modal, box, open } = dialog({
    id: 'shopPlace',
    save: 'Save',
    body: html`<button type="button" class="btn btn-quiet" id="findPlace"><i class="bi bi-crosshair"></i> Use current location</button><p id="placeSays" role="status"></p>
      <div><label for="placeText">Latitude, Longitude</label><input class="form-control" id="placeText" name="place" data-inr-skip placeholder="${example} (paste from Google Maps)"></div>
      <label class="tick" id="placeOfShop"><input type="checkbox" class="form-check-input" name="save_customer" checked> Also save as this customer's shop location (used for Navigate / Route)</label>`,
    async submit() {
      const point = readPoint(box('place').value)
      if (!point) return tellFault({ title: 'Enter latitude, longitude', text: `Example: ${example}`, at: box('place') })
      const { visit, cus_id } = call.shop
      const save_customer = box('save_customer').checked
      const answer = await ui.busy('Saving...', () =>
        visit ? ask('beatVisitGeo', { visit_id: visit.id, ...point, save_customer }) : ask('beatCusGeoSave', { cus_id, ...point }),
      )
      if (!answer.success) return notDone(answer.message)
      ui.toast('Location saved')
      void day.load()
      return true
    },
  })
  const say = (text: Markup | string) => void (the('#placeSays', modal).innerHTML = html`${text}`.text)

  /** Counts the searches. Only the last one is used, and only until the user types a position or opens another shop. */
  let searches = 0
  async function find() {
    const own = ++searches
    say('Finding your location…')
    const { at, why } = await findPosition(LIMIT_MS)
    if (own !== searches || !modal.classList.contains('show')) return
    if (!at) {
      return say(
        html`${whyNot[why!] ?? otherwise} <button type="button" class="link" id="placeSettings">Open Location settings</button> — turn ON <b>Location services</b> and <b>Let desktop apps access your location</b>, then try again.<br>Or open Google Maps, long-press the shop, copy the numbers and paste them below.`,
      )
    }
    box('place').value = `${at.lat.toFixed(7)}, ${at.lng.toFixed(7)}`
    const rough = Number(at.acc) > ROUGH ? ' — paste from Google Maps for the exact shop point' : ''
    say(at.acc ? `Location found (accuracy about ±${at.acc} m${rough}).` : 'Location found.')
  }
  function endSearch() {
    searches++
    say('')
  }
  box('place').addEventListener('input', endSearch)
  modal.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('#findPlace')) void find()
    if ((target as Element).closest('#placeSettings')) void ask('beatLocationSettings')
  })

  return (at: Call, known: Point | null) => {
    call = at
    box('place').value = known ? written(known) : ''
    box('save_customer').checked = true
    the('#placeOfShop', modal).hidden = !at.shop.visit
    endSearch()
    return open('Capture Location')
  }
}
