/*
 * Renders a component that does nothing but call the hook, and reads the attribute from the
 * document's root after each change of the layout.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useRootMark } from './useRootMark'

const Marking = ({ layout }: { layout: string | null }) => {
  useRootMark('data-studio-page', layout)
  return null
}

it('follows the layout and leaves nothing behind for the pages after a room', () => {
  const marked = () => document.documentElement.getAttribute('data-studio-page')
  const page = render(<Marking layout="desk" />)
  expect(marked()).toBe('desk')
  page.rerender(<Marking layout="upright" />)
  expect(marked()).toBe('upright')
  page.rerender(<Marking layout={null} />)
  expect(marked()).toBeNull()
  // Sets the mark again first, so that the unmount has something to remove.
  page.rerender(<Marking layout="desk" />)
  page.unmount()
  expect(marked()).toBeNull()
})
