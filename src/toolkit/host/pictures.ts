// Pictures of the user's own: files of the user-data folder, each at an address that pages show it from. What an address shows never changes, so a
// page keeps it; another picture has another address.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Host } from '../../core/host/host.ts'
import { writeWhole } from '../../core/host/json-file.ts'
import type { Served } from '../../shell/browser.ts'
import { moveWhole, tidy } from '../../shell/files.ts'

/** Twice as large as a tile shows it, for sharp screens. */
const SMALL = 160

/** Runs in a page. The shorter side gets this length, for tiles cut off what is beyond. */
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

export function openPictures({ folder, hidden }: Pick<Host, 'folder' | 'hidden'>) {
  const shelves = new Map<string, (name: string) => Promise<Buffer | undefined> | Buffer | undefined>()

  /** Pictures under a name of their own, a folder for each kind. */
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

  /** Large ones that pages show small. They are made small when one first asks for them. */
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
      void tidy(whole(name))
      return picture
    }
    shelves.set(kind, name => read(name) ?? make(name))

    async function keep(name: string, picture: string) {
      await writeFile(`${whole(name)}.new`, picture)
      await moveWhole(`${whole(name)}.new`, whole(name))
    }
    return {
      /** Answers the address of a picture that came as a data URL. */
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

  /** Small copies of pictures that stay where they are, each made when a page first asks for it. */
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
  /** All that a page asks for at once are made in one go. */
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
    /** Pictures that lie somewhere of their own. */
    serve: (kind: string, read: (name: string) => Promise<Buffer | undefined>) => void shelves.set(kind, read),
    /** The picture at a path, where there is one. */
    at(path: string): Promise<Served | number> | undefined {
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
