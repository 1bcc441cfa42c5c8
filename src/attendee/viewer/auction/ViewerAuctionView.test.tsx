/*
 * Renders the auction card with made-up sessions to check what it reveals and when it reappears,
 * and checks the countdown format.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { formatAuctionCountdown } from '@/elements/stage/auction/auctionWords'
import ViewerAuctionView from './ViewerAuctionView'

const view = (session: object) => {
  const _auctionSession = {
    status: 'active',
    current_price: 1250.5,
    total_bids: 7,
    started_at: 'first',
    ...session,
  }
  const data = { auction_type: 'silent', item: { name: 'Print' }, _auctionSession }
  return <ViewerAuctionView element={{ id: 'lot', type: 'auction', data }} />
}

it('keeps a silent auction sealed until it ends, and comes back only with a new run', () => {
  // The end time has long passed, so the time left stops at 0:00. The next session has no end time
  // and shows dashes.
  const { rerender } = render(view({ ends_at: '2020-01-01T00:00:00Z' }))
  const card = () => screen.queryByRole('dialog', { name: 'Auction: Print' })
  expect(card()?.textContent).toMatch(/Bids are hiddenSealedTime left0:00Bids--/)
  rerender(view({ status: 'completed' }))
  expect(card()?.textContent).toMatch(/Final bid\$1,250\.50Time left--:--Bids7/)

  fireEvent.click(screen.getByRole('button', { name: 'Close auction' }))
  // Another status alone leaves the run key as it was, so the closed card stays away.
  rerender(view({ status: 'ended' }))
  expect(card()).toBeNull()
  rerender(view({ started_at: 'second' }))
  expect(card()).not.toBeNull()
})

it('shows hours only when there are some', () => {
  // 3725 seconds are 1 hour, 2 minutes and 5 seconds.
  expect([3725, 65, 5].map(formatAuctionCountdown)).toEqual(['1:02:05', '1:05', '0:05'])
})
