/*
 * Feeds brand values from outside to the functions that clean them before they reach a style sheet
 * or an address. Refused colors, addresses and style sheets come back as an empty string, not as
 * an error.
 */
import { describe, expect, it } from 'vitest'
import { parseBrandColor, readableInkOn } from './brandColors'
import { sanitizeBrandUrl } from './sanitizeBrandUrl'
import { sanitizeCustomCss } from './sanitizeCustomCss'

describe('parseBrandColor', () => {
  // Alpha digits are dropped, and a ready HSL triple keeps its inner spacing. Text that would
  // close the rule and open another is refused.
  it.each([
    ['#fff', '0 0% 100%'],
    ['#FF0000', '0 100% 50%'],
    ['#6a1fbf80', '268 72% 44%'],
    ['#0f08', '120 100% 50%'],
    [' 262 83.5%  58% ', '262 83.5%  58%'],
    ['purple', ''],
    ['#12345', ''],
    ['0 0% 100%; } body { display: none', ''],
    [`#fff${' '.repeat(70)}x`, ''],
    [42, ''],
  ])('%j → "%s"', (value, expected) => {
    expect(parseBrandColor(value)).toBe(expected)
  })
})

it.each([
  ['#fbbf24', 'dark'],
  ['#ffffff', 'dark'],
  ['#00c853', 'dark'],
  ['#6a1fbf', 'light'],
  ['#e11d48', 'light'],
  ['#020817', 'light'],
])('text on %s is %s', (ground, expected) => {
  // The ink is a triple such as "222 47% 11%", whose third part is the lightness; only pure white
  // counts as light.
  const lightness = readableInkOn(parseBrandColor(ground)).split(' ')[2]
  expect(lightness === '100%' ? 'light' : 'dark').toBe(expected)
})

describe('sanitizeBrandUrl', () => {
  it.each([
    ['/brand/icon.png?v=2', '/brand/icon.png?v=2'],
    ['https://CDN.example/a b.png', 'https://cdn.example/a%20b.png'],
    ['//evil.example/icon.png', ''],
    ['/\\evil.example/icon.png', ''],
    ['/\t/evil.example/icon.png', ''],
    ['JavaScript:alert(1)', ''],
    ['data:image/svg+xml,<svg/>', ''],
    ['icon.png', ''],
    [undefined, ''],
  ])('%j → "%s"', (value, expected) => {
    expect(sanitizeBrandUrl(value)).toBe(expected)
  })
})

describe('sanitizeCustomCss', () => {
  // The `expression` pattern stops at the first closing bracket, which is why one ")" stays
  // behind.
  it.each([
    ['@import url(//evil.example/x.css); h1 { color: red }', 'h1 { color: red }'],
    ['<script>h1 { color: red }</script>', 'h1 { color: red }'],
    ['h1 { -moz-binding: url(x); color: red }', 'h1 {  color: red }'],
    ['h1 { width: expression(alert(1)) }', 'h1 { width: ) }'],
    ['html { scroll-behavior: smooth; color: red }', 'html { scroll-behavior: smooth; color: red }'],
    // Each removal joins the rest into something forbidden again.
    ['<</style>/style><img src=x>', '<img src=x>'],
    ['@im@import x;port url(//evil.example/x.css); p { top: 0 }', 'p { top: 0 }'],
    ['p { behav-moz-binding:x;ior: url(x.htc); top: 0 }', 'p {  top: 0 }'],
  ])('%s', (css, expected) => {
    expect(sanitizeCustomCss(css)).toBe(expected)
  })

  it('drops a sheet that was nested to outlast the cleaning', () => {
    // Wraps a tag in 200 broken ones. Each round removes only the innermost, so 201 rounds would
    // be needed and the limit of 50 ends in an empty sheet.
    const nested = Array.from({ length: 200 }).reduce<string>((inner) => `<sty${inner}le>`, '<style>')
    expect(sanitizeCustomCss(nested)).toBe('')
  })
})
