// Makes the pictures of greetings, and keeps what was made until it is saved or shared.
import { existsSync, mkdtempSync, statSync, writeFileSync } from 'node:fs'
import { copyFile, readFile } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Reply } from '../../consoles/operations.ts'
import type { Consoles } from '../../core/host/consoles.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Documents } from '../../print/host/documents.ts'
import { fileName } from '../../print/host/files.ts'
import { fetched, nothing, pictureAt } from '../../print/host/pictures.ts'
import { unopened } from '../../shell/desktop/desktop.ts'
import { deleteQuietly } from '../../shell/files.ts'
import { mediaPath } from '../../shell/media.ts'
import type { Pictures } from '../../toolkit/host/pictures.ts'
import { asMarkup, html } from '../../toolkit/rules/html.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'
import { type FrameOptions, type Greeting, greetings, type MadeFile, type Measured } from '../operations.ts'
import { frameMarkup } from '../rules/frame.ts'
import { frameSheet } from '../rules/frame-sheet.ts'
import { look } from '../rules/look.ts'
import { mediaType, toUpload, uploadable } from '../rules/uploads.ts'

/** So long a picture may take: one that hangs must not stop those after it. */
const PATIENCE_MS = 60_000
/** So long a picture waits for a company's logo that comes too late for bills. */
const LOGO_MS = 12_000
/** So many finished files are kept, and so many layers of videos' frames. */
const KEPT = 4
/**
 * The shelf's name is also the first part of a kept file's address: "3.png" is at
 * "/greeting-files/3.png".
 */
const shelf = 'greeting-files'

/**
 * Rejects when `work` takes longer than `PATIENCE_MS`. The work isn't stopped by this, its result
 * is merely no longer awaited. The timer is cleared in either case, so that a finished picture
 * leaves none running.
 */
const within = <T>(work: Promise<T>) => {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error('The picture took too long')), PATIENCE_MS)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

