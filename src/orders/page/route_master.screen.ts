// Delivery routes: their list, the stops of the open route in the order of travel, and a map of them.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { firstUsable } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { ignoreSecondClick } from '../../toolkit/page/double-tap.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { caretIn, putCaret } from '../../toolkit/page/retype.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Route } from '../operations.ts'
import { type EditedLocation, type EditedRoute, nextToPlace, noLocation, noRoute, pointsOf, routeToSave, type Stop } from '../rules/routes.ts'
import { openRouteMap } from './route-map.ts'
import './orders.css'

show(html`<div class="page-head"><h1>Routes</h1><span class="muted" id="routeCount"></span>
    <div class="head-tools"><button type="button" class="btn btn-quiet" id="newRouteBtn">+ New Route <span class="key">ALT+N</span></button></div></div>
  <div class="route-page"><section class="sheet"><div class="inner-sheet"><input type="search" class="form-control" id="routeSearch" placeholder="Route or location" autocomplete="off"></div>
      <ul class="route-list" id="routeList"></ul></section>
    <form class="sheet" id="routeForm" autocomplete="off" novalidate data-no-unsaved><div class="inner">
        <p class="route-title"><b id="routeTitle"></b> <span class="badge-soft warn" id="routeOrders"></span></p>
        <div class="row g-3"><div class="col-6"><label for="route_name">Main route <span class="needed">*</span></label><input class="form-control" id="route_name"></div>
          <div class="col-6"><label for="route_desc">Description</label><input class="form-control" id="route_desc"></div></div>
        <div class="stop-line start"><span>Start point</span><input class="form-control" id="route_lat" placeholder="Lat" aria-label="Latitude of the start"><input
            class="form-control" id="route_lng" placeholder="Lng" aria-label="Longitude of the start"><button type="button" class="icon-row" data-pick="start" title="Pick on the map"><i class="bi bi-geo-alt"></i></button></div>
        <div class="stops" id="locations"></div>
        <button type="button" class="btn btn-quiet" id="addLocationBtn">Add location <span class="key">ALT+A</span></button></div>
      <div class="form-foot"><button type="button" class="btn btn-danger-quiet" id="deleteBtn" hidden>Delete</button>
        <button class="btn btn-primary" id="saveBtn">Save <span class="key">ALT+S</span></button></div></form>
    <section class="sheet route-map"><div class="inner-sheet map-tools"><input type="search" class="form-control" id="placeSearch" placeholder="Search a place" autocomplete="off" data-no-unsaved><button
        type="button" class="btn btn-quiet" id="fitBtn" title="Show the whole route"><i class="bi bi-arrows-fullscreen"></i></button><button
        type="button" class="btn btn-quiet" id="openMapBtn" title="Open in Google Maps"><i class="bi bi-box-arrow-up-right"></i></button></div>
      <p class="pick-hint" id="pickHint" hidden></p><div id="map"></div></section></div>`)

const search = the<HTMLInputElement>('#routeSearch')
const list = the('#routeList')
const table = the('#locations')
const heads = { route_name: the<HTMLInputElement>('#route_name'), route_desc: the<HTMLInputElement>('#route_desc') }
const start = { lat: the<HTMLInputElement>('#route_lat'), lng: the<HTMLInputElement>('#route_lng') }

let routes: Route[] = []
/** Why the routes could not be read. */
let fault = ''
let route: EditedRoute = noRoute
/** The stop that the next click on the map places. */
let picking: Stop | undefined
let isChanged = false
saveFirst(() => isChanged && 'ask') // a moved or removed location is typed into no box

const map = openRouteMap(the('#map'), {
  clicked: at => picking !== undefined && place(picking, at),
  dragged: (stop, at) => put(stop, at),
})

/** Changes the open route and notes that it isn't saved. */
function change(changes: Partial<EditedRoute>) {
  route = { ...route, ...changes }
  isChanged = true
}
const changeLocation = (index: number, changes: Partial<EditedLocation>) =>
  change({ locations: route.locations.with(index, { ...route.locations[index]!, ...changes }) })
const drawMap = () => map.draw(pointsOf(route))

