/*
 * Checks configuration that is worked out while modules load: the settings block in the page's
 * head, the API base and the one-time reset token. Each test therefore prepares the document,
 * address or globals first and imports the modules afterwards.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { settingsForDeployment, withPageSettings } from '@protocol/buildSettings'
import { openPage } from '../testing/openPage'

beforeEach(() => {
  // Without this, a later import would return the cached module, with the settings and token of an
  // earlier test.
  vi.resetModules()
  document.head.innerHTML = ''
  openPage('http://127.0.0.1:3000/')
})

test('a page runs with the settings that its server wrote into it', async () => {
  const html = withPageSettings('<head></head>', {
    ...settingsForDeployment('http://127.0.0.1:3000', '/api'),
    STUDIO_SIGNUP_DISABLED: '',
    STUDIO_TESTERS: '1',
    HALVO_BUILD_ID: 'abc',
  })
  document.head.innerHTML = html.replaceAll(/<\/?head>/g, '')
  const { appParams } = await import('./appParams')
  const { WEB_BUILD_INFO } = await import('./buildEnv')
  expect(appParams).toMatchObject({
    apiUrl: '/api',
    authSessionApiUrl: '/api',
    studioSignupDisabled: false,
    studioTesters: true,
    studioPasswordResetNotice: true,
  })
  expect(WEB_BUILD_INFO.id).toBe('abc')
})

test('the first usable candidate decides the API', async () => {
  const { resolveApiBaseFrom } = await import('./appParams')
  expect(resolveApiBaseFrom(null, '', 'https://api.halvo.example/api')).toBe('/api')
  // No new import is needed, because the host is read again on every call.
  openPage('https://live.customer.example/')
  expect(resolveApiBaseFrom(null, '', 'https://api.halvo.example')).toBe('https://api.halvo.example/api')
  expect(resolveApiBaseFrom()).toBe('/api')
})

test.each([
  ['/ResetPassword/', 'secret'],
  ['/Login', ''],
])('a reset token is taken once, at %s', async (path, expected) => {
  openPage(`http://127.0.0.1:3000${path}`)
  const reader = vi.fn(() => 'secret')
  // Has to be in place before the import, which is when the token is taken.
  vi.stubGlobal('__takePasswordResetToken', reader)
  const { clearCapturedResetToken, getCapturedResetToken } = await import('./appParams')
  expect([getCapturedResetToken(), getCapturedResetToken()]).toEqual([expected, expected])
  clearCapturedResetToken()
  expect(getCapturedResetToken()).toBe('')
  expect(reader).toHaveBeenCalledTimes(expected ? 1 : 0)
})
