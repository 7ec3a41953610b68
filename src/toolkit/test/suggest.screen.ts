// A small shop for trying suggestion lists: a party box, a product box with 100,000 products, and a search that answers late.
import { show, the } from '../page/dom.ts'
import { suggest } from '../page/suggest.ts'
import { html } from '../rules/html.ts'

document.body.dataset.kbdNofocus = '' // the tests put the cursor where they want it
show(html`<div class="sheet"><div class="inner row g-3">
  <div class="col-4"><label>Customer</label><input class="form-control" id="customerSearch" value="Anand Stores"></div>
  <div class="col-8"><label>Product</label><input class="form-control" id="productSearch"></div>
  <div class="col-4"><label>Brand</label><input class="form-control" id="brand"></div>
  <div class="col-4"><label>Ledger</label><input class="form-control" id="ledger"></div>
  <p id="picked" class="col-4"></p>
</div></div><div style="height: 2000px"></div>`)

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const say = (text: string) => void (the('#picked').textContent += `${text};`)
const within = (typed: string) => (name: string) => name.toLowerCase().includes(typed.toLowerCase())

const parties = ['Anand Stores', 'Lakshmi Provision Stores', 'Sri Venkateshwara Wholesale Provisions & General Merchants, Chikkamagaluru', 'Royal Sweets']
suggest(box('customerSearch'), {
  rows: typed => parties.filter(within(typed)),
  text: name => name,
  key: name => parties.indexOf(name),
  pick: name => say(`party ${name}`),
  nothing: 'No match',
  wrap: true,
})

const products = Array.from({ length: 100_000 }, (_, i) => ({ id: i + 1, name: `Basmati Rice ${i + 1}`, stock: i % 7, price: 100 + (i % 50) }))
suggest(box('productSearch'), {
  id: 'productDropdown',
  rows: typed => products.filter(({ name }) => within(typed)(name)),
  text: ({ name }) => name,
  key: ({ id }) => id,
  pick: ({ id }) => say(`product ${id}`),
  pause: 150,
  wrap: true,
})

suggest(box('brand'), {
  rows: typed => ['Amul Gold', 'Nandini', 'Amul'].filter(within(typed)),
  text: name => name,
  pick: name => say(`brand ${name}`),
  eager: true,
  free: true,
  follows: true,
})

// The shorter the text, the later the answer.
suggest(box('ledger'), {
  rows: async typed => {
    await new Promise(done => setTimeout(done, 200 / typed.length))
    say(`answered ${typed}`)
    return [`Answer to ${typed}`]
  },
  text: name => name,
  pick: () => {},
})
