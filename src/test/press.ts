import type { KeyInput, Page } from 'puppeteer-core'

/** Presses keys as the key list names them: "Alt+Shift+C". */
export async function press(page: Page, keys: string) {
  const [key, ...held] = keys.split('+').reverse() as KeyInput[]
  for (const other of held) await page.keyboard.down(other)
  await page.keyboard.press(key!)
  for (const other of held) await page.keyboard.up(other)
}
