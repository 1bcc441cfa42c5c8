/*
 * Checks that stored web pages are read into complete, bounded settings, and that typed addresses
 * are judged with the right message.
 */
import { expect, it } from 'vitest'
import { normalizeWebOverlayConfig, validateWebOverlayUrl } from './webOverlay'

it('reads either spelling and bounds the numbers', () => {
  // The static mode turns interaction off, and a stored null counts as false rather than as a gap.
  // The height is no number, so it falls back to 72, while 10, '150' and 0 move to the nearest
  // bound.
  const data = {
    link: 'example.com',
    mode: 'static',
    position: 'side_left',
    behavior: { allowScroll: false, show_header: null },
    placement: { widthPercent: 10, height_percent: 'tall', x_offset: '150' },
    styling: { opacity: 0 },
  }
  expect(normalizeWebOverlayConfig({ data })).toMatchObject({
    url: 'https://example.com/',
    behavior: { allow_interaction: false, allow_scroll: false, show_header: false },
    placement: { position: 'side_left', width_percent: 30, height_percent: 72, x_offset: 20 },
    styling: { opacity: 0.3 },
  })
})

it.each([
  [' https://https://example.com ', true, /^$/],
  ['', false, /^$/],
  ['http://example.com', false, /^Use an HTTPS/],
  ['intranet:8080', false, /^Enter a full/],
  ['https://user@example.com', false, /^Enter a full/],
])('the address "%s" is valid: %s', (typed, valid, error) => {
  expect(validateWebOverlayUrl(typed)).toMatchObject({ valid, error: expect.stringMatching(error) })
})
