/*
 * The limit counts encoded characters: "é" takes 6 and "🦊" 12, so at 17 the emoji is dropped
 * whole.
 */
import { expect, it } from 'vitest'
import { encodeMailtoField } from './encodeMailtoField'

it.each([
  ['a b', 5, 'a%20b'],
  ['a b', 3, 'a'],
  [' a*-._~+&=?\n ', 99, 'a*-._%7E%2B%26%3D%3F'],
  ['é🦊', 17, '%C3%A9'],
  ['é🦊', 18, '%C3%A9%F0%9F%A6%8A'],
  ['\uD83E', 99, '%EF%BF%BD'],
])('%j in %i characters', (text, maxLength, expected) => {
  expect(encodeMailtoField(text, maxLength)).toBe(expected)
})
