/*
 * Tests how touches on the overlay of an open drawer turn into clicks. Pointer events are fired by
 * hand with set positions and ids, and a listener on the overlay counts the clicks that follow.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { Drawer, DrawerContent, DrawerDescription, DrawerTitle } from './Drawer'

afterEach(cleanup)

/**
 * `open` is fixed, so the drawer stays mounted after a tap and the overlay can take further
 * events.
 */
function openDrawer() {
  render(
    <Drawer open>
      <DrawerContent overlayClassName="test-overlay">
        <DrawerTitle>Share</DrawerTitle>
        <DrawerDescription>The stage</DrawerDescription>
      </DrawerContent>
    </Drawer>,
  )
  const overlay = document.querySelector<HTMLElement>('.test-overlay')
  if (!overlay) throw new Error('The drawer has no overlay.')
  const closed = vi.fn()
  overlay.addEventListener('click', closed)
  return { overlay, sheet: screen.getByRole('dialog'), closed }
}

/**
 * Only `x` varies, so the distance between two fingers is the difference of their `x`.
 */
const finger = (x: number, pointerId = 1, pointerType = 'touch') => ({
  pointerId,
  pointerType,
  isPrimary: true,
  clientX: x,
  clientY: 20,
})

describe('a finger on the overlay of a drawer', () => {
  // The limit lies between the first two rows: 26 - 10 = 16 px still counts as a tap, 27 - 10 = 17
  // px does not.
  it.each([
    { name: 'a tap', down: finger(10), up: finger(26), closes: true },
    { name: 'a slip of 17 px', down: finger(10), up: finger(27), closes: false },
    { name: 'another finger lifting', down: finger(10), up: finger(10, 2), closes: false },
    {
      name: 'a mouse, which sends its own click',
      down: finger(10, 1, 'mouse'),
      up: finger(10, 1, 'mouse'),
      closes: false,
    },
  ])('$name: closes $closes', ({ down, up, closes }) => {
    const { overlay, closed } = openDrawer()
    fireEvent.pointerDown(overlay, down)
    fireEvent.pointerUp(overlay, up)
    expect(closed).toHaveBeenCalledTimes(closes ? 1 : 0)
    // The browser must not send a second click after a tap that already counted.
    expect(fireEvent.touchEnd(overlay)).toBe(!closes)
    // `fireEvent` returns false if the event was prevented. The second `touchEnd` must pass, so
    // one tap holds back one `touchEnd` at most.
    expect(fireEvent.touchEnd(overlay)).toBe(true)
  })

  it('closes nothing when it began on the sheet', () => {
    const { overlay, sheet, closed } = openDrawer()
    fireEvent.pointerDown(sheet, finger(10))
    fireEvent.pointerUp(overlay, finger(10))
    expect(closed).not.toHaveBeenCalled()
  })
})
