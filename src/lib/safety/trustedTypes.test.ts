/*
 * Checks both rules of the default policy: a script must come from the page's origin or a listed
 * one, and HTML with a tag is refused until the sanitizer has loaded.
 */
import { expect, it } from 'vitest'
import { allowedScriptAddress, cleanHtml } from './trustedTypes'

it.each([
  ['/assets/a.js', true],
  ['https://app.example.com/assets/a.js', true],
  ['https://challenges.cloudflare.com/turnstile/v0/api.js', true],
  ['https://challenges.cloudflare.com.evil.example/a.js', false],
  ['//evil.example/a.js', false],
  ['http://app.example.com/a.js', false],
  ['data:text/javascript,alert(1)', false],
  ['javascript:alert(1)', false],
  ['https://', false],
])('a script from %s may load: %s', (address, isAllowed) => {
  // An allowed address comes back as written, so a relative one stays relative.
  expect(allowedScriptAddress(address, 'https://app.example.com/Dashboard')).toBe(isAllowed ? address : null)
})

// Nothing here calls loadSanitizer, so cleanHtml only looks for a "<".
it('lets no tag pass before the sanitizer is there', () => {
  expect(cleanHtml('a & b')).toBe('a & b')
  expect(cleanHtml('<b>bold</b>')).toBeNull()
})
