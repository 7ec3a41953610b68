// The form of a beat: its name, its schedule, and its customers in the order of the visits.
import { ask, must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import { faultOf, isUnassigned, weekly } from '../rules/beat-form.ts'
import { frequencies } from '../rules/runs.ts'
import { beatCustomers, customersMarkup } from './beat-customers.ts'
import { beatSchedule, scheduleMarkup } from './beat-schedule.ts'
import { notDone } from './not-done.ts'
import { type Office, salesmenFor } from './office.ts'
import { options, readOrTold } from './tab-parts.ts'

/**
 * Draws the form of a beat into `form`, hidden at first. Call `open(id)` to edit a beat, `open()` for a new one. `opened` is called when the form appears,
 * `closed` when it is hidden. `closed` gets true when the list of beats must be read again.
 */
export function beatEditor(form: HTMLFormElement, office: Office, { opened, closed }: { opened: () => void; closed: (saved: boolean) => unknown }) {
  const { meta } = office
  const present = meta.salesmen.filter(({ has_left }) => !has_left)
  form.dataset.ownSave = ''
  form.innerHTML = html`<div class="inner"><h2 id="beatTitle"></h2>
    <div class="beat-fields"><div class="grow"><label for="beatName">Beat Name *</label><input class="form-control" id="beatName" maxlength="150"></div>
      <div class="grow"><label for="beatArea">Area</label><input class="form-control" id="beatArea" maxlength="150"></div>
      <div><label for="beatOwner">Salesman</label><select class="form-select" id="beatOwner" data-no-search="true"></select></div>
      <div><label for="beatFrequency">Frequency</label><select class="form-select" id="beatFrequency" data-no-search="true">${options(Object.entries(frequencies))}</select></div>
      <label class="form-check form-switch" for="beatActive"><input type="checkbox" class="form-check-input" role="switch" id="beatActive"> Active</label>
      <div class="grow"><label for="beatRemarks">Remarks</label><input class="form-control" id="beatRemarks" maxlength="500"></div></div>
    ${scheduleMarkup}
    ${customersMarkup}</div>
    <div class="form-foot"><button type="button" class="btn btn-quiet gives-up" id="cancelBeatBtn">Cancel</button><button class="btn btn-primary" id="saveBeatBtn">Save Beat<span class="key">ALT+S</span></button></div>`.text

  const box = <E extends HTMLElement = HTMLInputElement>(id: string) => the<E>(`#${id}`, form)
  let id = 0
  let isChanged = false
  /** True after a save was sent: without an answer it may have been done, so the list must be read again. */
  let isTried = false
  saveFirst(() => isChanged && 'ask')
  const changed = () => void (isChanged = true)

  const schedule = beatSchedule(form, office, { newFrequency: () => Number(box('beatFrequency').value), changed })
  const visits = beatCustomers(form, meta.customers, changed)

  function close(saved: boolean) {
    isChanged = false
    form.reset() // what was typed is gone with it
    form.hidden = true
    void closed(saved || isTried)
  }
  const save = once(async () => {
    const beat = {
      id,
      beat_name: box('beatName').value.trim(),
      area: box('beatArea').value,
      remarks: box('beatRemarks').value,
      schedules: schedule.lines(),
      salesman_id: Number(box('beatOwner').value),
      frequency: Number(box('beatFrequency').value),
      active_stat: Number(box('beatActive').checked),
    }
    const fault = faultOf(beat)
    if (fault) {
      if (fault.isName) box('beatName').focus()
      return ui.alert(fault.title, fault.text)
    }
    const text = 'The beat will show as Unassigned in the schedule. Save anyway?'
    if (isUnassigned(beat) && !(await ui.ask({ title: 'No salesman assigned', text, yes: 'Save', no: 'Cancel' }))) return
    isTried = true
    const saving = ui.busy('Saving beat...', async () => {
      const now = id ? await must('beatGet', { id }) : undefined
      return ask('beatSave', { ...beat, customers: visits.customerIds(now?.customers ?? []) })
    })
    const answer = await readOrTold(saving)
    if (!answer.success) return notDone(answer.message)
    ui.toast('Beat saved')
    close(true)
  })
  form.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  box('cancelBeatBtn').addEventListener('click', () => close(false))

  // Enter leads along the boxes to the customers, and saves nothing that is half typed.
  const boxes = ':is(input:not([type=checkbox]), select)'
  focusFlow('#beatEditor', [
    { at: `.beat-fields ${boxes}`, Enter: along(`.beat-fields ${boxes}, #shopSearch`) },
    { at: `.schedule ${boxes}`, Enter: along(`.schedule ${boxes}, #shopSearch`) },
  ])

  return {
    async open(beatId = 0) {
      if (meta.customers.length === 0) await ui.alert('No customers yet', 'Add customers in Customer / Supplier master first.', 'info')
      const saved = beatId ? await readOrTold(ui.busy('Loading beat...', () => must('beatGet', { id: beatId }))) : undefined
      id = beatId
      const only = present.length === 1 ? present[0]!.id : 0
      const { beat_name = '', area = '', remarks = '', salesman_id = only, frequency = weekly, active_stat = 1 } = saved?.beat ?? {}
      box('beatTitle').textContent = saved ? `Edit Beat — ${beat_name}` : 'New Beat'
      box('beatName').value = beat_name
      box('beatArea').value = area
      box('beatRemarks').value = remarks
      box('beatOwner').innerHTML = options([[0, '— Not assigned —'], ...salesmenFor(office, salesman_id)], salesman_id || 0).text
      box('beatFrequency').value = String(frequency || weekly)
      box('beatActive').checked = Boolean(active_stat)
      isChanged = isTried = false
      schedule.show(saved?.schedules)
      visits.show(saved?.customers ?? [])
      opened()
      form.hidden = false
      box('beatName').focus()
    },
  }
}
