/*
 * Pins down the order in which the rules for choosing an API address apply. Each table row lays
 * its own settings over the shipped ones and names a page, so a row shows which rule wins when
 * several could match. A wrong feature address is tested apart, because it throws where a wrong
 * staging address only falls back.
 */
import { describe, expect, test } from 'vitest'
import { SHIPPED_SETTINGS, type BuildSettings } from '@protocol/buildSettings'
import { chooseApiBase, normalizeApiBase, type PageHost } from './apiBase'

const PRODUCTION = 'https://api.halvo.example/api'
/**
 * Must equal the shipped STAGING_API_URL: the refused staging row falls back to that setting
 * without giving a value of its own.
 */
const STAGING = 'https://api.staging.halvo.example/api'

/**
 * An ordinary web page. The same host name inside a native shell skips the staging and loopback
 * rules, which the shell rows rely on.
 */
const browser = (hostname: string): PageHost => ({ hostname, isNativeShell: false })
const shell = (hostname: string): PageHost => ({ hostname, isNativeShell: true })

test.each([
  ['https://api.example/', 'https://api.example/api'],
  ['https://api.example/api///', 'https://api.example/api'],
  ['', '/api'],
  ['/v2', '/v2/api'],
])('normalizeApiBase(%s)', (base, expected) => {
  // Trailing slashes go before the suffix is checked, so "/api///" ends as one "/api" and not as
  // "/api/api".
  expect(normalizeApiBase(base)).toBe(expected)
})

describe('which API a page talks to', () => {
  // The columns are the row's name, the base asked for, the settings that differ from the shipped
  // ones, the page, and the expected base.
  test.each<[string, string, BuildSettings, PageHost | null, string]>([
    ['production', PRODUCTION, {}, browser('app.halvo.example'), PRODUCTION],
    ['staging', PRODUCTION, {}, browser(' Staging.halvo.example'), STAGING],
    ['preview', PRODUCTION, {}, browser('pull-7.preview.halvo.example'), STAGING],
    [
      'production on the preview domain',
      PRODUCTION,
      {},
      browser('halvo-studio.preview.halvo.example'),
      PRODUCTION,
    ],
    ['declared preview', PRODUCTION, { HALVO_HOSTING_ENV: 'preview' }, browser('any.example'), STAGING],
    [
      'declared production',
      PRODUCTION,
      { HALVO_HOSTING_ENV: 'production' },
      browser('x.preview.halvo.example'),
      PRODUCTION,
    ],
    [
      'shell on a staging host',
      PRODUCTION,
      { HALVO_HOSTING_ENV: 'preview' },
      shell('staging.halvo.example'),
      PRODUCTION,
    ],
    ['no page', PRODUCTION, { HALVO_HOSTING_ENV: 'preview' }, null, PRODUCTION],
    ['own machine, absolute address', PRODUCTION, {}, browser('127.0.0.1'), '/api'],
    ['own machine, path', '/v2', {}, browser('localhost'), '/v2/api'],
    ['own machine, shell', 'http://127.0.0.1:3000/api', {}, shell('localhost'), 'http://127.0.0.1:3000/api'],
    [
      'chosen staging API',
      PRODUCTION,
      { STAGING_API_ORIGIN: ' https://api-next.staging.halvo.example/x ' },
      browser('staging.halvo.example'),
      'https://api-next.staging.halvo.example/api',
    ],
    [
      'refused staging API',
      PRODUCTION,
      { STAGING_API_ORIGIN: 'https://evil.example' },
      browser('staging.halvo.example'),
      STAGING,
    ],
    [
      'feature API',
      PRODUCTION,
      { FEATURE_API_ORIGIN: 'https://team-1.qa-tunnel.halvo.example' },
      browser('staging.halvo.example'),
      'https://team-1.qa-tunnel.halvo.example/api',
    ],
  ])('%s', (_, base, settings, page, expected) => {
    // Row settings are spread last so that they win. For the chosen staging API, the blanks and
    // the path "/x" are dropped: only the origin is kept, and "/api" is added.
    expect(chooseApiBase(base, { ...SHIPPED_SETTINGS, ...settings }, page)).toBe(expected)
  })

  test.each([
    'http://a.qa-tunnel.halvo.example',
    'https://a.b.qa-tunnel.halvo.example',
    'https://qa-tunnel.halvo.example',
    'https://a.qa-tunnel.halvo.example/api',
    'https://user@a.qa-tunnel.halvo.example',
    'https://evil.example',
    'nonsense',
  ])('a wrong feature API stops the page: %s', (origin) => {
    const settings = { ...SHIPPED_SETTINGS, FEATURE_API_ORIGIN: origin }
    // The call is wrapped so that expect can catch the error. It throws even with no page and a
    // plain "/api" base, since the feature setting is read before anything else.
    expect(() => chooseApiBase('/api', settings, null)).toThrow(
      'Feature API must be an HTTPS local QA tunnel origin',
    )
  })
})
