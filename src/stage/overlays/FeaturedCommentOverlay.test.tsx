import { act, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { contentRoom } from '../contentRoom'
import { FeaturedCommentOverlay } from './FeaturedCommentOverlay'

it('stands above what runs along the foot of the stage', () => {
  render(<FeaturedCommentOverlay comment={{ id: '1', user: 'Ada', message: 'Hello' }} />)
  const card = screen.getByTestId('featured-comment')
  const alone = card.style.bottom
  act(() => contentRoom.patch({ taken: { bottom: '44px' } }))
  expect(card.style.bottom).toBe('calc(1rem + 44px)')
  act(() => contentRoom.patch({ taken: {} }))
  expect(card.style.bottom).toBe(alone)
})
