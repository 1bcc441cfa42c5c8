/*
 * Exercises language choice from the browser's list through scopes and the account to the rendered
 * sentence. Catalogs come from a stubbed `fetch`, so translated text appears asynchronously, while
 * the choice of language itself is already visible in the first render. Scopes and the account
 * change what `translate` and `getIntlLocale` answer outside components, too.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { getIntlLocale, getUiLocale } from './activeLocale'
import { AppLocaleProvider, knownAccount } from './AppLocaleProvider'
import { detectBrowserLocale } from './interfaceLocale'
import { LocaleScope } from './LocaleScope'
import { translate, translateForLocale, useTranslation } from './translate'

const CATALOGS: Record<string, Record<string, string>> = {
  es: { 'Hello {name}': 'Hola, {name}' },
  'pt-BR': { 'Hello {name}': 'Olá, {name}' },
}

beforeEach(() => {
  localStorage.clear()
  vi.stubGlobal('fetch', async (address: string) =>
    Response.json(CATALOGS[address.includes('pt-BR') ? 'pt-BR' : 'es']),
  )
})
afterEach(cleanup)

const preferLanguages = (...languages: string[]) =>
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages)

function Greeting({ name = 'Ada' }: { name?: string }) {
  return <p>{useTranslation()('Hello {name}', { name })}</p>
}

// A regional tag falls back to the supported variant, so "pt-PT" gives "pt-BR". "estonian" must
// not pass for "es" merely because it starts with those letters, and case and surrounding spaces
// don't count.
it.each([
  [['fr-FR', 'pt-PT'], 'pt-BR'],
  [['es-419'], 'es'],
  [['estonian', 'de'], 'en'],
  [[' EN-gb ', 'es'], 'en'],
])('speaks the first of the browser’s languages %j that it knows: %s', (languages, expected) => {
  preferLanguages(...languages)
  expect(detectBrowserLocale()).toBe(expected)
})

it('keeps a placeholder without a value, and never fills values a second time', () => {
  // Filling is a single pass: the "{terms}" that came in as the value of `name` is not looked up
  // again, and the undefined `terms` leaves its own placeholder standing.
  expect(translate('By {name}, {terms}', { name: '{terms}', terms: undefined })).toBe('By {terms}, {terms}')
  // Every object inherits `constructor`, so only own properties may count as values.
  expect(translate('Hello {constructor}', {})).toBe('Hello {constructor}')
})

it('translates for the innermost scope, also in plain functions and in the first render', async () => {
  const spoken: string[] = []
  const Speaker = () => {
    spoken.push(getUiLocale())
    return null
  }
  const inner = (
    <LocaleScope locale="pt">
      <Greeting />
      <Speaker />
    </LocaleScope>
  )
  const { rerender } = render(<LocaleScope locale="es-MX">{inner}</LocaleScope>)
  // Exactly one entry: the scope is already in force when its children first render, before any
  // catalog has arrived.
  expect(spoken).toEqual(['pt-BR'])
  expect(await screen.findByText('Olá, Ada')).toBeTruthy()
  expect(getIntlLocale('en-US')).toBe('pt-BR')

  // With the inner scope gone, plain functions must fall back to the outer one, whose Spanish
  // catalog may still be loading.
  rerender(<LocaleScope locale="es-MX">{null}</LocaleScope>)
  await waitFor(() => expect(translate('Hello {name}', { name: 'Ada' })).toBe('Hola, Ada'))
  expect(translateForLocale('Hello {name}', 'pt-PT', { name: 'Ada' })).toBe('Olá, Ada')
})

it('follows the account at once and remembers its language for the next start', async () => {
  preferLanguages('en-US')
  render(<Greeting />, { wrapper: AppLocaleProvider })
  expect(screen.getByText('Hello Ada')).toBeTruthy()
  // A language that was merely detected is not stored; only the account's is, as checked below.
  expect(localStorage.getItem('halvo.uiLocale')).toBeNull()
  expect(getIntlLocale('en-US')).toBe('en-US')

  act(() => knownAccount.set({ locale: 'es-ES' }))
  expect(await screen.findByText('Hola, Ada')).toBeTruthy()
  expect(localStorage.getItem('halvo.uiLocale')).toBe('es')
  expect(document.documentElement.lang).toBe('es')
})
