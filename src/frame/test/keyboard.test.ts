/*
 * Presses real keys in a browser and looks at what they do to the screen: which control is clicked
 * or focused, which keys still reach the screen's own handlers, and what the key list and the
 * shortcut rail show. Many tests replace the content of the page with a few controls through
 * `screenWith` and read back what these received; others use whole screens such as the customer
 * form or the job sheet. Add-ons are played by calls to `window.KBNav`. As screens are drawn late,
 * a test waits for a rail row, a focused box or a list row before its first key.
 */
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

/** Presses the keys of "Alt+Shift+S" one after the other, as fingers do. */
async function press(page: Page, keys: string) {
  // "Alt+Shift+S" is turned round to S, Shift, Alt, so the first part is the key and the rest is
  // held. The second `reverse` puts the held keys back in the written order. The letter is sent in
  // the case in which it is written.
  const [key, ...held] = keys.split('+').reverse()
  const down = held.reverse().map(name => (name === 'Ctrl' ? 'Control' : name) as 'Control' | 'Alt' | 'Shift')
  for (const name of down) await page.keyboard.down(name)
  await page.keyboard.press(key as 'Enter')
  for (const name of down) await page.keyboard.up(name)
}

/** Opens a screen with the given markup. `seen` returns what its own handlers got: ids of clicked elements, and keys in brackets. */
async function screenWith(markup: string) {
  // Only the content of `#page` is replaced. The frame around it, and with it the handling of
  // keys, stays as loaded.
  const { page } = await openScreen('login', { as: null })
  await page.evaluate(markup => {
    document.querySelector('#page')!.innerHTML = markup
    // The notes live on the body element, so they last until the page is reloaded.
    const note = (what: string) => void (document.body.dataset.seen = `${document.body.dataset.seen ?? ''}${what} `)
    document.addEventListener('click', event => note((event.target as Element).id))
    // Alt, Ctrl and Shift themselves aren't noted. A key in brackets has got through to the
    // screen, so an empty note after a key press means that it was stopped on the way.
    document.addEventListener('keydown', ({ key }) => /Alt|Control|Shift/.test(key) || note(`(${key})`))
  }, markup)
  /** Returns what has come since the last call. */
  const seen = () =>
    page.evaluate(() => {
      const { seen = '' } = document.body.dataset
      document.body.dataset.seen = ''
      return seen.trim()
    })
  return { page, seen }
}
const focused = (page: Page) => page.evaluate(() => document.activeElement!.id)

test('Alt and a letter press the matching control of the screen', async () => {
  // "Surf Excel" is a dish to pick that merely contains the word, and stands before the real Excel
  // button. Alt+E has to pass over it.
  const { page, seen } = await screenWith(`
    <input id="party" placeholder="Search a party"> <input type="date" id="a"> <input type="date" id="b">
    <button id="saveBtn" style="display:none">Save</button><button id="x1">Add</button><button class="dish-pick">Surf Excel</button><button id="toExcel">Download Excel</button>
    <table><tr><td><input id="qty" value="2"><button id="gone" title="Remove">×</button></td></tr></table>`)
  // The third column is what the screen's handlers received. Boxes are only focused, which makes
  // no click, so theirs is empty. The cases share one screen, which is why the focus is still on
  // `toExcel` in the last one.
  const cases: [keys: string, focus: string, done: string][] = [
    ['Alt+f', 'party', ''],
    ['Alt+1', 'a', ''],
    ['Alt+2', 'b', ''],
    ['Alt+e', 'toExcel', 'toExcel'],
    ['Alt+s', 'toExcel', '(s)'], // the control is hidden, so the screen gets the key
  ]
  for (const [keys, focus, done] of cases) {
    await press(page, keys)
    expect([keys, await focused(page), await seen()]).toEqual([keys, focus, done])
  }
  await page.keyboard.down('Alt')
  // Pressing a key that is already down counts as a repeat, as when a finger rests on it.
  for (let held = 0; held < 3; held++) await page.keyboard.down('e')
  for (const key of ['e', 'Alt'] as const) await page.keyboard.up(key)
  expect(await seen()).toBe('toExcel') // once, however long it is held
  await page.focus('#qty')
  // The button shows only a ×, so its title is what matches R. It is in the same row as the
  // focused box.
  await press(page, 'Alt+r')
  expect(await seen()).toBe('gone')
})

