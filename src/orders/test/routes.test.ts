import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { directions, type EditedRoute, nextToPlace, noLocation, noRoute, pointsOf, routeToSave } from '../rules/routes.ts'

const stop = (loc_name: string, lat = '', lng = '') => ({ ...noLocation, loc_name, lat, lng })
const route = (...locations: EditedRoute['locations']): EditedRoute => ({ ...noRoute, route_name: ' North ', locations })

test.each<[what: string, given: EditedRoute, made: object]>([
  ['a route without a name', noRoute, { fault: { title: 'Route name' } }],
  ['a name that is there twice', route(stop('Mandya'), stop(' MANDYA ')), { fault: { text: '"mandya" is added twice on this route.' } }],
  ['a text that is no coordinate', route(stop('Mandya', '12.5', 'east')), { fault: { text: 'Latitude / longitude of "Mandya" is not valid.' } }],
  [
    'rows without a name, and a start that can’t be read',
    { ...route(stop(' ', 'x'), stop('Mandya', '12.52200001', '  ')), lat: '91' },
    { route: { id: null, route_name: 'North', lat: null, locations: [{ id: null, loc_name: 'Mandya', lat: 12.522, lng: null }] } },
  ],
])('%s', (_, given, made) => expect(routeToSave(given)).toMatchObject(made))

test('the way leads through stops with a point; the next stop without one is placed next', () => {
  const way = route(stop('A', '1', '1'), stop(''), stop('B'), stop('C', '0', '0'), stop('D'))
  expect(pointsOf(way).map(({ label }) => label)).toEqual(['1', '4'])
  expect([nextToPlace(way, 'start'), nextToPlace(way, 2), nextToPlace(way, 4)]).toEqual([2, 4, undefined])
  const stops = Array.from({ length: 12 }, (_, lat) => ({ lat, lng: 0 }))
  expect(directions(stops)!.split('/').slice(5)).toHaveLength(10)
  expect([directions([{ lat: 1, lng: 2 }]), directions([{ lat: 0, lng: 0 }, { lat: 'x' }])]).toEqual([
    expect.stringMatching(/\?api=1&destination=1.0000000,2.0000000$/),
    undefined,
  ])
})

test('a stop can be placed on the map and saved, and the way opened in the browser', async () => {
  const { page, cloud, desktop } = await openScreen('route_master')
  await page.locator('[data-route]').click()
  await page.waitForSelector('.leaflet-tile-loaded')
  await page.click('[data-pick="1"]')
  const box = (await (await page.$('#map'))!.boundingBox())!
  await page.mouse.click(box.x + box.width / 2, box.y + box.height / 3)
  await page.waitForFunction(() => document.querySelectorAll('.route-pin').length === 4)
  await page.click('#saveBtn')
  await page.waitForSelector('.say-toast ::-p-text(Route Updated)')
  const [saved] = await cloud.books().query("SELECT lat FROM route_det WHERE loc_name = 'Pandavapura' AND del_flag = 0")
  expect(saved!.lat).toBeGreaterThan(12)

  await page.waitForSelector('#route_name:focus')
  cloud.misbehave('routeList_desk', 'refuse', 1)
  await page.$eval('#route_name', box => (box as HTMLInputElement).select())
  await page.type('#route_name', 'Renamed')
  await page.click('#saveBtn')
  await page.waitForSelector('.say-toast ::-p-text(The list is not up to date)')
  expect(await page.$eval('#route_name', box => (box as HTMLInputElement).value)).toBe('Renamed') // the next save must not bring the old name back

  await page.click('#openMapBtn')
  await page.waitForFunction(() => true)
  expect(desktop.asked.at(-1)).toEqual(['browse', expect.stringContaining('/maps/dir/12.3086000,76.6531000/12.4215000')])
})

test('a new route is saved once, also when the list can’t be read after the first save', async () => {
  const { page, cloud } = await openScreen('route_master')
  await page.waitForSelector('[data-route]')
  await page.type('#route_name', 'South')
  await page.click('[data-pick=start]')
  await page.type('#placeSearch', 'mysuru')
  await page.waitForSelector('.suggest-row ::-p-text(Mysuru)')
  await page.keyboard.press('Enter')
  expect(await page.$eval('#route_lat', box => (box as HTMLInputElement).value)).toBe('12.3051828')
  await page.click('[data-pick="0"]')
  await page.focus('#placeSearch')
  await page.keyboard.press('Enter') // takes the place that was found, though its list is closed
  expect(await page.$eval('[data-index="0"] [data-field=lat]', box => (box as HTMLInputElement).value)).toBe('12.3051828')
  await page.click('[data-pick="0"]')
  await page.type('[data-index="0"] [data-field=loc_name]', 'Man')
  await page.keyboard.press('Escape') // ends the picking, not the typing
  await page.keyboard.type('dya')
  expect(await page.$eval('[data-index="0"] [data-field=loc_name]', box => (box as HTMLInputElement).value)).toBe('Mandya')
  cloud.misbehave('routeList_desk', 'refuse', 1)
  for (const says of ['Route Saved', 'Route Updated']) {
    await page.click('#saveBtn')
    await page.waitForSelector(`.say-toast ::-p-text(${says})`)
  }
  expect(await cloud.books().query("SELECT route_name FROM route_mas WHERE route_name = 'South' AND del_flag = 0")).toHaveLength(1)

  await page.click('#newRouteBtn')
  await page.type('#route_name', 'West')
  cloud.misbehave('routeSave_desk', 'lost', 1)
  await page.click('#saveBtn')
  await page.waitForSelector('.swal2-popup ::-p-text(look at the list before you try again)')
  await page.waitForSelector('[data-route] ::-p-text(West)')
})
