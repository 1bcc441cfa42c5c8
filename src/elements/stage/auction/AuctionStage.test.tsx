import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { confirmQueue } from '@/lib/dialogs/confirmDialog'
import type { AuctionLink } from '../../layer/ElementStage'
import AuctionStage from './AuctionStage'

afterEach(cleanup)

const ELEMENT = {
  id: 'lot',
  type: 'auction',
  name: 'Print',
  data: {
    item: { name: 'Print' },
    starting_price: 100,
    buy_now_price: 900,
    _auctionSession: { id: 'run', status: 'active', current_price: 100, highest_bid: 0, total_bids: 0 },
  },
}

it.each([
  ['blocked', 'You do not have permission to use Buy Now'],
  ['not_sold', 'Failed to complete purchase'],
])(
  'asks the room for a purchase above the limit for bids, and words its refusal "%s"',
  async (reason, words) => {
    const own = { status: 'active', role_id: 'bidder', bid_limit: 1, max_bid_amount: 500, total_bids: 1 }
    const ask = vi.fn<AuctionLink['ask']>(async (name) =>
      name === 'auction:buy-now'
        ? { ok: false, reason }
        : { ok: true, standing: { isEnded: false, hasWon: false, mayRefund: false, own } as never },
    )
    const auction = { ask, onStandingChanged: () => () => {} }
    const actions = { auction, bid: async () => ({ ok: true, accepted: true }) as never }
    render(
      <AuctionStage
        element={ELEMENT as never}
        isStaged={false}
        stage={{ view: 'attendee', isPlaybackAuthority: false, actions }}
      />,
    )
    await vi.waitFor(() => expect(ask).toHaveBeenCalled())
    await userEvent.click(await screen.findByRole('button', { name: /Buy now for/ }))
    expect((await screen.findByRole('alert')).textContent).toContain(words)
  },
)

it('ends an auction for everybody only once its host has confirmed that', async () => {
  const ask = vi.fn<AuctionLink['ask']>(async () => ({ ok: true }))
  const actions = { auction: { ask, onStandingChanged: () => () => {} } }
  render(
    <AuctionStage
      element={ELEMENT as never}
      isStaged={false}
      stage={{ view: 'host', isPlaybackAuthority: true, actions }}
    />,
  )
  const ends = () => ask.mock.calls.filter(([name]) => name === 'auction:end').length
  for (const isSure of [false, true]) {
    await userEvent.click(await screen.findByRole('button', { name: 'End auction' }))
    await vi.waitFor(() => expect(confirmQueue.getHead()).toBeDefined())
    expect(ends()).toBe(0)
    confirmQueue.answerAll(isSure)
  }
  await vi.waitFor(() => expect(ends()).toBe(1))
})