test('function keys, the browser’s Ctrl letters and its Alt+← do nothing', async () => {
  const { page, seen } = await screenWith('<input id="cash">')
  for (const keys of ['F1', 'F12', 'Alt+F3', 'Ctrl+d', 'Ctrl+b', 'Alt+ArrowLeft']) await press(page, keys)
  expect(await seen()).toBe('')
  // With Shift held as well, the key is passed on to the screen.
  await press(page, 'Ctrl+Shift+T')
  expect(await seen()).toBe('(T)')
})

test('F5 reloads the page once, however long it is held', async () => {
  const { page } = await openScreen('login', { as: null })
  await Promise.all([page.waitForNavigation(), page.keyboard.down('F5')])
  // F5 was never let go, so these are repeats that reach the newly loaded page. Each could start
  // another reload.
  for (let repeat = 0; repeat < 3; repeat++) await page.keyboard.down('F5')
  await page.evaluate(() => new Promise(done => setTimeout(done, 200))) // throws if the page is being left
})

test('Ctrl+Shift+R loads the files of the page anew, which F5 takes from what the browser has kept', async () => {
  const { page } = await openScreen('login', { as: null })
  const kept: boolean[] = []
  for (const keys of ['F5', 'Ctrl+Shift+R']) {
    // Set up before the keys are pressed, so that the first script of the reload isn't missed.
    const script = page.waitForResponse(response => response.url().endsWith('.js'))
    // Waiting until the network is quiet keeps late scripts of this round from being taken for the
    // first one of the next.
    await Promise.all([page.waitForNavigation({ waitUntil: 'networkidle0' }), press(page, keys)])
    kept.push((await script).fromCache())
  }
  expect(kept).toEqual([true, false])
})

test('F11 fills the screen also while another key is held, and gives the window its size back', async () => {
  const { page } = await openScreen('login', { as: null })
  const window = await page.createCDPSession()
  // The state comes from the browser window itself, since a page can't tell reliably how its
  // window is shown.
  const state = async () => (await window.send('Browser.getWindowForTarget')).bounds.windowState
  for (const wanted of ['fullscreen', 'normal']) {
    await press(page, 'Shift+F11')
    // Changing the window takes a moment, so the state is asked for until it fits.
    await expect.poll(state).toBe(wanted)
  }
})

test('no Alt key works on the screen behind the payment box; in any other pop-up the keys press its own controls, and those of add-ons work', async () => {
  const { page, seen } = await screenWith(`<button id="saveBtn">Save</button><div id="accountingModal" class="modal"></div>
    <div id="newParty" class="modal" style="display: block"><form onsubmit="return false"><button id="addParty">Add</button></form></div>`)
  // Sends the event of a modal without opening one. It must bubble to be heard further up than the
  // modal itself.
  const say = (modal: string, event: string) => page.$eval(modal, (modal, event) => void modal.dispatchEvent(new Event(event, { bubbles: true })), event)
  await page.evaluate(() => {
    const { KBNav } = window as unknown as { KBNav: { registerKeys: (targets: object) => void } }
    // All three add-on keys click the body, which gets the id `own` below. An "own" in the notes
    // therefore stands for an add-on's key.
    KBNav.registerKeys(Object.fromEntries([...'5sn'].map(key => [key, () => document.body.click()])))
    document.body.id = 'own'
  })
  await say('#accountingModal', 'show.bs.modal')
  // Tries a key of the add-on that the screen also has, the key list, and a key that only the
  // add-on has. The payment box must hold back all three.
  for (const keys of ['Alt+s', 'Alt+k', 'Alt+5']) await press(page, keys)
  expect(await seen()).toBe('')
  expect(await page.$('#kbnav-overlay')).toBeNull()
  await say('#accountingModal', 'hide.bs.modal')
  await press(page, 'Alt+s')
  // With the box closed the keys work again, and Alt+S goes to the add-on, not to the screen's
  // Save button.
  expect(await seen()).toBe('own')
  await say('#newParty', 'show.bs.modal')
  for (const keys of ['Alt+s', 'Alt+5', 'Alt+n']) await press(page, keys)
  // Inside this pop-up the order is the other way round: Alt+S presses its Add button although the
  // add-on has set the same key. The add-on gets only 5 and N.
  expect(await seen()).toBe('addParty own own') // the pop-up has nothing for Alt+N
})

