/*
 * Checks that a centered frame is sandboxed away from the page and takes its height from its own
 * messages alone.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { CtaIframeOverlay } from './CtaIframeOverlay'

afterEach(cleanup)

it('takes its height only from its own frame, which cannot reach the page', () => {
  // Stands in for the animation method, which the test's DOM may lack.
  Object.assign(Element.prototype, { animate: () => ({ cancel() {} }) })
  render(<CtaIframeOverlay cta={{ name: 'Offer' }} />)
  const frame = screen.getByTitle<HTMLIFrameElement>('Offer')
  const heightAfter = (source: Window | null, height: unknown) => {
    fireEvent(window, new MessageEvent('message', { source, data: { type: 'halvo-cta-size', height } }))
    return frame.parentElement?.style.height
  }
  // The wrong sender and the height given as text both leave the first 200px.
  expect(frame.getAttribute('sandbox')).not.toContain('allow-same-origin')
  expect(heightAfter(window, 500)).toBe('200px')
  expect(heightAfter(frame.contentWindow, '500')).toBe('200px')
  expect(heightAfter(frame.contentWindow, 340)).toBe('340px')
})
