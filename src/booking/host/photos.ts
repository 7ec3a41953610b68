// Keeps the photos of rooms on this PC: a folder for each room, with a file that has their order. All work on a room's files is done without a pause, so two
// changes at once lose nothing.
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { jsonFile } from '../../core/host/json-file.ts'
import type { Pictures } from '../../toolkit/host/pictures.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import type { booking, Photo } from '../operations.ts'
import { extensionOf, isPhoto, photoBytes, photoOrder } from '../rules/rooms.ts'

const MOST_ROOMS = 2000

/** Returns the operations that read, add and delete photos of rooms, and choose a room's cover. Also makes the photos available to pages, through `pictures`. */
export function roomPhotos(
  { folder, session }: Pick<Host, 'folder' | 'session'>,
  pictures: Pick<Pictures, 'copies' | 'serve'>,
): Pick<WorkOf<typeof booking>, 'roomPhotos' | 'addRoomPhoto' | 'deleteRoomPhoto' | 'coverRoomPhoto'> {
  const company = () => (session.getSecureCode() ?? '').replace(/[^\w-]/g, '_') || 'default'
  const roomOf = (roomId: unknown) => {
    const id = Number.parseInt(String(roomId), 10)
    if (!(id > 0)) throw new Refusal('Invalid room')
    return id
  }
  const placeOf = (id: number) => join(folder, 'hotel-rooms', company(), String(id))
  const orderOf = (place: string) => jsonFile<unknown[]>(join(place, 'order.json'), Array.isArray)
  function photosIn(place: string) {
    const there = existsSync(place) ? readdirSync(place, { withFileTypes: true }).flatMap(entry => (entry.isFile() ? entry.name : [])) : []
    return photoOrder(there, orderOf(place).read() ?? [])
  }

  /** Reads the photo of an address, which names company, room and file. Undefined for photos of another company. */
  const read = async (name: string) => {
    const [, own, id, file = ''] = /^([\w-]+)~(\d+)~(.+)$/.exec(name) ?? []
    const path = own === company() && isPhoto(file) && join(placeOf(Number(id)), basename(file))
    return path && existsSync(path) ? readFile(path) : undefined
  }
  pictures.serve('room-photos', read)
  const small = pictures.copies('room-photos-small', read)

  const entries = (id: number) =>
    photosIn(placeOf(id)).map((name): Photo => {
      const address = `${company()}~${id}~${name}`
      return { name, url: `/room-photos/${encodeURIComponent(address)}`, small: `/room-photos-small/${encodeURIComponent(address)}` }
    })
  const now = (id: number, skipped: string[] = []) => ({ success: true as const, images: entries(id), skipped })

  return {
    roomPhotos: ids =>
      Object.fromEntries(
        ids.slice(0, MOST_ROOMS).map(id => {
          try {
            return [id, entries(roomOf(id))]
          } catch (error) {
            console.error(`Photos of room ${id}:`, error)
            return [id, []]
          }
        }),
      ),
    addRoomPhoto({ roomId, name, bytes }) {
      const id = roomOf(roomId)
      const photo = Buffer.from(bytes, 'base64')
      if (!isPhoto(name) || photo.length === 0 || photo.length > photoBytes) return now(id, [basename(name)])
      const place = placeOf(id)
      const before = photosIn(place)
      const own = `r${Date.now()}${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}${extensionOf(name)}`
      mkdirSync(place, { recursive: true })
      writeFileSync(join(place, own), photo, { flush: true })
      orderOf(place).write([...before, own])
      small.make(`${company()}~${id}~${own}`).catch(error => console.error(own, error)) // so that the page needn't wait for it later
      return now(id)
    },
    deleteRoomPhoto({ roomId, name = '' }) {
      const id = roomOf(roomId)
      const place = placeOf(id)
      const file = basename(name)
      try {
        if (isPhoto(file)) {
          rmSync(join(place, file), { force: true })
          small.remove(`${company()}~${id}~${file}`)
        }
      } catch (error) {
        console.error(file, error) // another program has it open: the answer still lists it
      }
      if (existsSync(place)) orderOf(place).write(photosIn(place))
      return now(id)
    },
    coverRoomPhoto({ roomId, name = '' }) {
      const id = roomOf(roomId)
      const place = placeOf(id)
      if (!existsSync(place)) throw new Refusal('This room has no photos yet')
      const photos = photosIn(place)
      const file = basename(name)
      orderOf(place).write(photos.includes(file) ? [file, ...photos.filter(other => other !== file)] : photos)
      return now(id)
    },
  }
}
