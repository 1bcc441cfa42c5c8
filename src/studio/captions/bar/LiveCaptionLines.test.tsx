/*
 * Checks that a single unfinished caption with a very long text is cut to its newest end before it
 * is drawn, whether or not the text has spaces.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { LiveCaptionLines } from './LiveCaptionLines'

afterEach(cleanup)

// Ten drafts a second of one endless word left everybody's page no time for anything else.
it.each([
  ['a long speech', Array.from({ length: 3_000 }, (_, index) => `w${index}`).join(' '), 'w2999'],
  ['an endless word', 'ل'.repeat(9_900), 'ل'],
])('draws the newest words of %s, and not all of it', (_, text, end) => {
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  const line = { isFinal: false, translationFailed: false, timestamp: 1, confidence: 1, source: 'agora-stt' }
  render(<LiveCaptionLines entries={[{ ...line, text, originalText: text }]} captionTextSize="medium" />)
  const shown = screen.getByRole('region').textContent
  expect(shown.endsWith(end)).toBe(true)
  // An endless word has no space to cut at, so 1,000 letters stay, plus the ellipsis and a space:
  // 1,002.
  expect(shown.length).toBeLessThan(1_100)
})
