/*
 * Checks how the person's choice, the browser's languages and the tables at hand decide the
 * splash's language.
 */
import { expect, it } from 'vitest'
import { chooseSplashLocale } from './splashLanguage'

// Blanks and case in a tag don't matter, and "estonian" is not taken for es.
it.each([
  ['the chosen language', 'pt-BR', ['es'], 'pt-BR'],
  ['a chosen language without words', 'fr', ['es-MX'], 'es'],
  ['the first language known at all', null, ['fr', ' ES-mx ', 'pt'], 'es'],
  ['English before a later language', null, ['en-GB', 'es'], 'en'],
  ['languages nobody translated', null, ['fr', 'estonian'], 'en'],
])('speaks %s', (_, chosen, preferred, expected) => {
  expect(chooseSplashLocale(chosen, preferred, { es: {}, 'pt-BR': {} })).toBe(expected)
})

// Here pt becomes pt-BR, which ends the search before es.
it('speaks English where a known language has no words, and looks no further', () => {
  expect(chooseSplashLocale(null, ['pt', 'es'], { es: {} })).toBe('en')
})
