// The page for the restaurant's menu, which guests read on their phones: pictures of categories, and details of dishes.
import { show, the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { imagesPane, menuImages } from './menu-images.ts'
import { menuProducts, productsPane } from './menu-products.ts'
import './menu-master.css'

/**
 * Each key is also the id of a section below and the `data-tab` of its button, so a renamed key
 * must change in the markup, too.
 */
const tabs = { images: 'Category Images', products: 'Product Details' }
type Tab = keyof typeof tabs

// Both sections start hidden; the call of `open` at the end shows the first one.
show(
  html`<div class="page-head"><h1>Restaurant Menu</h1><div class="tabs" role="tablist">${Object.entries(tabs).map(
    ([tab, name]) => html`<button type="button" class="tab" role="tab" data-tab="${tab}">${name}</button>`,
  )}</div></div><section id="images" data-no-unsaved hidden>${imagesPane}</section><section id="products" hidden>${productsPane}</section>`,
)

function open(tab: Tab) {
  for (const button of document.querySelectorAll<HTMLElement>('[data-tab]')) {
    const on = button.dataset.tab === tab
    button.classList.toggle('active', on)
    button.ariaSelected = String(on)
    the(`#${button.dataset.tab}`).hidden = !on
  }
  // This comes after the loop, because a box in a hidden section can't take the focus.
  the(`#${tab} input[type=search]`).focus()
}
/**
 * Keeps Alt+1 and Alt+2 from switching the tab beneath an open pop-up.
 */
const isHere = () => !topModal()
for (const button of document.querySelectorAll<HTMLElement>('[data-tab]')) button.addEventListener('click', () => open(button.dataset.tab as Tab))
addKeys([
  { key: 'Alt+1', label: tabs.images, when: isHere, act: () => open('images') },
  { key: 'Alt+2', label: tabs.products, when: isHere, act: () => open('products') },
])

const [readImages, readProducts] = [menuImages(), menuProducts()]
await ui.busy('Please wait...', () => Promise.all([readImages(), readProducts()]))
// With `?tab=products` the dishes open; another value, or none, gives the pictures. So `open` gets
// no unknown name, for which its selector would find no section.
open(new URLSearchParams(location.search).get('tab') === 'products' ? 'products' : 'images')
