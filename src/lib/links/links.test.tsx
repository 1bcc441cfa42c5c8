import { beforeEach, describe, expect, test } from 'vitest'
import { safeLink } from '../safety/safeLink'
import { openPage } from '../testing/openPage'
import { isCustomDomainHost } from './isCustomDomainHost'
import { getPublicAppOrigin, toPublicAppUrl } from './publicAppUrl'
import { buildSignInLink, sanitizeReturnPath } from './returnPath'
import { validateRoomLink } from './roomLink'
import { buildStudioUrl } from './studioUrl'

beforeEach(() => openPage('https://app.halvo.example/Login'))

describe('sanitizeReturnPath', () => {
  test.each([
    ['/Dashboard?tab=a#b', '/Dashboard?tab=a#b'],
    ['//evil.example/x', ''],
    [String.raw`/\evil.example`, ''],
    ['/\t/evil.example', ''],
    ['/.//evil.example', ''],
    ['https://app.halvo.example/x', ''],
    ['javascript:alert(1)', ''],
    [null, ''],
  ])('%j', (value, path) => {
    expect(sanitizeReturnPath(value)).toBe(path)
  })
})

test('buildSignInLink', () => {
  expect(buildSignInLink('/Login')).toBe('/Login')
  expect(
    buildSignInLink('/Login', { email: ' a+b@c.de ', returnTo: '//evil.example', roleInvite: 'true' }),
  ).toBe('/Login?email=a%2Bb%40c.de')
  expect(buildSignInLink('/SignUp', { returnTo: '/r?a=1', roleInvite: '1' })).toBe(
    '/SignUp?returnTo=%2Fr%3Fa%3D1&roleInvite=1',
  )
})

describe('validateRoomLink', () => {
  const SECURE = 'Only secure https:// links are supported.'
  const INVALID = 'That link is not valid.'

  test.each([
    ['my-room', '/my-room'],
    ['https://app.halvo.example/my-room/?guest=1#x', '/my-room?guest=1#x'],
    ['/Viewer?room=a', '/Viewer?room=a'],
    ['app.halvo.example/my-room', '/my-room'],
  ])('follows %s', (input, path) => {
    expect(validateRoomLink(input)).toEqual({ path, error: null })
  })

  test.each([
    [' ', 'Enter a room link or code.'],
    ['https://app.halvo.example/', 'Enter a room link or code.'],
    [' JavaScript:alert(1)', INVALID],
    ['my room', INVALID],
    ['//app.halvo.example/room', INVALID],
    ['https://', INVALID],
    ['http://app.halvo.example/room', SECURE],
    ['ftp://app.halvo.example/room', SECURE],
    ['https://elsewhere.example/room', 'That link is not an Halvo Studio room link.'],
    [
      'https://staging.halvo.example/room',
      'That link is for a different Halvo environment than the one you are using.',
    ],
    ['/login', 'That is not a joinable room link.'],
    ['/%44ashboard', 'That is not a joinable room link.'],
  ])('refuses %s', (input, error) => {
    expect(validateRoomLink(input)).toEqual({ path: null, error })
  })

  test('on one machine, links of this server are good without https', () => {
    openPage('http://127.0.0.1:3000/')
    expect(validateRoomLink('http://127.0.0.1:3000/demo')).toEqual({ path: '/demo', error: null })
    expect(validateRoomLink('127.0.0.1:3000/demo').path).toBe('/demo')
    expect(validateRoomLink('http://127.0.0.1:4000/demo').error).toBe(SECURE)
  })
})

test('buildStudioUrl', () => {
  expect(buildStudioUrl()).toBe('/Studio')
  expect(
    buildStudioUrl({ name: ' Ada & Co ', roomSlug: 'x', roomId: 'a1', guest: true, host: false, type: '' }),
  ).toBe('/Studio?roomId=a1&guest=true&name=Ada+%26+Co')
  expect(buildStudioUrl({ roomSlug: 'x' })).toBe('/Studio?room=x')
})

test.each([
  ['http://localhost:3000/', 'http://localhost:3000', false],
  ['https://app.halvo.example/', 'https://app.halvo.example', false],
  ['https://pull-1.preview.halvo.example/', 'https://app.halvo.example', false],
  ['https://live.customer.example/', 'https://app.halvo.example', true],
  ['halvo-studio://app/Dashboard', 'https://app.halvo.example', false],
])('a page at %s', (address, publicOrigin, isCustom) => {
  openPage(address)
  expect(getPublicAppOrigin()).toBe(publicOrigin)
  expect(toPublicAppUrl('/shared/a?b=1')).toBe(`${publicOrigin}/shared/a?b=1`)
  expect(isCustomDomainHost()).toBe(isCustom)
})

test.each([
  ['https://example.com/a', 'https://example.com/a', 'https://example.com/a'],
  ['/Dashboard', 'https://app.halvo.example/Dashboard', 'https://app.halvo.example/Dashboard'],
  ['tel:+1555', null, 'tel:+1555'],
  ['java\nscript:alert(1)', null, null],
  ['data:text/html,x', null, null],
  ['blob:https://app.halvo.example/x', null, null],
  ['example.com', null, null],
  [{}, null, null],
])('safeLink(%j)', (address, link, contactLink) => {
  expect(safeLink(address)).toBe(link)
  expect(safeLink(address, { contact: true })).toBe(contactLink)
})
