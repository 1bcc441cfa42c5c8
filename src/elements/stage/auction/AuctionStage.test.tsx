/*
 * Drives the whole auction stage as a bidder, a host or a winner would, with the room replaced by
 * functions. The stage gets `ask` for requests and, where bids matter, `bid`; the tests then read
 * the recorded calls to see what was really sent. `onStandingChanged` announces nothing, so a
 * change comes either from an answer or from rendering again with another session. Dialogs are
 * answered through `confirmQueue` and not by clicks. Timing counts in several tests, since a
 * button or price that has just appeared must not take a press at once.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { confirmQueue } from '@/lib/dialogs/confirmDialog'
import { heldElements } from '../../layer/dismissals'
import type { AuctionLink } from '../../layer/ElementStage'
import { USUAL_BIDDER_TERMS } from '../../records/auction/bidding'
import AuctionStage from './AuctionStage'

// `screen` searches the whole document, so a card left from an earlier test would make its queries
// find two buttons.
afterEach(cleanup)

/**
 * A running auction without a bid: 100 to start, 900 to buy at once. The tests spread it into
 * copies and do not write to it.
 */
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
  'asks its buyer, then the room, for a purchase above the limit for bids, and words the refusal "%s"',
  async (reason, words) => {
    // The price of 900 lies above the limit of 500, yet the button must be there: the limit holds
    // for bids alone.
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
    const purchases = () => ask.mock.calls.filter(([name]) => name === 'auction:buy-now').length
    // The first round says no, the second yes. The count is still 0 when the second dialog is
    // open, which shows that the "no" sent nothing.
    for (const isSure of [false, true]) {
      await userEvent.click(await screen.findByRole('button', { name: /Buy now for/ }))
      await vi.waitFor(() => expect(confirmQueue.getHead()?.config.title).toBe('Buy Print for $900?'))
      expect(purchases()).toBe(0)
      confirmQueue.answerAll(isSure)
    }
    expect((await screen.findByRole('alert')).textContent).toContain(words)
  },
)

