// The choice of an area in the forms of tables. A new area can be entered right there.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { areaOf, extraOf, extraText, firstArea } from '../rules/tables.ts'
import { readAreas, saveArea, tableMaster } from './known-tables.ts'

/** The element that takes the cursor: a list that can be searched has its own box after it. */
const shown = (list: HTMLSelectElement) => (list.dataset.ssEnhanced ? (list.nextElementSibling as HTMLElement) : list)

/**
 * Adds the button "New area", with a small form, to a list of areas. Returns `fill`, which puts the present areas into the list and chooses the one named
 * `wanted`.
 */
export function areaPicker(list: HTMLSelectElement): { fill(wanted: string): void } {
  const block = list.closest('[class*=col-]')!
  const id = (part: string) => `${list.id}_${part}`
  the('label', block).insertAdjacentHTML(
    'afterend',
    html`<button type="button" class="new-one" tabindex="-1" ${!tableMaster.isManager && html`hidden`}>New area</button>`.text,
  )
  block.insertAdjacentHTML(
    'beforeend',
    html`<div class="new-area" data-no-unsaved hidden><div><label for="${id('name')}">New Area / Floor</label><input class="form-control" id="${id('name')}" maxlength="30" placeholder="e.g. 3rd Floor AC" autocomplete="off"></div>
      <div><label for="${id('price')}">Extra Price / Item</label><input class="form-control amount" type="number" id="${id('price')}" max="9999.99" step="any" placeholder="0"></div>
      <button type="button" class="btn btn-quiet" data-add>Add</button><button type="button" class="btn btn-quiet" data-cancel title="Cancel"><i class="bi bi-x-lg"></i></button></div>`
      .text,
  )
  const row = the('.new-area', block)
  const boxes = { name: the<HTMLInputElement>(`#${CSS.escape(id('name'))}`, row), price: the<HTMLInputElement>(`#${CSS.escape(id('price'))}`, row) }

  function show(on: boolean) {
    row.hidden = !on
    boxes.name.value = boxes.price.value = ''
    if (on) boxes.name.focus()
  }
  function offer(wanted: string) {
    const names = tableMaster.areas.length > 0 ? tableMaster.areas.map(({ area_name }) => area_name) : [firstArea]
    const chosen = areaOf(
      names.map(area_name => ({ area_name })),
      wanted,
    )?.area_name
    if (wanted && !chosen) names.push(wanted)
    list.innerHTML = html`${names.map(name => {
      const extra = extraOf(areaOf(tableMaster.areas, name) ?? {})
      return html`<option value="${name}">${name}${extra > 0 && ` (${extraText(extra)} per item)`}</option>`
    })}`.text
    list.value = chosen ?? (wanted || names[0]!)
  }
  function fill(wanted: string) {
    offer(wanted)
    show(false)
  }
  async function add() {
    const saved = await saveArea(boxes)
    if (!saved) return void readAreas().then(() => offer(list.value)) // without an answer it may be saved all the same
    fill(saved)
    list.dispatchEvent(new Event('change', { bubbles: true }))
    shown(list).focus()
  }

  the('.new-one', block).addEventListener('click', () => show(Boolean(row.hidden)))
  the('[data-add]', row).addEventListener('click', () => void add())
  the('[data-cancel]', row).addEventListener('click', () => {
    show(false)
    shown(list).focus()
  })
  row.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || !(event.target as Element).matches('input')) return
    event.preventDefault() // Enter must not save the form around this box
    event.stopPropagation()
    void add()
  })
  return { fill }
}
