import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { optionHint, plainKey } from '../rules/option-key.ts'

const french = new Map([['KeyQ', 'a']])

test.each([
  [{ key: 'ß', code: 'KeyS' }, 's'],
  [{ key: 'Í', code: 'KeyS', shiftKey: true }, 'S'],
  [{ key: 'Dead', code: 'KeyE' }, 'e'],
  [{ key: '¡', code: 'Digit1' }, '1'],
  [{ key: '⁄', code: 'Digit1', shiftKey: true }, '!'],
  [{ key: '–', code: 'Minus' }, '-'],
  [{ key: 'œ', code: 'KeyQ' }, 'a', french],
  [{ key: 'ArrowDown', code: 'ArrowDown' }, undefined],
  [{ key: 's', code: 'KeyS' }, undefined],
])('%o is %s', (event, key, layout?: typeof french) => expect(plainKey({ shiftKey: false, ...event }, layout)).toBe(key))

test('hints name the Option key on a Mac', () => {
  expect(['ALT+S', 'ALT + S', 'Alt + K to close', 'Ctrl+Alt+F', 'Salt+Pepper'].map(optionHint)).toEqual([
    '⌥OPT+S',
    '⌥OPT+S',
    '⌥ Option + K to close',
    'Ctrl+⌥Opt+F',
    'Salt+Pepper',
  ])
})

test('Option and a letter work on a Mac as Alt and the letter do elsewhere', async () => {
  const { page } = await openScreen('customer')
  await page.setUserAgent({
    userAgent: 'Mozilla/5.0 (Macintosh)',
    platform: 'MacIntel',
    userAgentMetadata: { platform: 'macOS', platformVersion: '14', architecture: 'arm', model: '', mobile: false },
  })
  await page.reload()
  await page.waitForFunction(() => document.querySelector('.sc-row[data-key="Alt+L"] b')?.textContent === '⌥OPT+L')
  await page.waitForSelector('.form-foot [data-hint="⌥OPT+S"]')
  await page.evaluate(() => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: '¬', code: 'KeyL', altKey: true, bubbles: true })))
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('salesSearchInput')
  const isLeftAlone = () => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'å', code: 'KeyA', altKey: true, cancelable: true }))
  expect(await page.evaluate(isLeftAlone)).toBe(true) // the Mac writes it
  expect(await page.$eval('#menuBtn', button => button.getAttribute('title'))).toBe('Menu (⌥Opt+M)')
  const later = await page.evaluateHandle(() => {
    const text = new Text('Alt+K')
    document.querySelector('#page')!.append(text, 'SALT 1 kg')
    return text
  })
  expect(await later.evaluate(text => text.data)).toBe('⌥Opt+K')
  await later.evaluate(text => void (text.data = 'Alt+G')) // as it is written into the same text, it stays
  expect(await later.evaluate(text => text.data)).toBe('Alt+G')
})
