/*
 * Formats Monday, 28 December 2026 (month 11 counts from zero), in two languages; Portuguese needs
 * the short weekday, not the abbreviated one.
 */
import { expect, it } from 'vitest'
import { formatDateWithPattern, getDateFormatLocale } from './datePatterns'

it.each([
  ['es', 'lun, 28 dic 2026'],
  ['pt-BR', 'seg, 28 dez 2026'],
])('shortens the weekday of a date in %s: %s', (language, expected) => {
  const locale = getDateFormatLocale(language)
  expect(formatDateWithPattern(new Date(2026, 11, 28), 'EEE, d MMM yyyy', { locale })).toBe(expected)
})