function drawList() {
  const typed = search.value.trim().toLowerCase()
  const found = routes.filter(({ route_name, locations }) =>
    [route_name, ...locations.map(({ loc_name }) => loc_name)].some(name => name.toLowerCase().includes(typed)),
  )
  the('#routeCount').textContent = String(routes.length)
  list.innerHTML = html`${found.map(
    ({ id, route_name, route_desc, open_orders, locations }) =>
      html`<li tabindex="0" data-route="${id}" class="${id === route.id && 'active'}"><b>${route_name}</b>${
        open_orders > 0 && html` <span class="badge-soft warn" title="Open sales orders on this route">${open_orders} open</span>`
      }<span class="muted">${[counted(locations.length, 'location'), route_desc].filter(Boolean).join(' · ')}</span>${
        locations.length > 0 &&
        html`<span class="muted way" title="${locations.map(({ loc_name }) => loc_name).join(' → ')}">${locations.map(({ loc_name }) => loc_name).join(' → ')}</span>`
      }</li>`,
  )}${found.length === 0 && html`<li class="nothing">${routes.length > 0 ? 'No match' : fault || html`No routes yet — click <b>New Route</b>`}</li>`}`.text
}

/** Draws the locations anew. The cursor stays in its box, such as when Esc ends the picking while a name is typed. */
function drawLocations() {
  const controls = () => [...table.querySelectorAll<HTMLElement>('input, button')]
  const before = document.activeElement as HTMLElement
  const cursor = controls().indexOf(before)
  const last = route.locations.length - 1
  const icon = (name: string, title: string, look: string, off = false) =>
    html`<button type="button" class="icon-row" data-${name} title="${title}" ${off && html`disabled`}><i class="bi ${look}"></i></button>`
  table.innerHTML = html`${route.locations.map(
    (
      { loc_name, lat, lng, open_orders },
      index,
    ) => html`<div class="stop-line ${picking === index && 'picked'}" data-index="${index}"><span class="muted">${index + 1}</span>
      <div><input class="form-control" data-field="loc_name" maxlength="150" placeholder="Location name" value="${loc_name}">${
        open_orders > 0 && html`<span class="badge-soft warn">${counted(open_orders, 'open order')}</span>`
      }</div><input class="form-control" data-field="lat" placeholder="Lat" value="${lat}"><input class="form-control" data-field="lng" placeholder="Lng" value="${lng}"><button
        type="button" class="icon-row ${picking === index && 'given'}" data-pick="${index}" title="Pick on the map"><i class="bi bi-geo-alt"></i></button>${icon('up', 'Move up', 'bi-arrow-up', index === 0)}${icon(
          'down',
          'Move down',
          'bi-arrow-down',
          index === last,
        )}${icon('remove', 'Remove location', 'bi-x-lg')}</div>`,
  )}`.text
  const after = controls()[cursor]
  after?.focus()
  if (after instanceof HTMLInputElement) putCaret(after, caretIn(before as HTMLInputElement)) // else the next letter would stand before the name
}

/** Names the stop that the next click on the map places. */
function drawHint() {
  const name = typeof picking === 'number' ? route.locations[picking]!.loc_name.trim() || `location ${picking + 1}` : 'start point'
  the('#pickHint').hidden = picking === undefined
  the('#pickHint').textContent = `Click on the map to place: ${name} · Esc to stop`
}

function pick(stop: Stop | undefined) {
  picking = stop
  drawHint()
  the('#map').classList.toggle('picking', stop !== undefined)
  the('[data-pick=start]').classList.toggle('given', stop === 'start')
  drawLocations()
}

/** Moves a stop to this point. */
function put(stop: Stop, at: { lat: number; lng: number }) {
  const point = { lat: String(Number(at.lat.toFixed(7))), lng: String(Number(at.lng.toFixed(7))) }
  if (stop === 'start') {
    change(point)
    start.lat.value = point.lat
    start.lng.value = point.lng
  } else changeLocation(stop, point)
  drawLocations()
  drawMap()
}
function place(stop: Stop, at: { lat: number; lng: number }) {
  put(stop, at)
  pick(nextToPlace(route, stop))
}

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))

