import { serviceAddress } from '../../core/host/clouds-own.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { FoundPlace, orders } from '../operations.ts'
import { directions } from '../rules/routes.ts'

/** Returns the operations that list the map servers, search places, and open directions in the browser. */
export const ordersWork = ({ cloud, desktop }: Host): WorkOf<typeof orders> => ({
  mapTiles: () => serviceAddress('map', cloud.base, ` ${cloud.base}`).trim().split(/\s+/),
  async findPlaces(text) {
    const address = new URL('search', serviceAddress('placeSearch', cloud.base))
    address.search = new URLSearchParams({ format: 'json', limit: '6', addressdetails: '0', q: text }).toString()
    const response = await fetch(address, { headers: { 'accept-language': 'en', 'user-agent': 'Nivra' } })
    if (!response.ok) throw new Error(`The place search answered ${response.status}`)
    return (await response.json()) as FoundPlace[]
  },
  async beatOpenMap({ stops }) {
    const address = directions(stops)
    if (!address) throw new Refusal('No location saved')
    if (!(await desktop.browse(address))) throw new Refusal('The browser could not be opened')
    return { success: true }
  },
})
