import type { Page as Tab } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

const isDirty = (page: Tab) => page.evaluate(() => (window as unknown as { __unsavedGuardIsDirty(): boolean }).__unsavedGuardIsDirty())
const title = async (page: Tab) => {
  await page.waitForSelector('.swal2-popup .swal2-title')
  return page.$eval('.swal2-title', title => title.textContent)
}
const answer = async (page: Tab, key: 'n' | 'y') => {
  await press(page, key)
  if (key === 'n') await page.waitForSelector('.swal2-popup', { hidden: true })
}

test('what the user enters counts as unsaved until its part of the page is saved', async () => {
  const { page, cloud } = await openScreen('unsaved')
  const marked = async (field: string) => {
    await page.type(field, '5')
    const marked = await isDirty(page)
    await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear())
    return marked
  }
  expect([await marked('#name'), await marked('#searchBox'), await marked('#sum'), await marked('#note')]).toEqual([true, false, false, true])
  await page.$eval('#name', box => {
    ;(box as HTMLInputElement).value = 'by code'
    box.dispatchEvent(new Event('input', { bubbles: true }))
  })
  expect(await isDirty(page)).toBe(false)

  await page.type('#name', 'Ash')
  await page.$eval('#entry', form => (form as HTMLFormElement).reset())
  expect(await isDirty(page)).toBe(false)

  const answered = (count: number) => page.waitForSelector(`[data-answers="${count}"]`)
  await page.type('#name', 'Asha')
  await page.type('#party', 'Rao')
  await page.click('#saveParty')
  await answered(1)
  await page.type('#note', '<b>Call</b>')
  await page.click('#saveNote')
  await title(page)
  expect(await page.$eval('.swal2-cancel', button => button.textContent)).toBe('Keep 5<b>Call</b>') // as text, whatever it is
  await answer(page, 'y')
  await answered(2)
  expect(await isDirty(page)).toBe(true) // the name isn't saved yet
  cloud.misbehave('saveSettings', 'refuse', 1)
  await page.click('#add')
  await answered(3)
  expect(await isDirty(page)).toBe(true)
  await page.click('#add')
  await answered(4)
  expect(await isDirty(page)).toBe(false)
})

test('every way out of the page asks first, and leads on after Yes', async () => {
  const { page, windows, origin } = await openScreen('unsaved')
  const enter = async () => {
    await page.waitForSelector('#name')
    await page.type('#name', 'Asha')
  }
  const ways: [name: string, leave: () => unknown, to: string][] = [
    ['a link', () => page.click('#leave'), '/home'],
    ['back', () => page.evaluate(() => history.back()), '/login'],
    ['F5', () => page.keyboard.press('F5'), '/unsaved'],
    ['the browser itself', () => void page.reload().catch(() => {}), '/unsaved'],
    ['the host', () => void windows.show('home'), '/home'],
  ]
  for (const [name, leave, to] of ways) {
    await page.goto(`${origin}/login`)
    await page.goto(`${origin}/unsaved`)
    await enter()
    await leave()
    expect(await title(page), name).toBe('Leave without saving?')
    if (name === 'a link') {
      await answer(page, 'n')
      expect(await page.$eval('#name', box => (box as HTMLInputElement).value)).toBe('Asha')
      await leave()
      await title(page)
    }
    const loaded = page.waitForNavigation()
    await answer(page, 'y')
    await loaded
    expect(page.url(), name).toBe(origin + to)
  }
})

test('the window closes only after Yes, and the host learns when the user stays', async () => {
  const { page, windows } = await openScreen('unsaved')
  await page.type('#name', 'Asha')
  const shown = windows.show('home')
  await title(page)
  await answer(page, 'n')
  expect(await shown).toBe(false)
  await page.close({ runBeforeUnload: true })
  expect(await title(page)).toBe('Close without saving?')
  await page.click('.swal2-title') // takes the cursor from "No, stay"
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  expect(await isDirty(page)).toBe(true)
  await page.close({ runBeforeUnload: true })
  await title(page)
  await press(page, 'y').catch(() => {}) // gone before it answers
  await windows.closed
})

test('a window that is being closed waits until the running save has ended, and asks nothing if all is saved then', async () => {
  const { page, host, windows } = await openScreen('unsaved')
  await page.type('#name', 'Asha')
  let end = () => {}
  const closing = new Promise<void>(begun => {
    host.saved = () => new Promise<void>(done => begun(void (end = done)))
  })
  await page.close({ runBeforeUnload: true })
  await closing
  expect(await page.$('.swal2-popup')).toBeNull()
  await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear()) // as a save does
  end()
  await windows.closed
})

test('a page that must be saved first is never left, whatever else was entered', async () => {
  const { page, windows } = await openScreen('unsaved')
  await page.type('#name', 'Asha')
  await page.click('#accounts')
  for (const leave of [() => page.click('#leave'), () => windows.show('home'), () => page.close({ runBeforeUnload: true })]) {
    void leave()
    expect(await title(page)).toBe('Please save first')
    await page.keyboard.press('Enter')
    await page.waitForSelector('.swal2-popup', { hidden: true })
  }
  expect(await isDirty(page)).toBe(true)
})
