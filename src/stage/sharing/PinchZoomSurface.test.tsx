/*
 * Checks that a finger whose lifting went unseen does not turn the next single touch into a pinch.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { PinchZoomSurface } from './PinchZoomSurface'

it('forgets a finger that was lifted while a pen had the picture', () => {
  const surface = (enabled: boolean) => (
    <PinchZoomSurface enabled={enabled}>
      <p>picture</p>
    </PinchZoomSurface>
  )
  const { rerender } = render(surface(true))
  const picture = screen.getByText('picture')
  const finger = (pointerId: number, clientX: number) => ({ pointerId, clientX, clientY: 0, isPrimary: true })
  fireEvent.pointerDown(picture, finger(1, 100))
  // Disabling removes the handlers, so the lift that follows is not noticed.
  rerender(surface(false))
  fireEvent.pointerUp(picture, finger(1, 100))
  rerender(surface(true))
  fireEvent.pointerDown(picture, finger(2, 150))
  // With finger 1 still remembered at 100, this move would spread two fingers from 50 to 200
  // pixels.
  fireEvent.pointerMove(picture, finger(2, 300))
  expect(screen.queryByRole('button', { name: 'Reset zoom on the shared content' })).toBeNull()
})
