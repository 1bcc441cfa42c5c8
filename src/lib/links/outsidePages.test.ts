import { expect, it } from 'vitest'
import { parseEmbeddedVideoUrl, youtubeThumbnailUrl } from './embeddedVideo'
import { normalizePublicHttpsUrl } from './publicHttpsUrl'

it.each([
  ['example.com/a?b=c#d', 'https://example.com/a?b=c#d'],
  [' https://example.com ', 'https://example.com/'],
  ['http://example.com/x', 'https://example.com/x'],
  ['https://https:// example.com', ''],
  ['https:// https://example.com', 'https://example.com/'],
  ['https://http://https://example.com', 'https://example.com/'],
  ['example.com:8443/x', 'https://example.com:8443/x'],
  ['münchen.de', 'https://xn--mnchen-3ya.de/'],
  ['https://[2001:db8::1]/x', 'https://[2001:db8::1]/x'],
  ['//example.com', ''],
  ['ftp://example.com', ''],
  ['javascript:alert(1)', ''],
  ['data:text/html,x', ''],
  ['https://user:secret@example.com', ''],
  ['https://example.com@evil.test/', ''],
  ['https://example.com\\@evil.test', ''],
  ['hello', ''],
  ['hello world', ''],
  [undefined, ''],
])('the typed page %j is %j', (text, expected) => {
  expect(normalizePublicHttpsUrl(text)).toBe(expected)
})

it.each([
  [' https://youtu.be/abc?t=3 ', 'youtube', 'abc', undefined],
  ['https://www.youtube.com/embed/x?v=abc', 'youtube', 'abc', undefined],
  ['https://m.youtube.com/shorts/abc', 'youtube', 'abc', undefined],
  ['https://www.youtube-nocookie.com/embed/abc', 'youtube', 'abc', undefined],
  ['https://player.vimeo.com/video/12/key?h=other', 'vimeo', '12', 'key'],
  ['https://vimeo.com/12?h=key', 'vimeo', '12', 'key'],
  ['https://vimeo.com/channels/staff/12', 'vimeo', '12', undefined],
])('%s is a hosted video', (link, provider, id, hash) => {
  expect(parseEmbeddedVideoUrl(link)).toEqual({ provider, id, ...(hash ? { hash } : {}) })
})

it.each([
  'https://youtu.be/',
  'https://www.youtube.com/embed',
  'https://www.youtube.com/feed/abc',
  'https://vimeo.com/about',
  'https://notyoutube.com/watch?v=abc',
  'youtu.be/abc',
  '',
])('%j is none', (link) => {
  expect(parseEmbeddedVideoUrl(link)).toBeNull()
  expect(youtubeThumbnailUrl(link)).toBe('')
})

it('only YouTube has still pictures', () => {
  expect(youtubeThumbnailUrl('https://youtu.be/a%2Fb')).toBe('https://i.ytimg.com/vi/a%252Fb/hqdefault.jpg')
  expect(youtubeThumbnailUrl('https://vimeo.com/12')).toBe('')
})
