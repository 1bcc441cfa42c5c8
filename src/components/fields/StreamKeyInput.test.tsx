/*
 * Checks that the drawn dots stand in for the key in a plain text field, move with its scroll
 * position and disappear once the key is revealed.
 */
import { fireEvent, render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { StreamKeyInput } from '@/components/fields/StreamKeyInput'

const dotsIn = (container: HTMLElement) => container.querySelector<HTMLElement>('[aria-hidden] span')

it('covers the key with one dot for each character, and follows it when it scrolls', () => {
  const onScroll = vi.fn()
  const { container, rerender } = render(
    <StreamKeyInput aria-label="Stream key" value="live_🔑12" onScroll={onScroll} readOnly />,
  )
  const field = container.querySelector('input')
  expect(field?.type).toBe('text')
  expect(field?.autocomplete).toBe('off')
  // Dots count characters, not UTF-16 units: 5 for `live_`, 1 for the emoji and 2 for `12` make 8,
  // while `value.length` is 9.
  expect(dotsIn(container)?.textContent).toBe('•'.repeat(8))
  if (field) fireEvent.scroll(field, { target: { scrollLeft: 40 } })
  expect(dotsIn(container)?.style.transform).toBe('translateX(-40px)')
  expect(onScroll).toHaveBeenCalledOnce()

  rerender(<StreamKeyInput aria-label="Stream key" value="live_🔑12" revealed readOnly />)
  expect(dotsIn(container)).toBeNull()
})
