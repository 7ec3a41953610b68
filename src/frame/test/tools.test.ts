import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import type { ReleaseNote } from '../operations.ts'
import { detailsPage, isNews } from '../rules/release-notes.ts'

const text = (page: Page, selector: string) => page.$eval(selector, element => element.textContent)

test('the calculator opens by a key, takes all keys while it is open, and puts the cursor back, as Settings do', async () => {
  const { page } = await openScreen('billing')
  await page.waitForSelector('#productSearch')
  await page.focus('#productSearch')
  await press(page, 'Alt+Shift+C')
  await page.keyboard.type('12.5*4') // typed before the calculator is there
  await page.waitForSelector('#calculatorModal.show')
  await press(page, 'Alt+H') // opens Home on the screen behind
  await page.click('[data-calc="0"]')
  expect(await text(page, '#calcDisplay')).toBe('12.5×40')
  await page.keyboard.press('Enter')
  expect(await text(page, '#calcDisplay')).toBe('500')
  await page.keyboard.type('12345678/1.18=')
  const isWhole = await page.$eval('#calcDisplay', display => {
    const digits = document.createRange()
    digits.selectNodeContents(display)
    return digits.getBoundingClientRect().left >= display.getBoundingClientRect().left
  })
  expect([await text(page, '#calcDisplay'), isWhole]).toEqual(['10462438.983050847', true])
  await page.focus('[data-calc="="]')
  await page.keyboard.press('Tab') // from the last button to the first
  await page.waitForSelector('#calculatorModal .btn-close:focus')
  await page.keyboard.press('Escape')
  expect(await text(page, '#calcDisplay')).toBe('0')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#calculatorModal', { hidden: true })
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('productSearch')
  await press(page, 'Alt+Shift+S')
  await page.waitForSelector('.swal2-input:focus')
  await press(page, 'Escape')
  await page.waitForSelector('#productSearch:focus')
})

const shows = (page: Page, selector: string, part: string) =>
  page.waitForFunction((selector, part) => document.querySelector(selector)?.textContent?.includes(part), {}, selector, part)
const note = (page: Page, part: string) => page.waitForSelector(`::-p-xpath(//button[@data-note][contains(., "${part}")])`)
const shown = (page: Page, selector: string) => page.$eval(selector, element => element.checkVisibility())

test('a key of an add-on opens the calculator over a pop-up, which is there again afterwards', async () => {
  const { page } = await openScreen('home')
  await page.evaluate('openCalculator()&&0') // its pop-up stays on the page, before all later ones
  await page.waitForSelector('#calculatorModal.show')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#calculatorModal', { hidden: true })
  await page.evaluate('KBNav.registerKeys({ 5: openCalculator })')
  await page.evaluate('openSticky()&&0')
  await page.waitForSelector('#stickyNotesModal.show')
  await press(page, 'Alt+5')
  await page.waitForSelector('#calculatorModal.show')
  await page.keyboard.type('5*3=')
  expect(await text(page, '#calcDisplay')).toBe('15')
  expect(await page.evaluate(() => document.elementFromPoint(innerWidth / 2, 100)?.closest('.modal')?.id)).toBe('calculatorModal')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#calculatorModal', { hidden: true })
  await press(page, 'Alt+N')
  await page.waitForSelector('#sticky_notes:focus')
})

test('the title bar’s icons don’t move when later ones appear beside them', async () => {
  const { page, host, origin } = await openScreen('home')
  const told = () => Promise.all(['#eventsTitlebarBtn', '#tutorialTitlebarBtn'].map(button => page.waitForSelector(button, { visible: true })))
  const place = () => page.$eval('#stickyBtn', button => button.getBoundingClientRect().left)
  await told()
  await shows(page, '#netSpeedBadge', 'b/s')
  const usual = await place()
  const ask = host.ask
  const late = ['getSettings', 'tutorialsCustomerList', 'probeNetwork']
  let answer = () => {}
  const answered = new Promise<void>(done => void (answer = done))
  host.ask = async (name, args, from) => {
    if (late.includes(name)) await answered
    return ask(name, args, from)
  }
  await page.goto(`${origin}/home`)
  await page.waitForSelector('#posOnlyBtn')
  expect([await text(page, '#netSpeedBadge'), await place()]).toEqual(['', usual])
  answer()
  await told()
  expect(await place()).toBe(usual)
})

