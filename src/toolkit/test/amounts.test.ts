/*
 * Pins down how amounts are written, rounded, compared, read from texts and spelled out in words.
 * The functions take values and return results without a page, so most tests are tables of input
 * and expected output. Unreadable input deserves attention, as the functions answer it
 * differently: with an empty text, with 0 or with null.
 */
import { expect, test } from 'vitest'
import { numberToWords, rupeesInWords } from '../rules/amount-words.ts'
import {
  compareMoney,
  grouped,
  money,
  roundMoney,
  roundToRupee,
  rupees,
  shortAmount,
  spacedRupees,
  spacedWholeRupees,
  trimmedRupees,
  wholeRupees,
} from '../rules/inr.ts'
import { bareAmount, bareRupees, isPlainAmount, parseCurrency, readAmount } from '../rules/read-amount.ts'

// The last three digits form a group, those before them go in pairs. A minus sign counts only in
// front, points after the first are dropped, zeros in front stay, and tiny numbers are written
// without an exponent.
test.each([
  [1234567.89, '12,34,567.89'],
  [123456.5, '1,23,456.5'],
  [-1234.5, '-1,234.5'],
  ['₹ 1,500', '1,500'],
  ['1.2.3', '1.23'],
  ['12-34', '1,234'],
  ['-0.5', '-0.5'],
  ['05000', '05,000'],
  [0, '0'],
  [5.7e-14, '0.000000000000057'],
  ['abc', ''],
  [Number.NaN, ''],
  [null, ''],
])('%s is grouped as "%s"', (value, shown) => {
  expect(grouped(value)).toBe(shown)
})

test('money shows two decimals, rounded as figures are stored', () => {
  // 1.005 is stored as slightly less than that, hence 1.00. A negative amount that rounds to
  // nothing loses its minus sign.
  expect([175300, '1234.5', 1.005, -0.001, null].map(money)).toEqual(['1,75,300.00', '1,234.50', '1.00', '0.00', '0.00'])
  expect(roundMoney(10.02 * 0.09)).toBe(0.9)
  // The first amount is 1249.50 but for the error of binary fractions, so it goes up to 1250,
  // while 1249.49 goes down. `toEqual` tells 0 from -0, so -0.4 must give a plain 0.
  expect([1249.4999999999998, 1249.49, -0.4].map(roundToRupee)).toEqual([1250, 1249, 0])
})

test('each function for rupees in texts writes them in its own way', () => {
  // One row for each amount, one column for each function, in the order of the list.
  const written = [1750.5, '1750', null].map(amount => [rupees, spacedRupees, trimmedRupees, wholeRupees, spacedWholeRupees].map(write => write(amount)))
  expect(written).toEqual([
    ['₹1,750.50', '₹ 1,750.50', '₹1,750.50', '₹1,751', '₹ 1,751'],
    ['₹1,750.00', '₹ 1,750.00', '₹1,750', '₹1,750', '₹ 1,750'],
    ['₹0.00', '₹ 0.00', '₹0', '₹0', '₹ 0'],
  ])
  // 99,960 would round to 100.0K, so it moves on to the next unit as 1.0L.
  expect([0, 950, 12_345, 99_960, -4_50_000, 1_23_45_678].map(shortAmount)).toEqual(['0', '950', '12.3K', '1.0L', '-4.5L', '1.2Cr'])
})

test('two sums that come to the same money count as equal, whatever digits they have left over', () => {
  expect(compareMoney(0.1 + 0.2, 0.3)).toBe(0)
  // Rounded one by one, these amounts are 0.01 and 0.
  expect(compareMoney(0.0051, 0.0049)).toBe(0)
  // 100.01 - 100 gives slightly more than 0.01 in binary fractions; the result must be exactly one
  // paisa, with a sign that tells which sum is larger.
  for (const amount of [100, 500, 1000, 1200]) expect([compareMoney(amount + 0.01, amount), compareMoney(amount, amount + 0.01)]).toEqual([0.01, -0.01])
})

// Empty input is 0 but unreadable input is null, so callers can tell them apart. Brackets mean a
// negative amount, and "Cr." after a number doesn't multiply it.
test.each([
  ['1,75,300.00', 175300],
  ['₹ 500', 500],
  ['Rs. 500', 500],
  ['500 Cr.', 500],
  ['(250)', -250],
  ['-.5', -0.5],
  ['', 0],
  [undefined, 0],
  [-12.5, -12.5],
  ['500Dr', null],
  ['5.', null],
  ['1e3', null],
  ['N/A', null],
])('%s is read as %s', (value, amount) => {
  expect(readAmount(value)).toBe(amount)
})

test('a currency box is read as the number that it begins with', () => {
  // Here a text without a number gives 0, where `readAmount` would give null.
  expect(['1,23,456.50', '12 pcs', '', 'abc'].map(text => parseCurrency(text, true))).toEqual([123456.5, 12, 0, 0])
  expect([parseCurrency('1,23,456.50'), parseCurrency(null)]).toEqual(['123456.50', ''])
})

// The minus sign survives only before the first digit, and the point of "Rs." is ignored. "1e5" is
// read as a number with an exponent; dropping just the letter would leave 15.
test.each([
  ['12a3.4.5', '123.45'],
  ['₹ 1,23,456.50', '123456.50'],
  ['Rs. 500', '500'],
  ['₹ -1,500.00', '-1500.00'],
  ['5-3', '53'],
  ['1e5', '100000'],
  ['12.', '12.'],
])('%s pasted into an amount box leaves %s', (text, bare) => {
  expect(bareAmount(text)).toBe(bare)
})

test('a typed sum of money keeps two decimals and no zeros in front, but those that are left while the first digit of 1,000 is replaced', () => {
  // Surplus decimals are cut, not rounded: 1234.567 becomes 1234.56.
  const typed = ['1234.567', '.5', '1.2.3', '00012', '12.', '0', '-5a', '']
  expect(typed.map(text => bareRupees(text))).toEqual(['1234.56', '0.5', '1.2', '12', '12.', '0', '5', ''])
  // If these zeros were dropped, typing 5 in front of them would leave 5 instead of 5,000.
  expect(bareRupees(',000', '')).toBe('000')
})

// A box passes through "-" and "." on the way to an amount, so these must not count as other text.
test('an unfinished amount is plain, other texts are not', () => {
  expect(['', '-', '.', '1,234.5', ' 12. '].every(isPlainAmount)).toBe(true)
  expect(['1.2.3', '+5', '1 2', '₹5', '1e5'].some(isPlainAmount)).toBe(false)
})

// Crores have no larger unit above them, so their count is spelled out as a number itself: 12,345
// crore. Amounts below zero read as zero, and paise alone stand without rupees.
test.each([
  [12345678, 'One Crore Twenty Three Lakh Forty Five Thousand Six Hundred and Seventy Eight Rupees'],
  [105, 'One Hundred and Five Rupees'],
  [20000, 'Twenty Thousand Rupees'],
  [175300.5, 'One Lakh Seventy Five Thousand Three Hundred Rupees and Fifty Paise'],
  [0.21, 'Twenty One Paise'],
  [12_345_00_00_000, 'Twelve Thousand Three Hundred and Forty Five Crore Rupees'],
  [0, 'Zero Rupees'],
  [-5, 'Zero Rupees'],
])('%d reads %s', (amount, words) => {
  expect(rupeesInWords(amount)).toBe(words)
})

test('printed invoices leave out the "and"', () => {
  expect(numberToWords(1_00_105)).toBe('One Lakh One Hundred Five')
})
