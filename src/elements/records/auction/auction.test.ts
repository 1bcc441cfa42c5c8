/*
 * Checks the lowest bid an auction accepts, its fallback for ways to pay, and the merging of
 * stored bidders with people in the room.
 */
import { expect, it } from 'vitest'
import { normalizeAuctionPaymentMethods, readAuction } from './auction'
import { mergeAuctionParticipants, minimumBidCents, newBidderRow } from './bidding'

// An empty auction starts at $100. A start of $500 brings a default increment of $50, hence
// 55,000. 2.5% of 10,001 is 250.025, and the sum is rounded up to 10,252. A silent auction ignores
// the highest bid.
it.each([
  [{}, 0, 10_000],
  [{ starting_price: 500 }, 50_000, 55_000],
  [{ increment_type: 'percentage', bid_increment: 2.5 }, 10_001, 10_252],
  [{ auction_type: 'silent' }, 90_000, 10_000],
])('asks %o at %i cents for %i', (terms, highest, minimum) => {
  expect(minimumBidCents(readAuction(terms), highest)).toBe(minimum)
})

it('falls back to cards when the build offers none of the chosen ways to pay', () => {
  const auction = readAuction({ payment_methods: ['tokens', 'crypto'] })
  const offered = (tokenRewardsEnabled: boolean) =>
    normalizeAuctionPaymentMethods(auction, { tokenRewardsEnabled, cryptoPaymentsEnabled: false })
  expect(offered(true).payment_methods).toEqual(['tokens'])
  expect(offered(false)).toMatchObject({ payment_methods: ['card'], accept_tokens: false, token_discount: 0 })
})

it('lists an account once, and a guest by their place in the room', () => {
  // The stored row and the phone share only the account `ann`, so the match can't come from an id.
  const record = { ...newBidderRow({ id: 'old', accountUserId: 'ann' }), id: 'stored', total_bids: 2 }
  expect(
    mergeAuctionParticipants([record], [{ id: 'gus' }, { id: 'phone', accountUserId: 'ann' }]),
  ).toMatchObject([
    { id: 'stored', total_bids: 2, participantId: 'phone' },
    { id: null, user_id: 'guest:gus', user_name: 'Participant' },
  ])
})
