import { act, render, screen, within } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { contentRoom } from '../contentRoom'
import type { Box } from '../geometry/boxes'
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

it('rises over a card that people answer, and gives way where there is no room above it', () => {
  const place = { offsetLeft: 16, offsetTop: 500, offsetWidth: 300, offsetHeight: 100 }
  for (const [name, value] of Object.entries(place))
    vi.spyOn(HTMLElement.prototype, name as keyof typeof place, 'get').mockReturnValue(value)
  const page = render(<FeaturedCommentOverlay comment={{ id: '1', user: 'Ada', message: 'Hello' }} />)
  const { style } = within(page.container).getByTestId('featured-comment')
  const lay = (...cards: Box[]) => act(() => contentRoom.patch({ cards }))
  lay({ x: 400, y: 300, width: 200, height: 300 })
  expect([style.transform, style.visibility]).toEqual(['', ''])
  lay({ x: 8, y: 300, width: 350, height: 300 })
  expect([style.transform, style.visibility]).toEqual(['translateY(-308px)', ''])
  lay({ x: 8, y: 60, width: 350, height: 540 })
  expect(style.visibility).toBe('hidden')
  lay()
  expect([style.transform, style.visibility]).toEqual(['', ''])
})
