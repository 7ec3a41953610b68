// A small website where guests order: the page behind the QR code of a table, and behind that of the company.
import type { Database } from '../src/books/database.ts'
import { canBeOrdered, foodTypes } from '../src/pos/rules/menu.ts'
import { extraOf } from '../src/pos/rules/tables.ts'
import { done, type Request, type Subsystem } from '../src/server/answers.ts'
import { areasOf } from '../src/server/dining.ts'
import { dishes, menuDetails } from '../src/server/menu.ts'
import { companyCodeIn, storefrontToken } from '../src/server/order-codes.ts'
import { dishPrices, orderAtTable, orderedOn, orderOnline } from '../src/server/visits.ts'
import { indiaClock } from '../src/toolkit/rules/calendar.ts'
import { asMarkup, html } from '../src/toolkit/rules/html.ts'
import { money } from '../src/toolkit/rules/inr.ts'
import { Refusal } from '../src/toolkit/rules/operations.ts'
import type { CloudAnswer } from './shared.ts'

/** How many dishes the page has at most. A shop may have more goods than a phone can show at once. */
const MOST = 500

export interface GuestAddress {
  place: 'table' | 'order'
  token: string
  code: string
}
export function guestAddress(path: string): GuestAddress | undefined {
  const [, place, token] = /^(table|order)\/([\w-]+)$/.exec(path) ?? []
  return token ? { place: place as GuestAddress['place'], token, code: companyCodeIn(token) } : undefined
}

/** By operation that makes a code: adds the address of the code's page (`url`, `urls`) to the usual answer, since this cloud has these pages itself. */
export const saysWhere: Record<string, (usual: CloudAnswer) => CloudAnswer> = {
  storefrontQr_desk: usual => async (request, at) => {
    const reply = await usual(request, at)
    return reply.token ? { ...reply, url: `${at.base}order/${reply.token}` } : reply
  },
  tableQr_desk: usual => async (request, at) => {
    const { data, ...reply } = await usual(request, at)
    const tokens = Object.entries((data as { tokens: Record<string, string> }).tokens)
    return { ...reply, data: { ...(data as object), urls: Object.fromEntries(tokens.map(([id, token]) => [id, `${at.base}table/${token}`])) } }
  },
}

/** The table that a token belongs to, and what everything costs more there. Undefined: nobody has this token. */
async function find(db: Database, { place, token }: Pick<GuestAddress, 'place' | 'token'>) {
  if (place === 'order') return (await storefrontToken(db)) === token ? { extra: 0 } : undefined
  const [table] = await db.find('dining_table_mas', { qr_token: token, stat: 1, del_flag: 0 })
  const area = table && (await areasOf(db)).find(({ area_name }) => area_name === table.area)
  return table && { table, extra: area ? extraOf(area) : 0 }
}

/** The dishes that are served now, each with the price that guests pay. */
async function served(db: Database, extra = 0) {
  const details = await menuDetails(db)
  const clock = indiaClock(new Date()).slice(11, 16)
  const offered = (await dishes(db)).filter(({ prod_id, category }) => category && canBeOrdered(details.get(prod_id), clock))
  const prices = await dishPrices(
    db,
    offered.map(({ prod_id }) => prod_id),
    extra,
  )
  return offered.flatMap(dish => {
    const { paid = 0 } = prices.get(dish.prod_id) ?? {}
    return paid > 0 ? [{ ...dish, paid, more: details.get(dish.prod_id) }] : []
  })
}

/** The page at an address, as HTML. Undefined: its code no longer works. */
export async function guestPage(db: Database, address: GuestAddress) {
  const found = await find(db, address)
  if (!found) return
  const [org] = await db.query<{ org_name: string }>('SELECT org_name FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1')
  const menu = (await served(db, found.extra)).slice(0, MOST)
  const pictures = new Map((await db.find('menu_category_mas', {})).map(row => [row.category, row.image_url]))
  const dish = ({ prod_id, prod_name, paid, more }: (typeof menu)[number]) => {
    const type = more?.food_type as keyof typeof foodTypes | null | undefined
    return html`<li data-id="${prod_id}" data-price="${paid}"><div>${type && html`<i class="food f${type}" title="${foodTypes[type]}"></i>`}<b>${prod_name}</b> <span>₹${money(paid)}</span>${
      more?.short_desc && html`<p>${more.short_desc}</p>`
    }</div><button type="button" data-by="-1" aria-label="Less ${prod_name}">−</button><output>0</output><button type="button" data-by="1" aria-label="More ${prod_name}">+</button></li>`
  }
  const sections = [...new Set(menu.map(({ category }) => category))].map(category => {
    const picture = pictures.get(category)
    return html`<h2${picture && html` style="background-image: linear-gradient(#0006, #0006), url(${picture}); color: #fff; padding: 40px 12px 8px"`}>${category}</h2><ul>${menu
      .filter(dish => dish.category === category)
      .map(dish)}</ul>`
  })
  const boxes = found.table
    ? html`<input name="pin" inputmode="numeric" placeholder="PIN from your waiter" aria-label="PIN" required>`
    : html`<input name="name" placeholder="Your name" aria-label="Your name" required><input name="phone" inputmode="tel" placeholder="Phone" aria-label="Phone" required>`
  return html`<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${org?.org_name}</title><style>${asMarkup(look)}</style>
    <header><b>${org?.org_name}</b>${found.table && html`<span>${found.table.area} · ${found.table.table_name}</span>`}</header><main>${sections}</main>
    <form><p role="status"></p><div>${boxes}<button>Order <span id="sum"></span></button></div></form><script>${asMarkup(script)}</script></html>`.text
}

