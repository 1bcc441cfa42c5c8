/*
 * Checks that the children move into the element that fills the screen, still work there, and
 * leave nothing behind when unmounted.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { AboveFullscreen } from './AboveFullscreen'

test('what the page says lies inside of what fills the screen, where it can be seen and pressed', () => {
  const admit = vi.fn()
  const { unmount } = render(
    <div data-testid="page">
      <AboveFullscreen>
        <button onClick={admit}>Admit</button>
      </AboveFullscreen>
      <main />
    </div>,
  )
  const [page, stage, button] = [
    screen.getByTestId('page'),
    screen.getByRole('main'),
    screen.getByText('Admit'),
  ]
  const fillScreenWith = (element: Element | null) => {
    // Sets the property by hand and then sends the event, since the component looks for the
    // element again only when told of a change.
    Object.defineProperty(document, 'fullscreenElement', { configurable: true, value: element })
    act(() => void document.dispatchEvent(new Event('fullscreenchange')))
  }
  expect(page.contains(button)).toBe(true)
  fillScreenWith(stage)
  expect(stage.contains(button)).toBe(true)
  fireEvent.click(button)
  expect(admit).toHaveBeenCalledOnce()

  // The page already contains the children's own place, so they return there instead of staying in
  // the stage.
  fillScreenWith(page)
  expect(stage.contains(button)).toBe(false)
  fillScreenWith(stage)
  unmount()
  expect(stage.childElementCount).toBe(0)
  fillScreenWith(null)
})
