/*
 * Checks how QR code data is read and built, partly by passing a built record back through the
 * reader.
 */
import { expect, it } from 'vitest'
import { buildQrCodePayload, firstLinkInText, normalizeQrCodeConfig } from './qrCode'

it.each([
  ['Our shop (www.example.com/sale).', 'https://www.example.com/sale'],
  ['see HTTP://Example.com, today', 'http://example.com/'],
  ['example.org/a?b=1', 'https://example.org/a?b=1'],
  ['no link here', ''],
])('finds in "%s" the link "%s"', (words, link) => expect(firstLinkInText(words)).toBe(link))

it('reads the older names, and keeps a text that is no link', () => {
  const data = {
    link: 'Table 4',
    codeColor: '#f00',
    bgColor: 'url(x)',
    qrSize: 'huge',
    show_label: false,
    frame_style: 'flat',
  }
  // `#f00` doubles each digit, while `url(x)` and `huge` fit no accepted form and give way to
  // defaults.
  expect(normalizeQrCodeConfig({ name: 'Menu', data })).toMatchObject({
    name: 'Menu',
    url: 'Table 4',
    qrColor: '#ff0000',
    qrBgColor: '#ffffff',
    size: 'medium',
    showLabel: false,
    frameStyle: 'flat',
  })
})

it('saves twin fields that agree, and nothing without a link', () => {
  // The reader copies its input's keys, so the old `logo` stays in the draft beside the emptied
  // `logoUrl`.
  const draft = {
    ...normalizeQrCodeConfig({ logo: 'https://example.com/l.png' }),
    logoUrl: '',
    label: ' ',
    size: 'large',
  } as const
  expect(buildQrCodePayload({ ...draft, url: 'javascript:alert(1)' })).toBeNull()
  const saved = buildQrCodePayload({ ...draft, url: 'example.com' })
  // The draft still carries `qrSize` as `medium`; the builder overwrites it from `size`.
  expect(saved).toMatchObject({
    qrUrl: 'https://example.com/',
    qrSize: 'large',
    qrLogo: '',
    label: 'Scan me',
  })
  expect(normalizeQrCodeConfig(saved).logoUrl).toBe('')
})

it('leads to the very address that was saved', () => {
  // Free text would lose the final bracket; an address starting with `http` is tried whole first.
  const address = 'https://example.com/wiki/Mercury_(planet)'
  const saved = buildQrCodePayload({ ...normalizeQrCodeConfig(), url: address })
  expect(normalizeQrCodeConfig(saved)).toMatchObject({ url: address, qrUrl: address })
})
