/*
 * Pins which spellings parse: six hex digits, with or without "#", and HSL with its alpha dropped;
 * the rest give null.
 */
import { expect, test } from 'vitest'
import { parseColorToHsl } from './brandColors'

test.each([
  ['#ff0000', { hue: 0, sat: 100, light: 50 }],
  ['ff00ff', { hue: 300, sat: 100, light: 50 }],
  [' HSLA(120, 50%, 25%, 0.5)', { hue: 120, sat: 50, light: 25 }],
  ['#fff', null],
  ['rgb(1, 2, 3)', null],
])('the color text "%s" reads as %j', (color, hsl) => {
  expect(parseColorToHsl(color)).toEqual(hsl)
})