function open(chosen?: Route) {
  const edited = ({ lat, lng, ...place }: Route['locations'][number]): EditedLocation => ({ ...place, lat: text(lat), lng: text(lng) })
  route = chosen
    ? { ...chosen, lat: text(chosen.lat), lng: text(chosen.lng), locations: chosen.locations.length > 0 ? chosen.locations.map(edited) : [noLocation] }
    : noRoute
  for (const [name, box] of Object.entries(heads)) box.value = text(route[name as keyof typeof heads])
  start.lat.value = route.lat
  start.lng.value = route.lng
  the('#routeTitle').textContent = chosen ? `Edit Route — ${chosen.route_name}` : 'New Route'
  the('#routeOrders').hidden = route.open_orders === 0
  the('#routeOrders').textContent = counted(route.open_orders, 'open sales order')
  the('#deleteBtn').hidden = !chosen
  isChanged = false
  pick(undefined)
  drawList()
  drawMap()
  map.fit(pointsOf(route))
  heads.route_name.focus()
}

/** Opens another route, or a new one, after asking about unsaved changes. */
async function leadTo(chosen?: Route) {
  const question = {
    title: 'Discard changes?',
    text: 'The route you are editing has unsaved changes.',
    yes: 'Discard',
    no: 'Keep editing',
    icon: 'question' as const,
    loses: true,
    startsOnNo: true,
  }
  if (!isChanged || (await ui.ask(question))) open(chosen)
}

/**
 * Reads the routes, and then opens the one with this id, unless the user has typed or opened something else meanwhile. If they can't be read, the open route
 * stays as it was typed.
 */
async function reload(id?: number) {
  const before = route
  try {
    routes = await must('routeList')
    fault = ''
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    fault = `The list could not be read. ${error.message}`
    if (routes.length > 0) ui.toast('The list is not up to date', 'warning', error.message)
    return drawList()
  }
  const chosen = routes.find(route => route.id === id)
  if (chosen && route === before) open(chosen)
  else drawList()
}

/** Tells why the server refused. The list is read again: it shows whether only the answer got lost. */
function refused(title: string, why = '') {
  void reload()
  return ui.alert(title, why, 'error')
}

const save = once(async () => {
  const made = routeToSave(route)
  if ('fault' in made) {
    const { title, text, row, box } = made.fault
    return tellFault({ title, text, at: row === undefined ? heads.route_name : `[data-index="${row}"] [data-field=${box}]` })
  }
  const answer = await ui.busy('Saving…', () => ask('routeSave', made))
  if (!answer.success) return refused('Not Saved', answer.message)
  ui.toast(route.id ? 'Route Updated' : 'Route Saved', 'success', made.route.route_name, 1300)
  isChanged = false
  route = { ...route, id: answer.id } // if the list can't be read now, the next save changes this route and doesn't add another
  await reload(answer.id)
})

const remove = once(async () => {
  const { id, route_name } = route
  if (!id) return
  const question = {
    title: 'Delete route?',
    text: html`<b>${route_name}</b> and its locations will be removed.`,
    yes: 'Yes, Delete',
    no: 'Cancel',
    loses: true,
  }
  if (!(await ui.ask(question))) return
  const { success, message } = await ui.busy('Deleting…', () => ask('routeDelete', { routeId: id }))
  if (!success) return refused('Not Deleted', message)
  open()
  await reload()
})

function addLocation() {
  change({ locations: [...route.locations, noLocation] })
  drawLocations()
  table.scrollTop = table.scrollHeight
  the('.stop-line:last-child [data-field=loc_name]', table).focus()
}

/** Puts the cursor back into the table, which is drawn anew: on this control of a location, or where that is gone on the nearest name. */
const returnTo = (index: number, control = '[data-field]') =>
  firstUsable([`[data-index="${index}"] ${control}`, `[data-index="${index}"] [data-field]`, '.stop-line:last-child [data-field]', '#addLocationBtn'])!.focus()

function move(index: number, by: number) {
  const [one, other] = [route.locations[index], route.locations[index + by]]
  if (!one || !other) return
  change({ locations: route.locations.with(index, other).with(index + by, one) })
  if (picking === index) picking = index + by
  else if (picking === index + by) picking = index
  pick(picking)
  returnTo(index + by, by < 0 ? '[data-up]' : '[data-down]')
  drawMap()
}

