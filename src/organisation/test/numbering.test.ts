import { expect, test } from 'vitest'
import { lengthHints, numberHints, numberingBoxes, numberingFault, numberingToSave, shortNumber } from '../rules/numbering.ts'

const blank = numberingBoxes({})

test('the hint below a box says the next number, what an empty box means, or what is wrong', () => {
  const moves = 'year part moves to the new FY on 1 April'
  const cases = [
    ['inv_start_from', '', 'Next → 1'],
    ['inv_start_from', '0125', 'Next → 126'],
    ['inv_start_from', 'DLW099', 'Next → DLW100'],
    ['inv_start_from', 'HMT/2026-2027/0099', `Next → HMT/2026-2027/0100  ·  ${moves}`],
    ['inv_start_from', 'INV1-2/9', 'Next → INV1-2/10'],
    ['inv_start_from', 'INV-', 'Must end with a number, e.g. 125, DLW001 or HMT/26-27/001.'],
    ['b2c_start_pattern', '', 'Blank = default SLT/B2C/26-27/1'],
    ['b2c_start_pattern', '500', 'Next → 501  ·  tip: use a prefix (e.g. B2C001) so B2B and B2C numbers look different'],
    ['pr_start_pattern', '', 'Blank = default PR/26-27/1'],
    ['dc_start_pattern', '', 'Blank = default SLT/DC/26-27/1'],
  ] as const
  for (const [box, typed, says] of cases) expect(numberHints({ ...blank, [box]: typed }, ' SLT ')[box]!.text).toBe(says)
  expect(numberHints(blank, '').b2c_start_pattern!.text).toBe('Blank = default COMP/B2C/26-27/1')
})

test('a number that is too long for GST is shortened, and a warning says when a series gets too long', () => {
  const cases = [
    ['COMP/B2C/26-27/9', 'COMP/B2C/26-27/9'],
    ['COMP/B2C/26-27/10', 'B2C/26-27/10'],
    ['MEENAKSHI/26-27/1', '26-27/1'],
    ['HMT/2026-2027/0100', '2026-2027/0100'],
    ['INVOICE-OF-2026-0100', 'ICE-OF-2026-0100'],
    ['SHOP-OF-2026-27-0100', 'OF-2026-27-0100'],
    ['MEENAKSHI-TRADERS/007', '7'],
  ]
  for (const [number, short] of cases) expect(shortNumber(number!)).toBe(short)

  const typed = { ...blank, inv_start_from: 'HMT/2026-2027/0099', sr_start_pattern: 'CN/26-27/9' }
  const says = (from: number) => `GST takes 16 characters: too long from number ${from} on`
  expect(lengthHints(typed, 'ABC')).toMatchObject({
    comp_inv: '',
    inv_start_from: says(100),
    b2c_start_pattern: says(100),
    sr_start_pattern: '',
    rc_start_pattern: '',
  })
  expect(lengthHints(blank, 'MEENAKSHI')).toMatchObject({ comp_inv: says(1), inv_start_from: '', b2c_start_pattern: says(1), dc_start_pattern: says(1) })
})

test('a last number without a digit at its end stops a save only while its switch is on', () => {
  const typed = { ...blank, inv_no_prefix_off: 1, b2c_start_pattern: 'INV-', rc_start_pattern: 'RC' }
  expect(numberingFault(typed)).toBeUndefined()
  expect(numberingFault({ ...typed, b2c_series_on: 1, ret_num_continue: 1 })?.title).toBe('B2C Invoice Continue From')
  expect(numberingFault({ ...typed, ret_num_continue: 1 })?.field).toBe('rc_start_pattern')
})

test('last numbers are saved as they were typed, and shown again', () => {
  const kept = { inv_no_prefix_off: 1, inv_start_from: 125, b2c_series_on: 0, rc_start_pattern: 'RC/7' }
  const boxes = numberingBoxes(kept)
  expect(boxes).toMatchObject({ inv_start_from: '125', ret_num_continue: 1 })
  expect(numberingToSave(boxes)).toMatchObject({ ...kept, inv_start_pattern: '', sr_start_pattern: '' })
  expect(numberingToSave({ ...boxes, inv_start_from: ' HMT/26-27/009 ', ret_num_continue: 0 })).toMatchObject({
    inv_start_from: 0,
    inv_start_pattern: 'HMT/26-27/009',
    rc_start_pattern: '',
  })
})
