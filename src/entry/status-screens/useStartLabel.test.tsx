/*
 * Checks that the label follows the active locale in word order and in its 12- or 24-hour clock.
 */
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { enterLocaleScope } from '@/lib/language/activeLocale'
import { useStartLabel } from './useStartLabel'

it.each([
  ['en', 'January 5 at 3:05 PM'],
  ['es', '5 de enero a las 15:05'],
  ['pt-BR', '5 de janeiro às 15:05'],
] as const)('puts day and time in the order of the language: %s', (locale, expected) => {
  const leave = enterLocaleScope({ depth: 0, locale })
  // Built from local parts, so 15:05 is expected whichever time zone the test runs in.
  const event = { scheduled_start: new Date(2027, 0, 5, 15, 5).toISOString() }
  const { result } = renderHook(() => useStartLabel(event))
  expect(result.current.replaceAll(/\s/g, ' ')).toBe(expected)
  leave()
})
