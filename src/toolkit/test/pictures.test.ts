import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test("pages get a small copy of a phone's large picture, and show a letter where there is no picture", async () => {
  const { page, cloud, origin } = await openScreen('login', { company: 'NIVRA3' })
  const whole = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 3000, height: 4000 })
    return canvas.toDataURL('image/jpeg')
  })
  await cloud.books('NIVRA3').update('prod_mas', { prod_name: 'Masala Chai' }, { prod_img: whole })
  await cloud.books('NIVRA3').update('prod_mas', { prod_name: 'Mini Meals' }, { prod_img: 'data:image/jpeg;base64,AAAA' })
  await page.evaluate(() => localStorage.setItem('nivra_pos_mode', '1'))
  await page.goto(`${origin}/billing`)
  await page.locator('.takeaway').click()
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('[title="Masala Chai"] img')?.naturalWidth)
  expect(await page.$eval('[title="Masala Chai"] img', image => [image.naturalWidth, image.naturalHeight])).toEqual([160, 213])
  await page.waitForSelector('[title="Mini Meals"] .dish-picture ::-p-text(M)')
})
