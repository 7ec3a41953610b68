// The form for what guests read about a dish of the menu.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { type Field, recordForm } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { exactMoney } from '../../toolkit/rules/inr.ts'
import { foodTypes, inOrder, type MenuDetails, type MenuProduct, slotFault } from '../rules/menu.ts'
import { menuTimes } from './menu-times.ts'

type Boxes = Omit<MenuDetails, 'time_slots'>

const longest = 500
const fields: Field<Boxes>[] = [
  { name: 'short_desc', label: 'Short Description', kind: 'lines', wide: 12, longest },
  {
    name: 'food_type',
    label: 'Food Type',
    kind: 'choice',
    start: null,
    wide: 6,
    options: [{ value: '', text: 'Not set' }, ...Object.entries(foodTypes).map(([code, text]) => ({ value: Number(code), text }))],
    canBeNone: true,
  },
  { name: 'is_available', label: 'Available', kind: 'switch', start: 1, wide: 6 },
  { name: 'about_item', label: 'About This Item', kind: 'lines', wide: 12 },
  { name: 'ingredients', label: 'Ingredients', kind: 'lines', wide: 6 },
  { name: 'allergen_info', label: 'Allergen Information', kind: 'lines', wide: 6 },
]
const form = recordForm(fields, { prefix: 'menu_' })

export const dishPane = html`<div class="menu-dish"><p class="muted nothing-here" id="noDish">Pick a product to enter what your guests read about it.</p>
    <form class="sheet" id="dishForm" autocomplete="off" novalidate hidden><div class="inner"><header id="dishHead"></header>
      ${form.line('short_desc')}<p class="said-below" id="dishLength"></p>${form.line('food_type', 'is_available')}
      <div id="dishTimes"><span class="label">Menu Times</span><div></div></div>${form.line('about_item')}${form.line('ingredients', 'allergen_info')}</div>
      <div class="form-foot"><span class="badge-soft good me-auto" id="dishSaved">Menu details saved</span><button class="btn btn-primary">Save<span class="key">ALT+S</span></button></div></form></div>`

/** The picture of a dish, or an empty frame. `url` is empty without a picture. */
export const dishPicture = (url: string) => (url ? html`<img src="${url}" alt="" loading="lazy">` : html`<span class="no-picture"></span>`)

const headOf = ({ prod_name, category, brand_name, prod_price, image_url }: MenuProduct) =>
  html`${dishPicture(image_url)}<div><h2>${prod_name}</h2><span class="muted">${[category, brand_name].filter(Boolean).join(' · ') || 'No category'}</span></div>
      ${prod_price !== null && html`<b class="ms-auto">₹${exactMoney(prod_price)}</b>`}`

/**
 * Connects the form for a dish; `dishPane` must be on the page. `show(id)` opens a dish, and returns true when it is open. `saved` runs after each save, with
 * the dish's id and new details.
 */
export function dishForm(saved: (prod_id: number, details: Boxes) => void) {
  const times = menuTimes(the('#dishTimes > div'))
  const element = the<HTMLFormElement>('#dishForm')
  let open: MenuProduct | undefined
  /** The form's content when it was opened or last saved. */
  let kept = ''
  const entered = () => ({ ...form.collect(), time_slots: times.read() })

  /** Shows the length of the description, and the times of a dish that is available. */
  function follow() {
    the('#dishLength').textContent = `${form.box('short_desc').value.length}/${longest}`
    the('#dishTimes').hidden = !(form.box('is_available') as HTMLInputElement).checked
  }

  /** Reads a dish and opens it, after asking about unsaved changes. True when it is open. */
  const show = once(async (prod_id: number) => {
    if (open && open.prod_id !== prod_id && JSON.stringify(entered()) !== kept) {
      const text = `The details of "${open.prod_name}" are not saved yet.`
      if (!(await ui.ask({ title: 'Discard changes?', text, yes: 'Yes, discard', no: 'No, stay', loses: true, startsOnNo: true }))) return false
    }
    try {
      const dish = await ui.busy('Loading…', () => must('readMenuProduct', { prod_id }))
      if (!dish) throw new Unanswered('This product no longer exists')
      open = dish
    } catch (error) {
      if (!(error instanceof Unanswered)) throw error
      await ui.alert('Could not open product', error.message, 'error')
      return false
    }
    const { details } = open
    the('#noDish').hidden = true
    element.hidden = false
    the('#dishHead').innerHTML = headOf(open).text
    if (details) form.fill({ ...details, is_available: details.is_available === 0 ? 0 : 1 })
    else form.reset()
    times.put(details?.time_slots ?? [])
    the('#dishSaved').hidden = !details
    follow()
    kept = JSON.stringify(entered())
    form.focus()
    return true
  })

  const save = once(async () => {
    if (!open) return
    const { prod_id } = open
    const { time_slots, ...details } = entered()
    const fault = details.is_available && slotFault(time_slots)
    if (fault) return ui.alert('Check the menu time', fault)
    const answer = await ui.busy('Saving…', () => ask('saveMenuDetails', { prod_id, ...details, ...(details.is_available && { time_slots }) }))
    if (!answer.success) return ui.alert('Could not save', answer.message, 'error')
    if (details.is_available) times.put(inOrder(time_slots))
    kept = JSON.stringify(entered())
    the('#dishSaved').hidden = false
    saved(prod_id, details)
    ui.toast('Menu details saved', 'success', '', 1800)
  })

  for (const type of ['input', 'change']) element.addEventListener(type, follow)
  element.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  return {
    show,
    get openId() {
      return open?.prod_id
    },
  }
}
