/*
 * Checks both directions between typed text and amounts. parseAmount and parseDecimal refuse an
 * unclear "1,250", while parsePrice reads such marks as thousands.
 */
import { expect, test } from 'vitest'
import {
  formatAmountForInput,
  formatMinorAmount,
  parseAmount,
  parseDecimal,
  parsePrice,
  toMinorUnits,
} from './money'

test('minor units follow the currency and survive binary fractions', () => {
  // 1.005 × 100 is slightly below 100.5 in binary, so plain rounding would give 100; cutting to
  // fifteen digits first gives 101.
  expect([toMinorUnits(19.99, 'USD'), toMinorUnits(1.005, 'usd'), toMinorUnits(500, 'JPY')]).toEqual([
    1999, 101, 500,
  ])
  expect(formatMinorAmount(123450, 'USD')).toBe('$1,234.50')
  expect(formatMinorAmount(1250, 'no currency')).toBe('12.50')
})

test.each([
  ['12.5', 'USD', 1250],
  [' 12,50 ', 'EUR', 1250],
  ['.5', 'USD', 50],
  ['', 'USD', null],
  ['1,250', 'USD', NaN],
  ['-3', 'USD', NaN],
  ['.', 'USD', NaN],
  ['12.5', 'JPY', NaN],
])('"%s" in %s reads as %s', (typed, currency, minor) => expect(parseAmount(typed, currency)).toBe(minor))

// The locales differ in their decimal mark, "1234.56" and "1234,56", and parseAmount must accept
// both.
test.each(['en-US', 'pt-BR'])('what a field is filled with in %s reads back the same', (locale) => {
  expect(parseAmount(formatAmountForInput(123456, 'EUR', locale), 'EUR')).toBe(123456)
})

// "0.125" is refused because a grouped number can't start with 0, which leaves three decimals
// where EUR has two.
test.each([
  ['150,50', 150.5],
  ['1.500', 1500],
  ['1,500', 1500],
  ['1.234.567,8', 1234567.8],
  ["1'500.25", 1500.25],
  ['€ 19,99', 19.99],
  ['$1,500', 1500],
  ['$.50', 0.5],
  ['R$ 1.500,00', 1500],
  ['kr. 100', 100],
  ['19,- €', 19],
  ['0.125', NaN],
  ['-3', NaN],
  ['12 or 13', NaN],
  ['12,5000', NaN],
  ['1,50,000', NaN],
  ['ten', NaN],
  ['1.5k', NaN],
  ['5 mil', NaN],
  ['1,5 Mio. €', NaN],
  ['100 kr', 100],
  ['49 MXN', 49],
  ['20 each', 20],
  ['', null],
])('the price "%s" is %s', (typed, amount) => expect(parsePrice(typed, 'EUR')).toBe(amount))

test.each([
  ['7,5', 7.5],
  ['+12.5', 12.5],
  ['-.25', -0.25],
  ['8,', 8],
  ['1,250', NaN],
  ['1,250.5', NaN],
  ['7.125', NaN],
  ['seven', NaN],
  ['', NaN],
])('the number "%s" is %s', (typed, number) => expect(parseDecimal(typed)).toBe(number))