test('add-ons set keys through KBNav, and the key list shows all keys that work on the screen', async () => {
  const { page, seen } = await screenWith('<button id="mine">Mine</button><button id="saveBtn">Save</button>')
  await page.evaluate(() => {
    const { KBNav } = window as unknown as { KBNav: Record<string, (what: unknown) => void> }
    // Covers the forms a target may take: a selector, a function, or an entry with a label and
    // several selectors. The first selector of C can't be parsed and must be skipped, not end the
    // search.
    KBNav.registerKeys!({ c: { label: 'Copies', run: ['[unreadable', '#mine'] }, 3: () => false, s: '#mine', Delete: '#mine' })
    // `register` goes by the name of an action, not by a key. The function for `go` does its work
    // and still returns false, because `click()` returns nothing.
    KBNav.register!({ save: '#nothing', go: () => document.querySelector<HTMLElement>('#saveBtn')!.click() ?? false })
    KBNav.setPageType!('report')
  })
  for (const keys of ['Alt+c', 'Alt+g', 'Alt+3', 'Alt+Delete']) await press(page, keys)
  // Alt+3 leaves no trace, not even "(3)": a function that returns false has still used up its
  // key.
  expect(await seen()).toBe('mine saveBtn mine')

  await press(page, 'Alt+k')
  const rows = await page.$$eval('#kbnav-overlay tr', lines => lines.map(line => [...line.cells].map(cell => cell.textContent).join(' | ')))
  // The key was set without a label, so the list falls back to "(this page)".
  const own = rows.indexOf('Alt + 3 | (this page)')
  expect(rows.indexOf('Alt + C | Copies')).toBeGreaterThan(own)
  // S was set by its letter and through `save`, and is listed once all the same.
  expect(rows.filter(row => row.startsWith('Alt + S |'))).toHaveLength(1)
  // This wording follows from the page type "report" set above.
  expect(rows).toContain('Alt + G | Run the report')
  await press(page, 'Escape')
  expect(await page.$eval('#kbnav-overlay', layer => layer.checkVisibility())).toBe(false)
})

test('nothing that is typed while the key list is open reaches the pop-up behind it', async () => {
  const { page } = await openScreen('jobsheet')
  await page.waitForSelector('#job_date:focus')
  await press(page, 'Alt+a')
  await page.waitForSelector('#q_cus_name:focus')
  await press(page, 'Alt+k')
  // Tab is among the keys because it could move the focus out of the list and into the pop-up,
  // where the "b" would then be typed.
  for (const key of ['a', 'Tab', 'b'] as const) await page.keyboard.press(key)
  expect(await page.$('#kbnav-overlay :focus')).not.toBeNull()
  expect(await page.$eval('#q_cus_name', box => (box as HTMLInputElement).value)).toBe('')
  await page.keyboard.press('Escape')
  // Closing the list gives the focus back to the box that had it before.
  expect(await focused(page)).toBe('q_cus_name')
})

test('what an add-on sets for a standard key comes before the screen’s own action', async () => {
  const { page } = await openScreen('customer')
  // The row for Alt+L shows that the screen's own keys are in place. Without the wait, the add-on
  // could win merely by being first.
  await page.waitForSelector('.sc-row[data-key="Alt+L"]')
  await page.evaluate(() => {
    const { KBNav } = window as unknown as { KBNav: { register: (targets: object) => void } }
    KBNav.register({ list: () => (document.title = 'Mine'), new: '#nothing' })
  })
  for (const keys of ['Alt+l', 'Alt+n']) await press(page, keys)
  // Alt+L ran the add-on's function. Alt+N, led to a control that doesn't exist, must leave the
  // title alone.
  expect(await page.title()).toBe('Mine')

  await page.evaluate(() => {
    document.querySelector('#page')!.insertAdjacentHTML('beforeend', '<button data-kbd="new" onclick="document.title = \'Marked\'">Another</button>')
    const { KBNav } = window as unknown as { KBNav: { register: (targets: object) => void } }
    // `null` takes back what was set for `new`, and the button marked with `data-kbd` gets the
    // key.
    KBNav.register({ new: null, add: () => (document.title += '+') })
  })
  await press(page, 'Alt+n')
  expect(await page.title()).toBe('Marked')
  // Unlike the click of a button in the Excel case, a function of an add-on runs for each repeat.
  // Three presses of A add three plus signs.
  for (const key of ['Alt', 'a', 'a', 'a'] as const) await page.keyboard.down(key) // held, it adds again and again
  for (const key of ['a', 'Alt'] as const) await page.keyboard.up(key)
  expect(await page.title()).toBe('Marked+++')
})

