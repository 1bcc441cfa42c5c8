/*
 * Renders the featured comment in a phone's layout and at a desk, then starts an auction in the
 * room. Only on the upright phone must the comment give way.
 */
import { act, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useStudioLayoutKind } from '../../page/studioLayout'
import { StudioContext } from '../../state/useStudio'
import { createTestStudio } from '../../testing/createTestStudio'
import FeaturedComment from './FeaturedComment'

// Replaces the layout hook, so each row sets the layout directly instead of by the window's size.
vi.mock('../../page/studioLayout')

test.each([
  ['upright', true],
  ['desk', false],
] as const)('a message on stage makes room for an auction (%s: %s)', (layout, makesRoom) => {
  vi.mocked(useStudioLayoutKind).mockReturnValue(layout)
  const featuredComment = { id: 'm1', user: 'Mia', message: 'Lovely!' }
  const { studio, room } = createTestStudio({ as: 'guest', room: { featuredComment } as object })
  const { unmount } = render(
    <StudioContext value={studio}>
      <FeaturedComment />
    </StudioContext>,
  )
  // The comment may still be in the document while it goes, so the test looks for `inert` rather
  // than for its absence.
  const isLeaving = () => screen.getByTestId('featured-comment').hasAttribute('inert')
  expect(isLeaving()).toBe(false)
  act(() => room.patch({ activeElements: [{ id: 'a1', type: 'auction', data: {} }] }))
  expect(isLeaving()).toBe(makesRoom)
  unmount()
})
