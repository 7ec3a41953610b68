/*
 * Checks how microphone samples become 16-bit sound, and how a cutter decides from loudness levels
 * when a sentence begins, is sent or is dropped. The cutter remembers what came before, so the
 * levels of one case go through the same cutter in order. Each case opens its own.
 */
import { expect, test } from 'vitest'
import { loudness, openCutter, toPcm16 } from '../rules/sound.ts'

test('samples become what the service takes, also from a microphone that is too fast', () => {
  const samples = Float32Array.of(0, 0.5, 1, 2, -1, -0.5)
  // Above zero the scale is 32767, below it 32768, and 2 is clipped to the top. At 48,000 samples
  // a second every second sample stays.
  expect([...new Int16Array(toPcm16(samples).buffer)]).toEqual([0, 16383, 32767, 32767, -32768, -16384])
  expect([...new Int16Array(toPcm16(samples, 48_000).buffer)]).toEqual([0, 32767, -32768])
  expect(loudness(Float32Array.of(0.5, -0.5))).toBe(0.5)
})

/** What becomes of levels, each held for so many milliseconds. */
function cut(...levels: [ms: number, level: number, isSaying?: boolean][]) {
  const cutter = openCutter()
  let at = 0
  return levels.flatMap(([ms, level, isSaying = false]) =>
    Array.from({ length: ms / 40 }, () => {
      at += 40
      const what = cutter.next(level, isSaying)
      return what ? [`${what} ${at}`] : []
    }).flat(),
  )
}

test('a short word is heard by a page that looks late, a bang is none', () => {
  const cutter = openCutter()
  // Each level lasts 150 ms here, more than the 120 that suffice in steps of 40, yet a second loud
  // one in a row is needed.
  expect([0.2, 0.004, 0.2, 0.2].map(level => cutter.next(level, false, 150))).toEqual([undefined, undefined, undefined, 'begins'])
})

test('a sentence begins with speech and ends with quiet', () => {
  // In the first case speech begins at 400 + 120 = 520. The pause of 520 ms is bridged; after the
  // last loud level at 2120, 560 ms of quiet send it at 2680.
  const [quiet, loud] = [0.004, 0.2]
  for (const [levels, becomes] of [
    [
      [
        [400, quiet],
        [1000, loud],
        [520, quiet],
        [200, loud],
        [600, quiet],
      ],
      ['begins 520', 'send 2680'],
    ],
    [
      [
        [400, quiet],
        [80, loud],
        [2000, quiet],
      ],
      [],
    ], // a click
    [
      [
        [400, quiet],
        [2000, loud, true],
      ],
      [],
    ], // Nivra itself speaks
    [
      [
        [400, quiet],
        [2000, loud, true],
        [200, loud],
        [600, quiet],
      ],
      ['drop 2440', 'begins 2560', 'send 3160'],
    ], // its reply isn't heard with the next sentence
    [[[21_000, loud]], ['begins 120', 'send 20160', 'begins 20280']],
    [
      [
        [8000, quiet],
        [40, loud],
        [80, loud],
      ],
      ['begins 8120'],
    ], // the recording isn't dropped just as somebody begins
    [[[16_200, quiet]], ['drop 8040', 'drop 16080']],
  ] as [[number, number, boolean?][], string[]][])
    expect(cut(...levels)).toEqual(becomes)
})