const look = `* { box-sizing: border-box } body { max-width: 760px; margin: auto; font: 15px/1.4 system-ui, sans-serif; color: #0f2027 }
header { display: flex; justify-content: space-between; padding: 14px 12px; font-size: 18px } main { padding-bottom: 120px }
h2 { margin: 0; padding: 10px 12px; background: #f4f6f5 center / cover; font-size: 15px } ul { margin: 0; padding: 0; list-style: none }
li { display: flex; align-items: center; gap: 4px; padding: 8px 12px; border-bottom: 1px solid #dfe5e3 } li div { flex: 1 } p { margin: 2px 0; color: #5f6e76 }
button { min-width: 36px; height: 36px; border: 1px solid #cfd8d5; border-radius: 7px; background: #fff; font: inherit } output { width: 24px; text-align: center }
form { position: fixed; inset: auto 0 0; max-width: 760px; margin: auto; padding: 8px 12px; background: #fff; border-top: 1px solid #dfe5e3 } form div { display: flex; gap: 8px }
input { flex: 1; min-width: 0; padding: 0 10px; border: 1px solid #cfd8d5; border-radius: 7px; font: inherit } form button { padding: 0 16px; background: #0b7a6f; color: #fff }
.food { display: inline-block; width: 11px; height: 11px; margin-right: 6px; border: 1.5px solid; background: radial-gradient(circle, currentColor 3px, transparent 3.5px) }
.f1 { color: #187745 } .f2 { color: #b42318 } .f3 { color: #c98a00 }`

/** Runs on the guest's phone. */
const script = `const form = document.querySelector('form'), said = document.querySelector('[role=status]'), cart = new Map()
const draw = () => {
  let sum = 0
  for (const row of document.querySelectorAll('li')) {
    const qty = cart.get(row.dataset.id) || 0
    row.querySelector('output').textContent = qty
    sum += qty * row.dataset.price
  }
  document.querySelector('#sum').textContent = sum ? '₹' + sum.toLocaleString('en-IN', { minimumFractionDigits: 2, maximumFractionDigits: 2 }) : ''
}
document.addEventListener('click', ({ target }) => {
  const by = Number(target.dataset.by), row = by && target.closest('li')
  if (row) cart.set(row.dataset.id, Math.max((cart.get(row.dataset.id) || 0) + by, 0)), draw()
})
form.addEventListener('submit', async event => {
  event.preventDefault()
  const items = [...cart].filter(([, qty]) => qty > 0).map(([prod_id, qty]) => ({ prod_id: Number(prod_id), qty }))
  if (items.length === 0) return void (said.textContent = 'Choose something first.')
  const button = form.querySelector('button')
  button.disabled = true
  try {
    const sent = { ...Object.fromEntries(new FormData(form)), items }
    const reply = await (await fetch(location.href, { method: 'POST', body: JSON.stringify(sent) })).json()
    said.textContent = reply.success ? reply.data.says : reply.message
    if (reply.success) cart.clear(), draw()
  } catch {
    said.textContent = 'No connection. Ask your waiter whether your order has arrived before you send it again.'
  }
  button.disabled = false
})`

/** Takes the orders of guests. They have no login: the token says where they are, and at a table the PIN proves that somebody sits there. */
export const guests: Subsystem = {
  tables: {},
  open: {
    async guestOrder({ place, token, pin, name, phone, items }: Request, { db }) {
      const found = await find(db, { place, token: String(token) })
      if (!found) throw new Refusal('This code no longer works')
      const wanted = (Array.isArray(items) ? items : []).map(({ prod_id, qty }) => ({ prod_id: Number(prod_id), qty: Number(qty) }))
      const menu = new Map((await served(db)).map(({ prod_id, prod_name }) => [prod_id, prod_name]))
      if (wanted.length === 0 || wanted.some(({ prod_id, qty }) => !menu.has(prod_id) || !Number.isInteger(qty) || qty < 1 || qty > 99))
        throw new Refusal('One of these can’t be ordered any more. Load the page again.')
      if (!found.table) {
        const { number } = await orderOnline(db, `${name}, ${phone}`, wanted)
        return done({ says: `Thank you! Your order has the number ${number}.` })
      }
      const visit = await orderAtTable(db, { table_id: found.table.id, pin: String(pin) }, wanted)
      const ordered = await orderedOn(db, visit)
      return done({ says: `Thank you! Ordered so far: ${ordered.map(({ prod_id, qty }) => `${qty} ${menu.get(prod_id) ?? ''}`.trim()).join(', ')}` })
    },
  },
  answers: {},
}
