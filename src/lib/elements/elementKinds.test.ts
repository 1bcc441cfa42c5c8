import { expect, test } from 'vitest'
import { getElementKindColor, getElementKindStyle, hexToRgba } from './elementKindColors'
import { canonicalElementKind } from './elementKinds'

test.each([
  ['QRCode', 'qr_code', '#00c853'],
  [' sfx ', 'sound_effect', '#2dd4bf'],
  ['poll', 'poll', '#facc15'],
  ['QR-Code', 'QR-Code', '#a64dff'],
  ['Poll', 'Poll', '#a64dff'],
  ['constructor', 'constructor', '#a64dff'],
  [undefined, '', '#a64dff'],
])('%s is %s', (name, kind, color) => {
  expect(canonicalElementKind(name)).toBe(kind)
  expect(getElementKindColor(name)).toBe(color)
})

test('colors of a tile', () => {
  expect(hexToRgba('#fff', 0.5)).toBe('rgba(166, 77, 255, 0.5)')
  expect(hexToRgba('#2DD4BF')).toBe('rgba(45, 212, 191, 1)')
  expect(getElementKindStyle('sfx', { backgroundAlpha: 0 })).toEqual({
    color: '#2dd4bf',
    background: 'rgba(45, 212, 191, 0)',
    borderColor: 'rgba(45, 212, 191, 0.28)',
    boxShadow: '0 0 0 1px rgba(45, 212, 191, 0.28) inset, 0 8px 18px rgba(45, 212, 191, 0.18)',
  })
})