test('a colleague can change only their own status of a note', async () => {
  const { page, cloud } = await openScreen('home', { as: 2 })
  await page.waitForSelector('#stickyBadge:not([hidden])')
  await press(page, 'Alt+Shift+N')
  await (await note(page, 'Lock the godown shutter'))!.click()
  await page.waitForSelector('#stickyAssigneeChips input')
  expect(await page.$$eval('#stickyAssigneeChips input', boxes => boxes.every(box => box.disabled))).toBe(true)
  expect([await shown(page, '#stickySaveBtn'), await shown(page, '#stickyDeleteBtn')]).toEqual([false, false])
  await page.$$eval('[data-status="1"], [data-status="2"]', buttons => buttons.forEach(button => void (button as HTMLElement).click())) // a wrong click, and the right one
  await shows(page, '[data-status].current', 'Completed')
  await page.click('#stickyBackBtn')
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain('Lock the godown shutter')
  const [task] = await cloud
    .books()
    .query('SELECT t.task_status FROM sticky_task t JOIN sticky_mas n ON n.id = t.sticky_id WHERE t.user_id = 2 AND n.notes LIKE ?', 'Lock%')
  expect(task).toEqual({ task_status: 2 })
})

test('an add-on shows a note by its id before the list was ever open, and nothing for an id that no note has', async () => {
  const { page } = await openScreen('home')
  const show = (id: number) => page.evaluate(id => (window as unknown as { stickyShowDetail(id: number): Promise<void> }).stickyShowDetail(id), id)
  await show(999)
  expect(await text(page, '#stickyModalTitle')).toBe('Sticky') // a new note here would be saved in place of the one that is gone
  const [{ id }] = (await page.evaluate(() => fetch('/host/getStickyNotes', { method: 'POST', body: '{}' }).then(reply => reply.json()))).answer
  await show(id)
  expect([await text(page, '#stickyModalTitle'), await page.$eval('#sticky_id', box => (box as HTMLInputElement).value)]).toEqual(['Note', String(id)])
})

test('an add-on opens two tools at the same moment, and can go on in them at once', async () => {
  const { page } = await openScreen('home')
  const opened = await page.evaluate(async () => {
    const { openSticky, stickyShowDetail, openCalculator } = window as unknown as Record<string, () => Promise<void>>
    await openSticky!()
    await stickyShowDetail!()
    await Promise.all([openSticky!(), openCalculator!()])
    return document.activeElement!.closest('.modal')!.id
  })
  expect([opened, await text(page, '#stickyModalTitle')]).toEqual(['calculatorModal', 'Sticky'])
})

test('a note is written and assigned; it can’t be saved, and so taken from anybody, while the users can’t be read', async () => {
  const { page, cloud } = await openScreen('home')
  cloud.misbehave('getStickyAssignableUsers_desk', 'drop')
  await page.$eval('#stickyBtn', button => (button as HTMLElement).click()) // the icon may still move on a PC's first day
  await (await note(page, 'Lock the godown shutter'))!.click()
  await shows(page, '#stickyAssigneeChips', 'could not be read')
  cloud.misbehave('getStickyNotes_desk', 'drop')
  await press(page, 'Alt+S')
  await shows(page, '.swal2-title', "Couldn't save")
  expect(cloud.log.some(({ endpoint }) => endpoint === 'updateStickyNote_desk')).toBe(false)
  await page.keyboard.press('Enter')
  cloud.behave()

  await page.click('#stickyBackBtn')
  await shows(page, '#stickyListBody', 'Lock the godown shutter') // it stays, although it couldn't be read again
  await press(page, 'Alt+N')
  await press(page, 'Alt+S')
  await shows(page, '.swal2-title', 'Note is empty')
  await page.keyboard.press('Enter')
  await page.type('#sticky_notes', ' <b>Order rice</b>\nfor Pongal ')
  await page.locator('#stickyAssigneeChips input[value="3"]').click()
  await press(page, 'Alt+S')
  expect(await (await note(page, 'Order rice'))!.evaluate(card => card.textContent)).toMatch(
    /^\s*<b>Order rice<\/b>\nfor Pongal.*by you\s*Chitra Iyer: Pending/s,
  )

  // The next note is begun while the last one is still being saved.
  await press(page, 'Alt+N')
  await page.type('#sticky_notes', 'Call the bank')
  await page.evaluate(() => {
    for (const id of ['stickySaveBtn', 'stickyBackBtn', 'stickyNewBtn']) document.getElementById(id)!.click()
  })
  await shows(page, '#stickyListBody', 'Call the bank')
  expect(await shown(page, '#sticky_notes')).toBe(true)

  // A note that isn't saved is lost only when the user agrees.
  await page.type('#sticky_notes', 'Call the plumber')
  await press(page, 'Escape')
  await shows(page, '.swal2-title', 'Discard changes?')
  await press(page, 'Escape')
  await page.waitForSelector('.swal2-container', { hidden: true })
  // It comes back when it was closed before the server refused it.
  cloud.misbehave('addStickyNote_desk', 'refuse', 1)
  await page.evaluate(() => {
    for (const id of ['stickySaveBtn', 'stickyClose']) document.getElementById(id)!.click()
  })
  await shows(page, '.swal2-title', 'Couldn')
  await press(page, 'Enter')
  await page.waitForSelector('#stickyNotesModal.show')
  expect(await page.$eval('#sticky_notes', box => (box as HTMLTextAreaElement).value)).toBe('Call the plumber')
  await press(page, 'Escape')
  await press(page, 'Y')
  await page.waitForSelector('#stickyNotesModal', { hidden: true })
})

