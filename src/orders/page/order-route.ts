// The choice of an order's delivery route, and of the location on it where the goods go.
import { myPages } from '../../frame/page/my-pages.ts'
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { markChanged } from '../../toolkit/page/unsaved.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Route } from '../operations.ts'
import type { SalesOrder } from './sales-order.ts'

export const routeBox = html`<div class="order-route labelled"><label for="soRoute">Route</label><select class="form-select" id="soRoute"><option value="">— No route —</option></select></div>`

const product = '#productSearch'
const unread = 'The routes could not be read'
const chips = () => [...document.querySelectorAll<HTMLElement>('#soRouteLocs [data-location]:enabled')]
// Enter leads from the route to its locations, unless one is chosen, and from there to the products. This must be set up before the keys of the bill.
focusFlow('.order-route', [
  { at: 'input, select', Enter: () => (chips().some(({ ariaPressed }) => ariaPressed === 'true') ? product : (chips()[0] ?? product)) },
])

/** The routes to choose from. The route and location with which the order was saved are added if they were deleted since. */
function withOwn(routes: readonly Route[], saved: SalesOrder['now']['saved']): readonly Route[] {
  if (!saved?.route_id) return routes
  const { route_id, route_det_id, route_name, loc_name } = saved
  const none = { lat: null, lng: null, open_orders: 0 }
  const listed = routes.find(({ id }) => id === route_id)
  const route = listed ?? { ...none, id: route_id, route_name: route_name || 'Removed route', route_desc: '', locations: [] }
  const isMissing = route_det_id && !route.locations.some(({ id }) => id === route_det_id)
  const location = isMissing ? [{ ...none, id: route_det_id, loc_name: loc_name || 'Removed location' }] : []
  const whole = { ...route, locations: [...route.locations, ...location] }
  return listed ? routes.map(route => (route === listed ? whole : route)) : [...routes, whole]
}

/** Adds the choice of the delivery route, and of the location on it, to the order on the page. `routeBox` must be there already. */
export async function showRoute(bill: SalesOrder) {
  the('.bill-head').insertAdjacentHTML(
    'beforeend',
    html`<div class="route-stops"><span id="soRouteLocs"></span><span class="muted" id="soRouteHint"></span></div>`.text,
  )
  const select = the<HTMLSelectElement>('#soRoute')
  const stops = the('#soRouteLocs')
  const hint = the('#soRouteHint')
  let routes: Route[] = []
  /** The text when there is no route to choose. */
  let none = ''
  let makesRoutes = false
  /** The text for 0 other orders. Until the routes are read, nobody knows how many there are. */
  const noOthers = (where: string) => (['', unread].includes(none) ? none : `No other open orders ${where}`)

  function draw() {
    const { routeId, locationId, saved, status } = bill.now
    const all = withOwn(routes, saved)
    const route = all.find(({ id }) => id === routeId)
    /** The number of open orders, without this order itself. */
    const others = (open: number, isOwn: boolean) => Math.max(open - (isOwn && saved?.del_flag === 0 ? 1 : 0), 0)

    select.innerHTML = html`<option value="">— No route —</option>${all.map(
      ({ id, route_name, locations }) =>
        html`<option value="${id}">${route_name}${locations.length > 0 && ` (${counted(locations.length, 'location')})`}</option>`,
    )}`.text
    select.value = String(routeId ?? '')
    select.disabled = status !== 0

    if (!route) {
      stops.innerHTML = html`<span class="muted">${routes.length > 0 ? 'Pick a route to see the locations connected to it' : none}</span>`.text
      hint.innerHTML = html`${makesRoutes && html`<a href="/route_master" title="Create / edit routes">Route Master</a>`}`.text
      return
    }
    stops.innerHTML = html`${route.locations.map(({ id, loc_name, open_orders }, place) => {
      const count = others(open_orders, saved?.route_id === routeId && saved?.route_det_id === id)
      const says = count > 0 ? `${count} other open order(s) at this location` : noOthers('here')
      return html`<button type="button" class="stop-chip" data-location="${id}" aria-pressed="${String(id === locationId)}" title="${says}" ${status !== 0 && html`disabled`}><small>${place + 1}</small> ${loc_name}${count > 0 && html` <b>${count}</b>`}</button>`
    })}${route.locations.length === 0 && html`<span class="muted">This route has no locations yet</span>`}`.text
    const count = others(route.open_orders, saved?.route_id === routeId)
    hint.innerHTML = html`${
      count === 0
        ? noOthers('on this route')
        : html`${count} other open ${count === 1 ? 'order' : 'orders'} on this route · <a href="/salesOrderReport?route=${route.id}" title="See them in the Sales Order Report">View</a>`
    }`.text
  }

  select.addEventListener('change', () => {
    const routeId = Number(select.value) || null
    if (routeId !== bill.now.routeId) bill.change({ routeId, locationId: null }) // the chosen route, picked again, keeps its location
  })
  stops.addEventListener('click', ({ target }) => {
    const id = Number((target as Element).closest<HTMLElement>('[data-location]')?.dataset.location)
    if (!id) return
    const isChosen = id === bill.now.locationId
    bill.change({ locationId: isChosen ? null : id })
    markChanged(stops)
    the(isChosen ? `[data-location="${id}"]` : product).focus()
  })
  const here = () => chips().indexOf(document.activeElement as HTMLElement)
  bill.whenChanged((now, before) => {
    if (now.routeId !== before.routeId || now.locationId !== before.locationId || now.saved !== before.saved) draw()
  })
  addKeys([
    { key: 'Alt+4', label: 'Route', group: 'This order', act: '#soRoute' },
    { key: 'ArrowRight', when: () => here() >= 0, act: () => chips()[here() + 1]?.focus() },
    { key: 'ArrowLeft', when: () => here() > 0, act: () => chips()[here() - 1]!.focus() },
  ])
  draw()
  const [listed, open] = await Promise.all([must('routeList').catch(() => undefined), myPages()])
  routes = listed ?? []
  none = listed ? 'No routes yet — create them in Route Master' : unread
  makesRoutes = open.has('route_master')
  draw()
}
