import { expect, test } from 'vitest'
import { dotsOf, to1BitPacked } from '../rules/one-bit.ts'

const row = (...pixels: number[][]) => ({ data: pixels.flat(), width: pixels.length, height: 1 })
const [black, grey144, grey145, clear, half] = [
  [0, 0, 0, 255],
  [144, 144, 144, 255],
  [145, 145, 145, 255],
  [0, 0, 0, 0],
  [0, 0, 0, 128],
] as const

test('a pixel that is darker than the threshold on white paper becomes black', () => {
  const { packed } = to1BitPacked(row(...[black, grey144, grey145, clear, half].map(pixel => [...pixel])), { edge: 0 })
  expect([...packed]).toEqual([0b00110111])
})

test('edges stay white, and so do rows for which the canvas gives no pixels', () => {
  const wide = {
    data: Array(20)
      .fill([...black])
      .flat(),
    width: 20,
    height: 2,
  }
  const bitmap = to1BitPacked(wide)
  expect([...bitmap.packed]).toEqual([0b11111100, 0b00000011, 0xff, 0xff, 0xff, 0xff])
  expect(dotsOf(bitmap)[0]).toBe(0b00000011)
})
