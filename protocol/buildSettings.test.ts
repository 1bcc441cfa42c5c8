/*
 * Checks how settings travel in the index page: written into a script element, read back, layered
 * over earlier ones and completed from a deployment's own addresses.
 */
import { expect, test } from 'vitest'
import {
  completeSettings,
  parseSettingsBlock,
  renderSettingsBlock,
  settingsForDeployment,
  withPageSettings,
} from './buildSettings'

/**
 * Stopping at the first "<" is enough, because the writer escapes that character within values.
 */
const contentOf = (html: string) => />([^<]*)<\/script>/.exec(html)?.[1]

test('no value can end the script element that carries it', () => {
  // The "$&" would turn into the matched text if the block were inserted as a plain replacement
  // string.
  const settings = { SUPPORT_PORTAL_URL: '</script><script>alert(1)</script>$&' }
  const page = withPageSettings('<html><head lang="en"><title>Hi</title></head></html>', settings)
  expect(page.match(/<script/g)).toHaveLength(1)
  expect(page.indexOf('halvo-settings')).toBeLessThan(page.indexOf('<title>'))
  expect(parseSettingsBlock(contentOf(page))).toEqual(settings)
})

test('a server replaces what the build wrote, and keeps the rest', () => {
  const built = withPageSettings('<head></head>', { HALVO_BUILD_ID: 'abc', STUDIO_SIGNUP_DISABLED: '1' })
  // The empty text counts as a value and wins over the "1" from the build, while the build id
  // isn't named and survives.
  const served = withPageSettings(built, {
    ...settingsForDeployment('http://127.0.0.1:3000', '/api'),
    STUDIO_SIGNUP_DISABLED: '',
  })
  expect(served.match(/<script/g)).toHaveLength(1)
  expect(parseSettingsBlock(contentOf(served))).toMatchObject({
    HALVO_BUILD_ID: 'abc',
    STUDIO_SIGNUP_DISABLED: '',
    API_URL: '/api',
    LAUNCH_MEETING_URL: 'http://127.0.0.1:3000/meeting',
  })
})

test('missing settings of a deployment follow from its own addresses', () => {
  const own = { PUBLIC_APP_ORIGIN: 'https://live.example.com', API_URL: 'https://api.example.com/api' }
  expect(completeSettings(own)).toMatchObject({
    BASE_URL: own.API_URL,
    AFFILIATE_LINK_BASE_URL: own.PUBLIC_APP_ORIGIN,
    INTERFACE_LOCALES: '1',
  })
  // An address given as empty stays empty instead of being derived from the origin.
  expect(completeSettings({ ...own, AFFILIATE_LINK_BASE_URL: '' }).AFFILIATE_LINK_BASE_URL).toBe('')
})

test('an unreadable block counts as empty, and only texts are settings', () => {
  expect(parseSettingsBlock('{"API_URL":')).toEqual({})
  expect(parseSettingsBlock('{"API_URL":7,"BASE_URL":"/api"}')).toEqual({ BASE_URL: '/api' })
  expect(parseSettingsBlock(contentOf(renderSettingsBlock({})))).toEqual({})
})
