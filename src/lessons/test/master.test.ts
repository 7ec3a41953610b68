import { expect, test } from 'vitest'
import { signedIn } from '../../consoles/test/signed-in.ts'
import { press } from '../../test/press.ts'

test('the team adds, orders and deletes videos; each is there at the next screen of a company', async () => {
  const { page, cloud, origin, says, sent } = await signedIn('support', { as: 1 })
  await page.click('#tutorialsBtn')
  await page.waitForSelector('#modSearch:focus')
  await page.waitForSelector('[data-key=purchase]')
  await page.keyboard.type('purchaseorder\n')
  await says('#curName', 'Purchase')

  await press(page, 'Alt+N')
  await page.waitForSelector('#fUrl:focus')
  await page.keyboard.press('Enter')
  await says('#fMsg', 'Paste the video link')
  await page.keyboard.type('https://youtu.be/second')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#fTitle')!.value === 'Video second')
  cloud.misbehave('tutorial_save', 'lost', 1)
  for (const _ of [1, 2]) await page.keyboard.press('Enter')
  await says('#curGroup', '2 videos')
  expect(sent('tutorial_save')).toHaveLength(1)

  await press(page, 'Alt+M')
  await page.waitForSelector('#bulkText:focus')
  await page.keyboard.type('https://www.youtube.com/watch?v=second\nhttps://vimeo.com/3\nnothing\nhttps://drive.example.com/4')
  await page.click('#bulkCheck')
  await page.waitForSelector('#bulkRows input:focus')
  expect(await page.$$eval('#bulkRows li > span:not(.picture)', all => all.map(({ textContent }) => textContent))).toEqual([
    'Already in this module',
    'Vimeo',
    'Skipped',
    'Link',
  ])
  cloud.misbehave('tutorial_save', 'refuse', 1)
  await page.click('#bulkSave')
  await says('.console-box .said', '1 saved, 1 need attention (see red rows)')
  await page.keyboard.press('Escape')
  await page.waitForFunction(() => !document.querySelector('.modal'))

  for (const _ of [1, 2]) await page.click('li:last-child [data-move="-1"]')
  await expect
    .poll(() => sent('tutorial_reorder').map(({ request, success }) => [request.ids, success]))
    .toEqual([
      [[7, 10, 9], true],
      [[7, 9, 10], true],
    ])
  await page.click('li:first-child [data-delete]')
  await says('.swal2-html-container', "It will disappear from every client's Tutorials list.")
  await page.keyboard.press('Y')
  await says('#curGroup', '2 videos')

  await page.goto(`${origin}/purchaseorder`)
  await says('#tutorialTitlebarCount', '2')
  await page.click('#tutFab')
  await page.waitForSelector('#tutDrawer [data-id]')
  expect(await page.$$eval('#tutDrawer strong', all => all.map(({ textContent }) => textContent))).toEqual(['Video second', '']) // a link to a page has no title until somebody types one
})
