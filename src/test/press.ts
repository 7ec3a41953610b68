import type { KeyInput, Page } from 'puppeteer-core'

/** Nobody answers a message before he has read it, and for as long some take no key. */
export const aRead = () => new Promise(done => setTimeout(done, 400))

/** Presses keys as the key list names them: "Alt+Shift+C". A message that has just come is read first. */
export async function press(page: Page, keys: string) {
  const isNew = await page.evaluate(() => {
    const message = document.querySelector<HTMLElement>('.swal2-popup:not(.swal2-toast, [data-loading], [data-read])')
    if (message) message.dataset.read = 'true'
    return message !== null
  })
  if (isNew) await aRead()
  const [key, ...held] = keys.split('+').reverse() as KeyInput[]
  for (const other of held) await page.keyboard.down(other)
  await page.keyboard.press(key!)
  for (const other of held) await page.keyboard.up(other)
}
