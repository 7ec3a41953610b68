import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

/** Runs in the page, and returns a picture of one colour as base64. */
function painted(colour: string, width: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height: width / 2 })
  const brush = canvas.getContext('2d')!
  brush.fillStyle = colour
  brush.fillRect(0, 0, width, width / 2)
  return canvas.toDataURL('image/png').split(',')[1]!
}

test('a picture is kept on this PC, a large one reduced, and shown behind Home at once, and behind all screens if the user wants that', async () => {
  const { page, folder, origin } = await openScreen('settings')
  const files = await Promise.all(
    [2400, 600].map(async (width, place) => {
      const file = join(folder, `picture-${place}.PNG`)
      writeFileSync(file, Buffer.from(await page.evaluate(painted, '#204080', width), 'base64'))
      return file
    }),
  )
  writeFileSync(join(folder, 'list.txt'), 'no picture')
  await page.locator('[data-tab=theme]').click() // once the screen has drawn it
  const picker = (await page.$('.own-part input'))! as unknown as { uploadFile(...files: string[]): Promise<void> }
  await picker.uploadFile(...files, join(folder, 'list.txt'))
  await page.waitForFunction(() => document.querySelector('.swal2-html-container')?.textContent === 'Not an image, or larger than 25 MB: list.txt')
  await page.keyboard.press('Enter')
  expect(await page.$$eval('.theme-card img', images => images.map(image => (image as HTMLImageElement).naturalWidth))).toEqual([1920, 600])

  await page.goto(`${origin}/home`)
  const themed = () => page.evaluate(() => document.documentElement.className)
  const id = (await page.evaluate(async () => (await (await fetch('/host/home-theme:get', { method: 'POST', body: 'null' })).json()).answer)).themes[0].id
  const ask = (name: string, args: unknown) =>
    page.evaluate((name, args) => fetch(`/host/${name}`, { method: 'POST', body: JSON.stringify(args) }).then(reply => reply.json()), name, args)
  await ask('home-theme:select', id)
  await page.waitForFunction(() => document.documentElement.classList.contains('home-theme-image'))
  await page.goto(`${origin}/customer`)
  expect(await themed()).toBe('')
  await ask('home-theme:set-apply-all', true)
  await page.reload({ waitUntil: 'domcontentloaded' })
  expect(await themed()).toBe('home-theme-image app-theme-page')

  // When its file is deleted by hand, the picture disappears from the list and the screens.
  const kept = readdirSync(join(folder, 'home-themes'))
  expect(kept.map(name => name.split('.')[1])).toEqual(['jpg', 'png'])
  expect(JSON.parse(readFileSync(join(folder, 'home-themes.json'), 'utf8')).themes[0].tones.deep).toBe('26, 43, 77')
  rmSync(join(folder, 'home-themes', `${id}.jpg`))
  await page.reload()
  await page.waitForFunction(() => document.documentElement.className === '')
  expect((await ask('home-theme:set-apply-all', true)).answer).toMatchObject({ selected: 'default', selectedUrl: '', themes: [{ name: 'Theme 1' }] })
  await page.waitForFunction(() => document.documentElement.className === '')
  expect((await ask('home-theme:add', null)).answer).toMatchObject({ success: false, canceled: true, themes: [{ name: 'Theme 1' }] })
  const noPicture = { picture: 'data:text/html;base64,PGI+', extension: 'html', tones: null }
  expect((await ask('home-theme:add', noPicture)).answer).toMatchObject({ success: false, themes: [{ name: 'Theme 1' }] })
  expect((await ask('home-theme:set-apply-all', null)).answer).toMatchObject({ success: true, applyAll: false })
})