/** Returns `work`, the functions that make, save and share the pictures of greetings. Call `close` at the end: it deletes their temporary files. */
export function greetingsWork(
  { cloud, session, hidden, desktop, windows }: Host,
  documents: Documents,
  pictures: Pictures,
  consoles: Pick<Consoles, 'upload' | 'sessionOf'>,
) {
  // Empty until the first file needs a place. If it still is at the end, `close` has nothing to
  // delete.
  let folder = ''
  /** The names of the kept files, the oldest first. Layers are read at once, and never take the place of a finished picture that the user may still save. */
  const made = { finished: [] as string[], layers: [] as string[] }
  const isKept = (name: string) => made.finished.includes(name) || made.layers.includes(name)
  const place = () => (folder ||= mkdtempSync(join(tmpdir(), 'nivra-greetings-')))
  // `basename` lets callers give a name or a whole address: "3.png" and "/greeting-files/3.png"
  // lead to the same file.
  const fileAt = (name: string) => join(place(), basename(name))
  pictures.serve(shelf, async name => (isKept(name) ? readFile(fileAt(name)) : undefined))

  function keep(name: string, sort: keyof typeof made = 'finished') {
    const names = made[sort]
    names.push(name)
    // With two names the count is 2 - 4 = -2, which `splice` takes as zero, so nothing goes. A
    // fifth name gives 1, and the oldest leaves the list at once while its file is deleted in the
    // background.
    for (const old of names.splice(0, names.length - KEPT)) void deleteQuietly(fileAt(old))
    return `/${shelf}/${name}`
  }

  // Lays the greeting out on a hidden page, measures it there and takes its picture. The parts of
  // the options that only steer the measuring are taken out here; the rest goes to the markup.
  async function draw({ org, layer, animated, mediaRatio, tall = false, ...shown }: FrameOptions) {
    const address = org?.org_logo ?? ''
    const known = await pictureAt(address)
    // A logo that isn't known yet is waited for. If there still is none, the greeting is made
    // without it rather than refused.
    const logo = known === nothing ? await fetched(address, LOGO_MS) : known
    // `shown` comes first, so that the caller's `preview` and `mediaBase` can't replace those of
    // the host.
    const frame = frameMarkup({ ...shown, tall, preview: false, mediaBase: mediaPath, org: { ...org, org_logo: logo === nothing ? '' : logo } })
    // `omitBackground` leaves transparent only what the page doesn't paint, so the page must have
    // no background of its own.
    const ground = asMarkup(`html,body{margin:0;background:none;overflow:hidden}${frameSheet}`)
    const document = html`<!doctype html><html lang="en-GB"><head><meta charset="utf-8"><link rel="stylesheet" href="/look.css"><style>${ground}</style></head>
<body class="still${layer && ` only-${layer}`}">${frame}</body></html>`
    const height = tall ? look.height.tall : look.height.normal
    return hidden.use(
      document.text,
      page =>
        within(
          (async () => {
            // Set before measuring, because the layout depends on it. With a scale of 1 a CSS
            // pixel is a pixel of the picture, so the measures fit the picture as they are.
            await page.setViewport({ width: look.width, height, deviceScaleFactor: 1 })
            // The script and the call go in one evaluation, since the script has to define
            // `__renderFrame` first. JSON leaves out options that are undefined.
            const measured = (await page.evaluate(`${hidden.script('greeting')};__renderFrame(${JSON.stringify({ layer, animated, mediaRatio })})`)) as Measured
            const clip = { x: 0, y: 0, width: measured.width, height: measured.height }
            return { ...measured, picture: await page.screenshot({ clip, omitBackground: true }) }
          })(),
        ),
      { media: cloud.base, aside: true },
    )
  }

  const oneByOne = inTurn()
  let count = 0

  // Returns the path of a kept file. An address can outlive its file: after a fifth finished one
  // the first is off the list, and saving it is refused.
  function madeFile({ made: address }: MadeFile) {
    const file = fileAt(address)
    if (!isKept(basename(address)) || !existsSync(file)) throw new Refusal('The greeting is no longer there. Please try again.')
    return file
  }
  // The page gives the extension, and anything but png and webm becomes mp4.
  const called = ({ name, ext }: MadeFile) => `${fileName(name).slice(0, 80)}.${ext === 'png' || ext === 'webm' ? ext : 'mp4'}`
  // Makes a handler for `catch` that always throws. The log gets the whole error and the user gets
  // `words`; a refusal's own message goes along as `reason` unless it says the same, while that of
  // other errors stays in the log.
  const orSay = (words: string) => (error: unknown) => {
    console.error(words, error)
    throw new Refusal(words, error instanceof Refusal && error.message !== words ? { reason: error.message } : undefined)
  }

  const work: WorkOf<typeof greetings> = {
    async customerEventsList() {
      const secure_code = session.getSecureCode()
      if (!secure_code || !session.getUserDetails()) throw new Refusal('Not logged in')
      const company = { secure_code, mediaBase: mediaPath }
      try {
        // The order counts: the server's `data` replaces the empty list, and `company` comes last
        // so that nothing in the answer replaces its fields.
        return { success: true, data: [], ...(await cloud.must(greetings.greetingsOfCompany, undefined, '')), ...company }
      } catch (error) {
        // A refusal carries the company's fields too, as a successful answer does.
        if (error instanceof Refusal) throw new Refusal(error.message, { ...error.reply, ...company })
        return orSay('Could not load events')(error)
      }
    },

    eventsRenderFrame: options =>
      oneByOne(async () => {
        try {
          // This limit also covers the wait for the logo and for the hidden page. The one in
          // `draw` begins only with the work on that page.
          const { picture, ...measured } = await within(draw(options))
          if (!options.kept) return { success: true, png: `data:image/png;base64,${Buffer.from(picture).toString('base64')}`, ...measured }
          const name = `${++count}.png`
          // Written before `keep` lists the name, so an address that is given out has its file.
          // The number only grows, so a later picture doesn't get the address of an earlier one.
          writeFileSync(fileAt(name), picture)
          return { success: true, png: keep(name, options.layer ? 'layers' : 'finished'), ...measured }
        } catch (error) {
          return orSay('Could not create the image')(error)
        }
      }),

    async eventsTakeFile(blob, from) {
      if (!blob.startsWith('blob:')) throw new Refusal('There is no such file')
      // The blob is stored in the folder of the pictures, so its bare name is enough to find it.
      // It counts among the finished files and can push out the oldest.
      return keep(basename(await windows.take(blob, place(), from)))
    },

    async eventsSaveFile(file) {
      const source = madeFile(file)
      const downloads = join(homedir(), 'Downloads')
      const proposal = {
        name: called(file),
        kind: file.ext === 'png' ? 'Image' : 'Video',
        title: 'Save event greeting',
        ...(existsSync(downloads) && statSync(downloads).isDirectory() && { folder: downloads }),
      }
      const filePath = await documents.save(proposal, part => copyFile(source, part), unopened).catch(orSay('Could not save the file'))
      // No path means that the user has cancelled. Failures don't get here, because `orSay` has
      // thrown.
      return filePath ? { success: true, filePath } : { success: false, canceled: true }
    },

    eventsShareFile: async file => {
      const source = madeFile(file)
      const reply = await documents.shareFile(called(file), shared => copyFile(source, shared), 'nivra_event_share').catch(orSay('Could not prepare the file'))
      // A failed copy to the clipboard doesn't refuse the sharing: the file is there, and the
      // reply tells the page.
      if (!reply.clipboardCopied) console.error('event clipboard copy failed:', reply.filePath)
      return reply
    },

    // The text is cut by code points, so a sign made of two UTF-16 units isn't split at the 500th
    // place. An unknown target opens nothing and still gives true.
    eventsOpenShareTarget: async ({ target, text = '' }) =>
      target === 'whatsapp' || target === 'email' ? desktop.message(target, [...text].slice(0, 500).join('')) : true,

    eventsShowInFolder: documents.reveal,

    eventsPickFiles: () => desktop.chooseFiles({ title: 'Upload photos / videos', kind: 'Photos & Videos', extensions: uploadable }),
    eventsDropped: (_none, from) => windows.dropped(from),
    async eventsUpload({ event_id, paths }) {
      const files = toUpload(paths).map(path => ({ name: basename(path), type: mediaType(path)!, path }))
      // Without a session of the support team an empty choice isn't refused here: the call goes
      // on, and `upload` answers it.
      if (files.length === 0 && consoles.sessionOf('support'))
        throw new Refusal('Choose photos (JPG, PNG, WebP, GIF) or videos (MP4, WebM, MOV)', { status: 400 })
      try {
        return (await consoles.upload('support', 'event_mediaUpload', { event_id: String(event_id) }, files)) as Reply<Greeting>
      } catch (error) {
        console.error('event_mediaUpload', error)
        throw new Refusal('Upload failed — check the file and your connection', { status: 500 })
      }
    },
  }
  return { work, close: async () => folder && deleteQuietly(folder) }
}
