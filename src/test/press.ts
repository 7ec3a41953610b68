import type { KeyInput, Page } from 'puppeteer-core'

export const wait = (ms: number) => new Promise(done => setTimeout(done, ms))
/** Puts a value into a box at once, as a date picker does. */
export const enter = (page: Page, selector: string, value: string) =>
  page.$eval(selector, (box, value) => void Object.assign(box, { value }).dispatchEvent(new Event('change', { bubbles: true })), value)
/** Waits as long as a user reads a message. Some messages take no key before that. */
export const aRead = () => wait(400)

/** Presses keys as the key list names them: "Alt+Shift+C". Waits first when a new message is on the page. */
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
