// Pictures of the user's own: files in the user-data folder, each with an address for pages. Another picture gets another address, so that browsers may keep
// what they have.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { writeWhole } from '../../core/host/json-file.ts'
import type { Served } from '../../shell/browser.ts'
import { deleteQuietly, moveWhole } from '../../shell/files.ts'

/** The side in pixels: twice what a tile shows, for sharp screens. */
const SMALL = 160

/** Runs in a page, and makes a picture smaller. The shorter side gets the length `side`, for tiles cut off what is beyond. */
const reduce = `async (picture, side) => {
  const image = new Image()
  image.src = picture
  await image.decode()
  const scale = Math.min(1, side / Math.min(image.width, image.height))
  const canvas = Object.assign(document.createElement('canvas'), { width: image.width * scale, height: image.height * scale })
  const brush = canvas.getContext('2d')
  brush.fillStyle = '#fff'
  brush.fillRect(0, 0, canvas.width, canvas.height)
  brush.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.8)
}`

export type Pictures = ReturnType<typeof openPictures>

/**
 * Returns functions for pictures that pages show by an address. Open each kind of pictures at every start. `shelf` is for pictures that you add, `smallShelf`
 * and `copies` for reduced ones, `serve` for pictures that are kept elsewhere.
 */
export function openPictures({ folder, hidden }: Pick<Host, 'folder' | 'hidden'>) {
  const shelves = new Map<string, (name: string) => Promise<Buffer | undefined> | Buffer | undefined>()

  /** Opens the folder of a kind of pictures, each under a name that the caller chooses. */
  function shelf(kind: string) {
    const pathOf = (name: string) => join(folder, kind, basename(name))
    const has = (name: string) => existsSync(pathOf(name))
    shelves.set(kind, name => (has(name) ? readFileSync(pathOf(name)) : undefined))
    return {
      has,
      addressOf: (name: string) => `/${kind}/${basename(name)}`,
      add: (name: string, picture: Uint8Array) => writeWhole(pathOf(name), picture),
      remove: (name: string) => rmSync(pathOf(name), { force: true }),
    }
  }

  /** Opens the folder of large pictures that pages show small. Each is reduced when a page first asks for it. */
  function smallShelf(kind: string) {
    const small = shelf(kind)
    const whole = (name: string) => join(folder, kind, `${basename(name, '.jpg')}.whole`)
    const coming = new Map<string, Promise<unknown>>()
    const read = shelves.get(kind)!
    mkdirSync(join(folder, kind), { recursive: true })

    async function make(name: string) {
      await coming.get(name)
      const made = await read(name)
      if (made || !existsSync(whole(name))) return made
      const picture = await reduced(await readFile(whole(name), 'utf8'))
      small.add(name, picture)
      void deleteQuietly(whole(name))
      return picture
    }
    shelves.set(kind, name => read(name) ?? make(name))

    async function keep(name: string, picture: string) {
      await writeFile(`${whole(name)}.new`, picture)
      await moveWhole(`${whole(name)}.new`, whole(name))
    }
    return {
      /** Keeps a picture, given as a data URL, and returns its address. */
      take(picture: string) {
        const name = `${createHash('sha1').update(picture).digest('hex')}.jpg`
        if (!coming.has(name) && !small.has(name) && !existsSync(whole(name)))
          coming.set(
            name,
            keep(name, picture)
              .catch(error => console.error(name, error))
              .finally(() => coming.delete(name)),
          )
        return small.addressOf(name)
      },
    }
  }

  /** Makes small copies of pictures that are kept elsewhere, each when a page first asks for it. `whole` reads the original. */
  function copies(kind: string, whole: (name: string) => Promise<Buffer | undefined>) {
    const small = shelf(kind)
    const read = shelves.get(kind)!
    async function make(name: string) {
      const picture = await whole(name)
      if (!picture) return
      const made = await reduced(`data:;base64,${picture.toString('base64')}`)
      small.add(name, made)
      return made
    }
    shelves.set(kind, name => read(name) ?? make(name))
    return { ...small, make }
  }

  const waiting: { picture: string; done: (made: Buffer) => void; fail: (error: unknown) => void }[] = []
  let isWorking = false
  /** Reduces all pictures that wait, one after the other in one hidden page. */
  async function work() {
    isWorking = true
    try {
      await hidden.use('', async page => {
        let isDead = false // then a fresh page goes on with the others
        page.once('error', () => (isDead = true))
        while (!isDead && waiting.length > 0) {
          const { picture, done, fail } = waiting.shift()!
          await page.evaluate(`(${reduce})(${JSON.stringify(picture)}, ${SMALL})`).then(made => done(Buffer.from(String(made).split(',')[1]!, 'base64')), fail)
        }
      })
    } catch (error) {
      for (const { fail } of waiting.splice(0)) fail(error)
    }
    isWorking = false
  }
  const reduced = (picture: string) =>
    new Promise<Buffer>((done, fail) => {
      waiting.push({ picture, done, fail })
      if (!isWorking) void work()
    })

  return {
    shelf,
    smallShelf,
    copies,
    /** Serves a kind of pictures that is kept elsewhere: `read` finds them. */
    serve: (kind: string, read: (name: string) => Promise<Buffer | undefined>) => void shelves.set(kind, read),
    /** The picture at an address, or 404 when it is missing; undefined when the address is none of a picture. */
    pictureAt(path: string): Promise<Served | number> | undefined {
      const [, kind = '', name = '', ...more] = path.split('/')
      const read = shelves.get(kind)
      if (!read || !name || more.length > 0) return
      return (async () => {
        const body = await Promise.resolve(read(name)).catch(error => void console.error(path, error))
        return body ? { body, type: 'image/jpeg', headers: { 'cache-control': 'max-age=31536000, immutable' } } : 404
      })()
    },
  }
}