test('a key that an add-on sets anew no longer does what it did, and a control that isn’t there leaves all other keys as they are', async () => {
  const { page, seen } = await screenWith('<button id="old">Old</button><button id="other">Other</button>')
  await page.evaluate(() => {
    const { KBNav } = window as unknown as { KBNav: { registerKeys: (targets: object) => void } }
    KBNav.registerKeys({ q: '#old' })
    // `querySelector` returns null for the missing control. That still replaces the earlier target
    // of Q, so the key goes to the screen and the old button isn't clicked.
    KBNav.registerKeys({ q: document.querySelector('#missing'), w: { label: 'None', run: null }, x: '#other' })
  })
  for (const keys of ['Alt+q', 'Alt+w', 'Alt+x']) await press(page, keys)
  expect(await seen()).toBe('(q) (w) other')
})

test('a key that an add-on has written on the rail does what its label says, also after the rail has changed', async () => {
  const { page } = await openScreen('customer')
  await page.waitForSelector('.sc-row[data-key="Alt+L"]')
  await page.evaluate(() => {
    const row = (label: string, key: string) => `<div class="sc-row"><span>${label}</span><b>${key}</b></div>`
    document
      .querySelector('.shortcut-panel-body')!
      .insertAdjacentHTML(
        'beforeend',
        row('Quick  Labels', 'ALT + Q') + row('Stock check', 'ALT+W') + row('Both', 'ALT+3 / 4') + row('Save as XML', '⌥+X') + row('Weigh', 'ALT+Z'),
      )
    const button = (text: string) => `<button type="button" onclick="document.body.dataset.did += '${text} '">${text}</button>`
    document.body.dataset.did = ''
    // "Labels" comes first but has only a part of the row's text, so Alt+Q must go on to "My quick
    // labels".
    document.querySelector('#page')!.insertAdjacentHTML('beforeend', ['Labels', 'My quick labels', 'Both', 'XML', 'Excel', 'Stock check'].map(button).join(''))
    document.querySelector('#page > button:last-child')!.className = 'mine'
    // This button lies outside `#page`, and a rail row must find it there too.
    document.body.insertAdjacentHTML('beforeend', button('Weigh'))
  })
  await page.waitForSelector('.sc-row[data-key="Alt+E"]') // the rail was drawn again
  for (const keys of ['Alt+q', 'Alt+4', 'Alt+w', 'Alt+x', 'Alt+z']) await press(page, keys)
  // "Both" is missing because the row with "3 / 4" gives no key to Alt+4. "XML" is found although
  // the row says "Save as XML".
  expect(await page.evaluate(() => document.body.dataset.did)).toBe('My quick labels Stock check XML Weigh ')

  // Nivra's own row does so, too, once an add-on has led its key to a control that isn't there.
  await page.evaluate(() => {
    document.querySelector('#page')!.insertAdjacentHTML('beforeend', `<button type="button" onclick="document.body.dataset.did = 'saved'">Save</button>`)
    const { KBNav } = window as unknown as { KBNav: { register: (targets: object) => void } }
    KBNav.register({ save: '#nothing' })
  })
  await press(page, 'Alt+s')
  expect(await page.evaluate(() => document.body.dataset.did)).toBe('saved')
})

test('the rail shows the keys that work at this moment, and a click on one presses it', async () => {
  const { page } = await openScreen('customer')
  await page.waitForSelector('.sc-row[data-key="Alt+L"]')
  // The form has neither a search box nor anything to print.
  expect(await page.$$eval('.sc-row', rows => rows.map(row => (row as HTMLElement).dataset.key).filter(key => /F|P/.test(key ?? '')))).toEqual([])
  // The button is added while disabled and enabled in a second step, so the rail has to notice a
  // changed attribute and not only new elements.
  await page.$eval('#page', main => main.insertAdjacentHTML('beforeend', '<button id="excelBtn" disabled>Excel</button>'))
  await page.$eval('#excelBtn', button => void ((button as HTMLButtonElement).disabled = false))
  await page.waitForSelector('.sc-row[data-key="Alt+E"]')
  await page.click('.sc-row[data-key="Alt+L"]')
  await page.waitForSelector('.sc-row[data-key="Alt+F"]') // the list's search box is there
  expect(await focused(page)).toBe('salesSearchInput')
  const paddingOf = () => page.$eval('#page', main => Number.parseFloat(getComputedStyle(main).paddingRight))
  // The open rail keeps its width free at the right edge of the page, and the closed one gives it
  // back.
  expect(await paddingOf()).toBeGreaterThanOrEqual(186)
  await page.click('#shortcutToggle')
  expect(await paddingOf()).toBeLessThan(60)
  await page.click('#shortcutToggle')

  await page.click('#salesCustomerTableBody [data-action=delete]') // a message takes all keys
  await page.waitForSelector('.swal2-confirm', { visible: true })
  // The rail hides its keys while the message is open and brings them back after Escape.
  await page.waitForFunction(() => !document.querySelector('.sc-row[data-key]'))
  await page.keyboard.press('Escape')
  await page.waitForSelector('.sc-row[data-key="Alt+F"]')
})

