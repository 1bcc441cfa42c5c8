import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { confirmQueue } from '@/lib/dialogs/confirmDialog'
import type { AuctionLink } from '../../layer/ElementStage'
import { USUAL_BIDDER_TERMS } from '../../records/auction/bidding'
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

it('bids what its field shows, also for who presses Enter again after others have bid', async () => {
  const own = { ...USUAL_BIDDER_TERMS, total_bids: 0 }
  const ask = async () => ({
    ok: true,
    standing: { isEnded: false, hasWon: false, mayRefund: false, own } as never,
  })
  const bid = vi.fn(async (amount: number) => ({ ok: true as const, accepted: true, amount }))
  const actions = { auction: { ask, onStandingChanged: () => () => {} }, bid }
  const show = (highest: number) => {
    const session = { ...ELEMENT.data._auctionSession, current_price: highest, highest_bid: highest }
    const element = { ...ELEMENT, data: { ...ELEMENT.data, bid_increment: 10, _auctionSession: session } }
    return (
      <AuctionStage
        element={element as never}
        isStaged={false}
        stage={{ view: 'attendee', isPlaybackAuthority: false, actions }}
      />
    )
  }
  const { rerender } = render(show(0))
  const field = await screen.findByLabelText<HTMLInputElement>('Your bid')
  await userEvent.clear(field)
  await userEvent.type(field, '150{Enter}')
  await vi.waitFor(() => expect(screen.getByRole('button', { name: 'Bid placed' })).toBeDefined())
  rerender(show(5_000))
  const shown = field.value
  await userEvent.type(field, '{Enter}')
  await vi.waitFor(() => expect(bid).toHaveBeenCalledTimes(2))
  expect([shown, bid.mock.calls.map(([amount]) => amount)]).toEqual(['5010', [150, 5010]])
})
