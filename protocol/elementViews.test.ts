import { expect, it } from 'vitest'

import { publicElement } from './elementViews'

const view = (type: string, data: Record<string, unknown>) => publicElement({ id: 'e1', type, data }).data

it('keeps what is only for those who run the room', () => {
  expect(
    view('checkout', {
      title: 'Shop',
      discountCodes: ['HALF'],
      products: [{ name: 'Book', download_url: 'https://files.example.com/book' }],
      confirmation: { text: 'Thanks', downloadUrl: 'https://files.example.com/book' },
    }),
  ).toEqual({ title: 'Shop', products: [{ name: 'Book' }], confirmation: { text: 'Thanks' } })
  expect(view('lead_capture', { title: 'Hi', webhookUrl: 'https://hooks.example.com' })).toEqual({
    title: 'Hi',
  })
  expect(view('poll', { question: '?', votes: [{ name: 'Ann' }], options: [{ votes: 3 }] })).toEqual({
    question: '?',
    options: [{ votes: 3 }],
  })
})

it('tells the price of a silent auction only when it is over', () => {
  const auction = (status: string) => ({
    auction_type: 'silent',
    reserve_price: 90,
    _auctionSession: { status, current_price: 80, highest_bid: 80, total_bids: 4, unique_bidders: 2 },
  })
  expect(view('auction', auction('active'))).toEqual({
    auction_type: 'silent',
    _auctionSession: { status: 'active' },
  })
  expect(view('auction', auction('ended'))._auctionSession).toMatchObject({ current_price: 80 })
})
