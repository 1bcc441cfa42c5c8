/*
 * Mixes Hebrew with digits, tabs and separators, and checks which letter stands where from the
 * left.
 */
import { expect, it } from 'vitest'
import { Paragraph } from './Paragraph'

it.each([
  ['א 15\t/\t85', '15 א\t/\t85'],
  ['א\u202915 / 85', 'א\u202915 / 85'],
  ['א (𝟗) 15 / 85', '85 / 15 (𝟗) א'],
])('shows %j in the order in which browsers do', (text, seen) => {
  const letters = new Paragraph(text).seen().map(({ letter }) => letter)
  expect(letters.join('')).toBe(seen)
})