async function removeLocation(index: number) {
  const { loc_name, open_orders } = route.locations[index]!
  const says = html`${open_orders} open sales order(s) are on "${loc_name}".<br>They keep showing this location name, but it can't be picked any more.`
  if (open_orders > 0 && !(await ui.ask({ title: 'Remove location?', text: says, yes: 'Remove', no: 'Cancel', loses: true }))) return
  change({ locations: route.locations.toSpliced(index, 1) })
  if (typeof picking === 'number' && picking >= index) picking = picking === index ? undefined : picking - 1
  pick(picking)
  returnTo(index)
  drawMap()
}

async function openOutside() {
  const points = pointsOf(route)
  if (points.length === 0) return ui.alert('No map points', 'Place the start point or locations on the map first.', 'info')
  if (points.length > 10) ui.toast('First 10 stops', 'info', 'Google Maps directions take up to 10 stops — the first 10 are opened.')
  const { success, message } = await ask('beatOpenMap', { stops: points.map(({ at }) => at) })
  if (!success) await ui.alert('Could not open Google Maps', message, 'error')
}

const indexOf = (element: EventTarget | null) => Number((element as Element).closest<HTMLElement>('[data-index]')?.dataset.index ?? Number.NaN)

const openListed = (target: EventTarget | null) => {
  const id = Number((target as Element).closest<HTMLElement>('[data-route]')?.dataset.route)
  if (id) void leadTo(routes.find(route => route.id === id))
}
list.addEventListener('click', ({ target }) => openListed(target))
search.addEventListener('input', drawList)
for (const [name, box] of Object.entries(heads)) box.addEventListener('input', () => change({ [name]: box.value }))
for (const [side, box] of Object.entries(start))
  box.addEventListener('input', () => {
    change({ [side]: box.value })
    drawMap()
  })
table.addEventListener('input', ({ target }) => {
  const box = target as HTMLInputElement
  changeLocation(indexOf(box), { [box.dataset.field!]: box.value })
  if (box.dataset.field === 'loc_name') drawHint()
  else drawMap()
})
table.addEventListener('change', drawMap)
the('#routeForm').addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('.icon-row')
  if (!button) return
  const index = indexOf(button)
  const { pick: stop } = button.dataset
  if (stop !== undefined) {
    const chosen: Stop = stop === 'start' ? 'start' : Number(stop)
    pick(picking === chosen ? undefined : chosen)
    ignoreSecondClick() // which would turn it back
  } else if ('up' in button.dataset) move(index, -1)
  else if ('down' in button.dataset) move(index, 1)
  else void removeLocation(index)
})
the('#routeForm').addEventListener('submit', event => {
  event.preventDefault()
  void save()
})
the('#newRouteBtn').addEventListener('click', () => void leadTo())
the('#addLocationBtn').addEventListener('click', addLocation)
the('#deleteBtn').addEventListener('click', () => void guardEditDelete(remove))
the('#fitBtn').addEventListener('click', () => map.fit(pointsOf(route)))
the('#openMapBtn').addEventListener('click', () => void openOutside())
map.findPlaces(the('#placeSearch'), at => picking !== undefined && place(picking, at))

const here = () => document.activeElement
const free = () => !topModal()
addKeys([
  { key: 'Alt+N', label: 'New route', group: 'Go to', when: free, act: '#newRouteBtn' },
  { key: 'Alt+A', label: 'Add location', when: free, act: addLocation },
  { key: 'Alt+R', label: 'Remove location', when: () => free() && here()!.matches('[data-field]'), act: () => void removeLocation(indexOf(here())) },
  { key: 'Enter', when: () => here()!.matches('[data-route]'), act: () => openListed(here()) },
  {
    key: 'Enter',
    when: () => here()!.matches('.stop-line:last-child [data-field=loc_name]:not(:placeholder-shown)') && (here() as HTMLInputElement).value.trim() !== '',
    act: addLocation,
  },
  { key: 'Escape', when: () => picking !== undefined, act: () => pick(undefined) },
])

open()
const named = Number(new URLSearchParams(location.search).get('id'))
await (named ? ui.busy('Loading…', () => reload(named)) : reload()) // without a route in the address, the user can type while the list is read