test('the rail shows the keys again once a slow answer is there', async () => {
  const { page, host } = await openScreen('jobsheet')
  const { ask } = host
  // Holds back the one answer until the rail has lost its keys. This fixes the order: the rail is
  // empty first, the answer comes afterwards, and the keys must then return. Other requests pass
  // straight through to the `ask` taken out above.
  host.ask = async (name, ...asked) => {
    if (name === 'getJobSheetById') await page.waitForFunction(() => !document.querySelector('.sc-row[data-key]'))
    return ask(name, ...asked)
  }
  await page.locator('#jobTableBody tr[data-rk]').click()
  // The button says "Update" only once a saved sheet is loaded, so the answer has been used by
  // then.
  await page.waitForSelector('#saveBtn ::-p-text(Update)')
  await page.waitForSelector('.sc-row[data-key="Alt+N"]')
})

test('on a page of cards without boxes, the cursor is put onto the first card', async () => {
  const { page } = await openScreen('gst_filings_main')
  await page.waitForSelector('[href="/gstr1_filing"]:focus')
})

test('after a message that a key has brought, the cursor is back in its box, and not on the button of that key', async () => {
  const { page } = await openScreen('jobsheet')
  await page.waitForSelector('#job_date:focus')
  // On the empty job sheet, Alt+P brings a message instead of printing.
  await press(page, 'Alt+p')
  await page.locator('.swal2-confirm').click()
  await page.waitForSelector('#job_date:focus')
})

test('a question that comes while the user writes isn’t answered by his text', async () => {
  const { page } = await openScreen('jobsheet')
  await page.waitForSelector('#job_date:focus')
  const askToLeave = () => page.evaluate(() => void (window as unknown as { logout: () => void }).logout())
  await askToLeave() // messages are loaded with the first one
  await page.locator('.swal2-cancel').click()
  // The first message must be gone, or the last line would find it in place of the second one.
  await page.waitForFunction(() => !document.querySelector('.swal2-popup'))
  await page.locator('#compliant').click()
  await page.keyboard.press('o')
  // The question opens in the midst of the typing. The text contains spaces, and a space presses
  // whichever button has the focus, so it could answer the question by itself.
  await Promise.all([askToLeave(), page.keyboard.type('n any day', { delay: 30 })])
  expect(await page.$('.swal2-popup')).not.toBeNull()
})

test('the cursor is put into the first box, also when the boxes are drawn late, and shown later still', async () => {
  const { page } = await openScreen('late')
  await page.evaluate(() => dispatchEvent(new Event('answered')))
  // Nothing is clicked or typed here, so the focus has to come from the frame once the box can
  // take it.
  await page.waitForFunction(() => document.activeElement!.id === 'name')
})

test('the first Tab leads from a list into the page, and ↓ and Enter there choose another year', async () => {
  const { page } = await openScreen('trail_balance')
  await page.waitForSelector('#page tr.current')
  await page.keyboard.press('Tab')
  // The focus goes to an element that acts for the select and names it in `data-for`, not to the
  // select itself.
  expect(await page.evaluate(() => (document.activeElement as HTMLElement).dataset.for)).toBe('fySelect')
  const chosen = () => page.$eval('#fySelect', select => (select as HTMLSelectElement).selectedIndex)
  const before = await chosen()
  await press(page, 'ArrowDown')
  await press(page, 'ArrowDown')
  await press(page, 'Enter')
  // Two presses of ↓ raise the index by one, not by two: the first doesn't move the choice yet.
  expect(await chosen()).toBe(before + 1)
})

test('Alt+F opens the filter of a list that has no search box', async () => {
  const { page } = await openScreen('trail_balance')
  await page.waitForSelector('#page tr.current')
  await press(page, 'Alt+f')
  await page.waitForSelector('.tf-dialog')
})

test.each(['payroll', 'opening_import', 'bank_reconciliation'])('Alt+E neither imports a file nor saves an empty template: %s', async address => {
  const { page } = await openScreen(address)
  // Both waits matter, because a missing row proves nothing while the rail or the page's buttons
  // are still to be drawn.
  await page.waitForSelector('.sc-row[data-key="Alt+M"]')
  await page.waitForFunction(() => [...document.querySelectorAll('#page button')].some(button => /Template/.test(button.textContent!)))
  expect(await page.$('.sc-row[data-key="Alt+E"]')).toBeNull()
})
