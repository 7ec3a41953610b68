import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Host } from '../../core/host/host.ts'
import type { Pictures } from '../../toolkit/host/pictures.ts'
import { roomPhotos } from '../host/photos.ts'
import type { PhotoAnswer } from '../operations.ts'

test('photos keep their order, and files outside of a room’s folder are neither changed nor shown', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const read: Record<string, (name: string) => Promise<Buffer | undefined>> = {}
  const pictures = {
    serve: (kind: string, how: (typeof read)[string]) => void (read[kind] = how),
    copies: () => ({ remove() {}, make: async () => {} }),
  } as unknown as Pictures
  let code = 'NIVRA/3'
  const work = roomPhotos({ folder, session: { getSecureCode: () => code } } as unknown as Host, pictures)
  const ask = (does: 'addRoomPhoto' | 'deleteRoomPhoto' | 'coverRoomPhoto', name: string, roomId = 12) =>
    work[does]({ roomId, name, bytes: Buffer.from(name).toString('base64') }, {} as never) as PhotoAnswer
  const shown = async () => {
    const { 12: photos = [] } = (await work.roomPhotos([12, -3], {} as never)) as Record<string, { url: string }[]>
    return Promise.all(photos.map(async ({ url }) => String(await read['room-photos']!(decodeURIComponent(url).slice('/room-photos/'.length)))))
  }

  expect(() => ask('coverRoomPhoto', 'a.jpg')).toThrow('no photos')
  for (const name of ['a.JPG', 'b.png', 'c.webp']) ask('addRoomPhoto', name)
  expect(ask('addRoomPhoto', 'notes.heic')).toMatchObject({ skipped: ['notes.heic'], images: { length: 3 } })
  expect(() => ask('addRoomPhoto', 'a.jpg', 0)).toThrow('Invalid room')
  const place = join(folder, 'hotel-rooms', 'NIVRA_3', '12')
  const [, , third] = JSON.parse(readFileSync(join(place, 'order.json'), 'utf8')) as string[]
  ask('coverRoomPhoto', third!)
  expect(await shown()).toEqual(['c.webp', 'a.JPG', 'b.png'])

  mkdirSync(join(place, 'folder.jpg')) // can't be deleted, as a photo that another program has open
  expect(ask('deleteRoomPhoto', 'folder.jpg')).toMatchObject({ success: true, images: { length: 3 } })
  writeFileSync(join(folder, 'hotel-rooms', 'NIVRA_3', 'own.png'), 'mine')
  ask('deleteRoomPhoto', '../own.png')
  ask('deleteRoomPhoto', `../../x/${third}`)
  expect([existsSync(join(folder, 'hotel-rooms', 'NIVRA_3', 'own.png')), await shown()]).toEqual([true, ['a.JPG', 'b.png']])
  expect(await read['room-photos']!('NIVRA_3~12~../own.png')).toBeUndefined()
  const { 12: photos } = (await work.roomPhotos([12], {} as never)) as Record<string, { url: string }[]>
  code = 'NIVRA2'
  expect([await shown(), await read['room-photos']!(decodeURIComponent(photos![0]!.url).slice('/room-photos/'.length))]).toEqual([[], undefined])
})
