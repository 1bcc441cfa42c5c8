import { describe, expect, test } from 'vitest'
import { formatPhoneNumber, normalizeWebAddress, parseNumberField } from './fieldChecks'

describe('normalizeWebAddress', () => {
  test.each([
    ['shop.example.com/sale', 'https://shop.example.com/sale'],
    ['http://example.com', 'http://example.com/'],
    [' example.com:8443 ', 'https://example.com:8443/'],
    ['münchen.de', 'https://xn--mnchen-3ya.de/'],
  ])('%s', (typed, url) => {
    expect(normalizeWebAddress(typed)).toEqual({ ok: true, url })
  })

  test.each([
    '',
    'two words.com',
    'javascript:alert(1)',
    'data:text/html,x',
    'file:///etc/passwd',
    'mailto:a@b.com',
    'tel:123',
    'ftp://example.com',
    'https://me:secret@example.com',
    'localhost:3000',
    '192.168.0.1',
    '0x7f.1',
    'printer.local',
    'nas.lan.',
    '-bad.com',
    `example.com/${'a'.repeat(2048)}`,
  ])('refuses %s', (typed) => {
    expect(normalizeWebAddress(typed)).toEqual({ ok: false })
  })
})

describe('parseNumberField', () => {
  test.each([
    [' 12 ', {}, 12],
    ['-.5', {}, -0.5],
    [0, { min: 0 }, 0],
    ['', { allowEmpty: true }, null],
  ])('%s', (typed, rules, value) => {
    expect(parseNumberField(typed, rules)).toEqual({ ok: true, value })
  })

  test.each([
    ['', {}, 'Enter a number.', undefined],
    ['1e3', {}, 'Enter a number.', undefined],
    ['5 kg', {}, 'Enter a number.', undefined],
    ['1,000', {}, 'Enter a number.', undefined],
    [Number.NaN, {}, 'Enter a number.', undefined],
    [
      '2.5',
      { integer: true, min: 1, max: 10 },
      'Use a whole number from {min} to {max}.',
      { min: 1, max: 10 },
    ],
    ['11', { min: 1, max: 10 }, 'Use {min} to {max}.', { min: 1, max: 10 }],
    ['0', { integer: true, min: 1 }, 'Use a whole number, {min} or more.', { min: 1 }],
    ['0', { min: 1 }, 'Use {min} or more.', { min: 1 }],
    ['11', { integer: true, max: 10 }, 'Use {max} or less.', { max: 10 }],
    ['2.5', { integer: true, max: 10 }, 'Enter a whole number.', undefined],
  ])('%s with %o: %s', (typed, rules, msg, vars) => {
    expect(parseNumberField(typed, rules)).toEqual({ ok: false, error: { msg, vars } })
  })
})

test.each([
  ['5551234567', '(555) 123-4567'],
  ['15551234567', '+1 (555) 123-4567'],
  ['1', '+1'],
  ['5551', '(555) 1'],
  ['+44 20 7946 0958', '+442079460958'],
  ['+1555123', '+1 (555) 123'],
])('formatPhoneNumber(%s)', (typed, shown) => {
  expect(formatPhoneNumber(typed)).toBe(shown)
})
