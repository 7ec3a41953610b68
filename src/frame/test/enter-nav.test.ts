import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('in forms of add-ons Enter leads from the last field to the button that saves, wherever that is', async () => {
  const { page } = await openScreen('class_master', { company: 'NIVRA4' })
  await page.evaluate(() => {
    const popup = Object.assign(document.createElement('div'), { className: 'modal show' })
    popup.style.display = 'block'
    popup.innerHTML = `<form id="own"><input id="only"><button id="ownSave">Save</button></form><form id="below"><input id="first"><input id="last"></form>
      <div class="modal-footer"><button type="button" id="no">Cancel</button><button type="button" class="btn-primary" id="belowSave">Save</button></div>`
    document.body.append(popup)
    for (const form of popup.querySelectorAll('form')) (window as unknown as { FormEnterNav: { attach(form: Element): void } }).FormEnterNav.attach(form)
  })
  const afterEnter = async (box: string) => {
    await page.focus(box)
    await page.keyboard.press('Enter')
    return page.evaluate(() => document.activeElement!.id)
  }
  expect([await afterEnter('#only'), await afterEnter('#first'), await afterEnter('#last')]).toEqual(['ownSave', 'last', 'belowSave'])

  // A required field that the page has hidden is named: otherwise the button did nothing.
  await page.$eval('#own', form => form.insertAdjacentHTML('afterbegin', '<div hidden><label for="house">* House</label><input id="house" required></div>'))
  await page.click('#ownSave')
  await page.waitForSelector('.swal2-popup ::-p-xpath(.//*[.="House is required"])')
})

test('the search box of an add-on has its text selected when the cursor comes, by a key or a press', async () => {
  const { page } = await openScreen('class_master', { company: 'NIVRA4' })
  await page.evaluate(() => {
    const search = '<div><input autocomplete="off" value="Asha Rao"><div class="dropdown-menu"></div></div>'
    document.body.insertAdjacentHTML('beforeend', `<div id="own" style="position: fixed; top: 200px; z-index: 9">${search}${search}</div>`)
  })
  await page.click('#own input')
  await page.keyboard.type('Ravi')
  await page.keyboard.press('Tab')
  await page.keyboard.type('Meena')
  expect(await page.$$eval('#own input', boxes => boxes.map(box => box.value))).toEqual(['Ravi', 'Meena'])
})
