/*
 * Checks that the account step picks its language from the browser's tag and prefers saved answers
 * to the profile's.
 */
import { expect, test } from 'vitest'
import { defaultOnboardingLocale, startingAccountValues } from './accountForm'

test('the browser’s language chooses the nearest offered one', () => {
  // 'es-MX' has no exact match, so its first two letters find 'es-ES'; plain 'en' takes 'en-US',
  // which stands before 'en-GB' in the list.
  expect(['en-GB', 'es-MX', 'en', 'pt-BR', 'zh-TW'].map((tag) => defaultOnboardingLocale(tag))).toEqual([
    'en-GB',
    'es-ES',
    'en-US',
    'pt-BR',
    'en-US',
  ])
})

test('a second tour starts from what the first one saved', () => {
  const saved = {
    company_name: 'Lumen',
    owner_name: 'Ada',
    phone: '+1 555',
    timezone: 'Asia/Tokyo',
    locale: 'ja-JP',
  }
  // The saved time zone counts only with timezoneExplicit set; otherwise the browser's zone would
  // replace it.
  const account = { ...saved, id: 'a', timezoneExplicit: true, contact_email: 'hello@lumen.example' }
  expect(startingAccountValues(account, { name: 'A', email: 'a@example.com' })).toEqual({
    ...saved,
    owner_email: 'hello@lumen.example',
  })
})