it('ends an auction for everybody only once its host has confirmed that', async () => {
  // Answers without a standing, so it stays null and the card treats this person as the host, not
  // as a helper.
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

it('starts no auction again for a host who ends it just as its time runs out', async () => {
  const ask = vi.fn<AuctionLink['ask']>(async () => ({ ok: true }))
  const actions = { auction: { ask, onStandingChanged: () => () => {} } }
  // Changes only the status and keeps the run's id, as when the time runs out under an open card.
  const cardOf = (status: string) => {
    const data = { ...ELEMENT.data, _auctionSession: { ...ELEMENT.data._auctionSession, status } }
    return (
      <AuctionStage
        element={{ ...ELEMENT, data } as never}
        isStaged={false}
        stage={{ view: 'host', isPlaybackAuthority: true, actions }}
      />
    )
  }
  const { rerender } = render(cardOf('active'))
  await screen.findByRole('button', { name: 'End auction' })
  rerender(cardOf('ended'))
  // Pressed at once: the button has just changed from "End auction", so this press must not be
  // taken for a wish to start.
  await userEvent.click(screen.getByRole('button', { name: 'Start again' }))
  expect(ask.mock.calls.map(([name]) => name)).not.toContain('auction:start')
})

const OWN = { ...USUAL_BIDDER_TERMS, total_bids: 0 }

/** A bidder's card, which the room answers at once. */
function openCard(data: object = {}, answer: object = { accepted: true }) {
  // `answer` is spread last, so a test can replace `accepted` and add a reason.
  const bid = vi.fn(async (amount: number) => ({ ok: true, amount, ...answer }) as never)
  const bids = () => bid.mock.calls.map(([amount]) => amount)
  const ask = async () => {
    // Reports the latest amount sent, even if `bid` answered with a refusal. That is how a lost
    // answer looks: the room has the bid, and the bidder does not know.
    const own = { ...OWN, highest_bid: bids().at(-1) ?? 0 }
    return { ok: true, standing: { isEnded: false, hasWon: false, mayRefund: false, own } as never }
  }
  const actions = { auction: { ask, onStandingChanged: () => () => {} }, bid }
  const cardAt = (highest: number) => {
    const session = { ...ELEMENT.data._auctionSession, current_price: highest, highest_bid: highest }
    const element = {
      ...ELEMENT,
      data: { ...ELEMENT.data, bid_increment: 10, ...data, _auctionSession: session },
    }
    return (
      <AuctionStage
        element={element as never}
        isStaged={false}
        stage={{ view: 'attendee', isPlaybackAuthority: false, actions }}
      />
    )
  }
  const { rerender } = render(cardAt(0))
  /** Waits until the form has been there long enough to be read. */
  const findButton = async () => {
    const button = await screen.findByRole('button', { name: 'Place bid' })
    await vi.waitFor(() => expect(button.getAttribute('aria-disabled')).toBe('false'))
    return button
  }
  return { bids, findButton, raiseTo: (highest: number) => rerender(cardAt(highest)) }
}

it('bids what its field shows, but no price that has come up under the finger of who presses', async () => {
  const { bids, raiseTo, findButton } = openCard()
  await findButton()
  const field = await screen.findByLabelText<HTMLInputElement>('Your bid')
  await userEvent.clear(field)
  await userEvent.type(field, '150{Enter}')
  await screen.findByRole('button', { name: 'Bid placed' })
  // The next minimum is 5,000 plus the increment of 10. The field follows by itself, so the first
  // Enter would bid a price that nobody has read; it only brings the alert.
  raiseTo(5_000)
  expect(field.value).toBe('5010')
  await userEvent.type(field, '{Enter}')
  expect((await screen.findByRole('alert')).textContent).toContain('The minimum is now $5,010.')
  // Half a second gives the new price time to count as read; the same Enter then sends it.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await userEvent.type(field, '{Enter}')
  await vi.waitFor(() => expect(bids()).toEqual([150, 5010]))
})

it('takes no bid from a press that was meant for what had been there before the auction', async () => {
  const { bids, findButton } = openCard()
  // This press comes as soon as the button exists and is dropped. Only the second one sends the
  // starting price of 100.
  await userEvent.click(await screen.findByRole('button', { name: 'Place bid' }))
  await userEvent.click(await findButton())
  await screen.findByRole('button', { name: 'Bid placed' })
  expect(bids()).toEqual([100])
})

it('says of no bid that it has failed once it leads after all: its answer was lost with the connection', async () => {
  const { raiseTo, findButton } = openCard({}, { accepted: false, reason: 'not_connected' })
  await userEvent.click(await findButton())
  expect((await screen.findByRole('alert')).textContent).toContain('Failed to place bid')
  // The session's highest bid is now 100, the amount this bidder sent, and `ask` reports the same
  // 100 as their own, so they lead.
  raiseTo(100)
  await screen.findByText('You are the highest bidder')
  expect(screen.queryByRole('alert')).toBeNull()
})

it('takes a double click for one sealed bid', async () => {
  const { bids, findButton } = openCard({ auction_type: 'silent' })
  // The delay of 30 milliseconds between the steps keeps the two clicks apart, so the second does
  // not fall into the same moment as the first.
  await userEvent.setup({ delay: 30 }).dblClick(await findButton())
  await screen.findByRole('button', { name: 'Bid placed' })
  expect(bids()).toEqual([100])
})

it('takes Enter twice for one sealed bid', async () => {
  const { bids } = openCard({ auction_type: 'silent' })
  const field = await screen.findByLabelText('Your bid')
  await userEvent.clear(field)
  await userEvent.type(field, '150{Enter}')
  await screen.findByRole('button', { name: 'Bid placed' })
  await userEvent.type(field, '{Enter}')
  expect(bids()).toEqual([150])
})

it('keeps what a winner has typed when the next lot goes on stage meanwhile', async () => {
  const standing = {
    isEnded: true,
    hasWon: true,
    winnerName: 'Gus',
    mayRefund: false,
    own: { user_name: 'Gus' },
  }
  const ask = vi.fn<AuctionLink['ask']>(async () => ({ ok: true, standing: standing as never }))
  const actions = { auction: { ask, onStandingChanged: () => () => {} } }
  // The element keeps the id `lot` in both renders and only the run's id differs, as when one
  // element goes through several runs.
  const stageOf = (id: string) => {
    const _auctionSession = { id, status: 'ended', current_price: 100, highest_bid: 100 }
    const element = { ...ELEMENT, data: { item: { name: 'Print', shippingRequired: true }, _auctionSession } }
    const stage = { view: 'attendee', isPlaybackAuthority: false, actions } as const
    return <AuctionStage element={element as never} isStaged={false} stage={stage} />
  }
  const { rerender } = render(stageOf('first'))
  await userEvent.click(await screen.findByRole('button', { name: 'Pay Now' }))
  await userEvent.type(screen.getByLabelText('City'), 'Porto')
  expect(heldElements.get()).toMatchObject([{ id: 'lot' }])
  rerender(stageOf('next'))
  // The payment form closes with its run. `ask` answers with the same won standing for both runs
  // and knows no city, so the "Porto" found below can only be what was typed.
  expect(screen.queryByLabelText('City')).toBeNull()
  rerender(stageOf('first'))
  await userEvent.click(await screen.findByRole('button', { name: 'Pay Now' }))
  expect(screen.getByLabelText<HTMLInputElement>('City').value).toBe('Porto')
})
