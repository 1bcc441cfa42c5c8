import { expect, test, vi } from 'vitest'
import { openPage } from '../testing/openPage'
import { getRecordImageUrl, sanitizeImageUrl } from './recordImages'

vi.mock('@/lib/settings/buildEnv', async (importOriginal) => {
  const { BUILD_ENV } = await importOriginal<typeof import('@/lib/settings/buildEnv')>()
  return { BUILD_ENV: { ...BUILD_ENV, PUBLIC_APP_ORIGIN: 'http://127.0.0.1:3000' } }
})

test.each([
  [' https://cdn.app.halvo.example/a%20b.PNG?v=2 ', 'https://cdn.app.halvo.example/a%20b.PNG?v=2'],
  ['https://media.fra1.digitaloceanspaces.com/a.webp', 'https://media.fra1.digitaloceanspaces.com/a.webp'],
  ['https://api.halvo.example/files?name=a.jpg', 'https://api.halvo.example/files?name=a.jpg'],
  ['http://app.halvo.example/a.png', null],
  ['https://elsewhere.example/a.png', null],
  ['https://evil-halvo.example/a.png', null],
  ['https://app.halvo.example/a.png#x', null],
  ['https://app.halvo.example/a.html', null],
  [`https://app.halvo.example/${'a'.repeat(2050)}.png`, null],
  [
    `https://app.halvo.example/${'%20'.repeat(1000)}.png`,
    `https://app.halvo.example/${'%20'.repeat(1000)}.png`,
  ],
  ['javascript:alert(1)//a.png', null],
  [undefined, null],
])('sanitizeImageUrl(%s)', (value, url) => {
  expect(sanitizeImageUrl(value)).toBe(url)
})

test.each(['http://127.0.0.1:3000/', 'http://an-agency.example.com:3000/'])(
  'on one machine, %s shows pictures of its platform without https',
  (page) => {
    openPage(page)
    expect(sanitizeImageUrl('http://127.0.0.1:3000/files/a.png')).toBe('http://127.0.0.1:3000/files/a.png')
    expect(sanitizeImageUrl('http://127.0.0.1:9000/files/a.png')).toBeNull()
  },
)

test('the desktop app’s own address lets no top-level domain in', () => {
  vi.spyOn(window.location, 'origin', 'get').mockReturnValue('halvo-studio://app')
  expect(sanitizeImageUrl('https://elsewhere.app/a.png')).toBeNull()
})

test('a record shows its logo, else its avatar', () => {
  const avatar = 'https://app.halvo.example/a.png'
  expect(getRecordImageUrl({ logo: '', avatar_url: avatar })).toBe(avatar)
  expect(getRecordImageUrl({ logo: 'https://elsewhere.example/a.png', avatar_url: avatar })).toBeNull()
  expect(getRecordImageUrl(null)).toBeNull()
})