test('What’s New lights up until it is read, and a release’s page opens in it without access to Nivra', async () => {
  const { page, cloud, origin } = await openScreen('login')
  await cloud.books().insert('release_notes', { release_mas: 'Trap', active: 1, ridrect_url: 'javascript:parent.document.title=1' })
  await page.goto(`${origin}/home`)
  await page.waitForSelector('#releaseBadge:not([hidden])')
  await press(page, 'Alt+Shift+W')
  await page.waitForSelector('#releaseListView .opens')
  expect(await page.$$eval('#releaseListView .opens', cards => cards.map(card => card.querySelector('b')!.textContent))).toEqual(['Nivra 1.0'])
  expect(await shown(page, '#releaseBadge')).toBe(false)
  await page.click('#releaseListView .opens')
  const frame = await page.waitForFrame(frame => frame.url().endsWith('/releases/1.0.html'))
  await frame.waitForSelector('h1')
  await page.click('#releaseBackBtn')
  expect(await page.$('#releaseIframe')).toBeNull()
  expect(await page.evaluate(() => localStorage.getItem('lastSeenReleaseId'))).toBe('4')
})

test.each([
  ['https://nivra.example/1.html', 'https://nivra.example/1.html', false],
  ['http://nivra.example/1.html', 'https://nivra.example/1.html', false],
  ['www.nivra.example/1.html', 'https://www.nivra.example/1.html', false],
  ['http://127.0.0.1:8080/1.html', 'http://127.0.0.1:8080/1.html', true],
  ['http://localhost@evil.example/', 'https://localhost@evil.example/', false],
  ['javascript:alert(1)', undefined, undefined],
  ['file:///etc/passwd', undefined, undefined],
  [null, undefined, undefined],
])('the details page %s opens as %s, on this PC: %s', (ridrect_url, address, isHere) => {
  const page = detailsPage({ ridrect_url })
  expect([page?.address, page?.isHere]).toEqual([address, isHere])
})

test('a release note is new when its id is above the last one seen on this PC', () => {
  const notes = [{ id: 42 }] as ReleaseNote[]
  expect([null, '41', '42', '43', 'x'].map(seen => isNews(notes, seen))).toEqual([true, true, false, false, false])
  expect(isNews([], null)).toBe(false)
})

test('the update pop-up waits until the bill is saved, and a scanner’s Enter doesn’t agree to it', async () => {
  const { page, host } = await openScreen('billing')
  const asked: unknown[] = []
  const ask = host.ask
  host.ask = (name, args, from) => {
    if (name === 'update') asked.push(args)
    return ask(name, args, from)
  }
  await page.waitForSelector('#customerSearch:focus')
  await page.type('#customerSearch', 'Gan')
  const offered = { version: '1.1.0', mandatory: false, notes: 'Faster bills', percent: 0, fromIcon: false, installed: null }
  host.tell('update', { ...offered, phase: 'available', pending: null })
  await new Promise(done => setTimeout(done, 800))
  expect(await page.$('#updateModal.show')).toBeNull()
  await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear())
  await page.waitForSelector('#updateModal.show')
  await page.keyboard.type('8901234\n ')
  await page.keyboard.press('Escape')
  await page.waitForSelector('#tutorialTitlebarBtn:not([hidden], .awaited)')
  await press(page, 'Alt+Shift+T') // the tutorials open over any other pop-up
  expect(asked.filter(what => what !== 'focus')).toEqual([])
  await page.click('[data-update=later]')
  host.tell('update', { ...offered, phase: 'idle', pending: '1.1.0' })
  await page.waitForSelector('#updateModal', { hidden: true })
  await page.click('#updateTitlebarBtn')
  await expect.poll(() => asked.filter(what => what !== 'focus')).toEqual(['later', 'open'])
})
