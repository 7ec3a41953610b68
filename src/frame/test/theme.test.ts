import { expect, test } from 'vitest'
import { themeOn, tonesOf } from '../rules/theme.ts'

test('a picture’s tones follow its average colour; a transparent picture has none', () => {
  const grey = { tint: '247, 243, 243', soft: '234, 225, 225', accent: '161, 54, 54', deep: '60, 42, 42' }
  expect(tonesOf([120, 120, 120, 255])).toEqual(grey)
  expect(tonesOf([100, 100, 100, 255, 140, 140, 140, 16, 255, 0, 0, 15])).toEqual(grey)
  expect(tonesOf([20, 60, 200, 255])!.deep).toBe('26, 37, 77')
  expect(tonesOf([255, 0, 0, 15])).toBeNull()
})

test('a picture is shown behind Home, behind other screens if the user wants that, and never behind Settings', () => {
  const shown = (screen: string, everywhere: boolean) => Object.values(themeOn(screen, { picture: '/home-themes/a.jpg', tones: null, everywhere }).classes)
  expect([shown('home', false), shown('billing', false), shown('billing', true), shown('settings', true)]).toEqual([
    [true, false],
    [false, false],
    [true, true],
    [false, false],
  ])
})
