/*
 * Runs publicElement on sample elements and compares what is left with what guests may see. A
 * table covers the fields hidden by type, and two further tests cover repeated settings blocks and
 * the silent auction, whose hidden fields depend on its session's status.
 */
import { expect, it } from 'vitest'
import { publicElement } from './elementViews'

const view = (type: string, data: Record<string, unknown>) => publicElement({ id: 'e1', type, data }).data
const LINK = 'https://files.example.com/book'

// Keys are compared in snake case, so `downloadUrl` and `download_url` both go. A block whose
// fields are all hidden stays as an empty object, as `confirmation` does. Poll counts go only when
// `results_settings` is present and permits neither way of showing them: without it, `votes: 3`
// stays on the option.
it.each([
  [
    'checkout',
    { discountCodes: ['HALF'], products: [{ name: 'Book', download_url: LINK }] },
    { products: [{ name: 'Book' }] },
  ],
  ['checkout', { confirmation: { text: 'Thanks', downloadUrl: LINK } }, { confirmation: { text: 'Thanks' } }],
  [
    'checkout',
    {
      confirmation: { redirectUrl: LINK },
      automationConfig: { actions: [{ config: { videoUrl: LINK } }], onboardingMessage: { actionUrl: LINK } },
    },
    { confirmation: {}, automationConfig: {} },
  ],
  [
    'lead_capture',
    {
      formConfig: { headline: 'Guide', downloadUrl: LINK },
      submitBehavior: { redirectDelay: 2, redirectUrl: LINK, webhookUrl: 'https://hooks.example.com' },
    },
    { formConfig: { headline: 'Guide' }, submitBehavior: { redirectDelay: 2 } },
  ],
  ['spin_wheel', { rewards: [{ label: 'Mug', code: 'MUG' }] }, { rewards: [{ label: 'Mug' }] }],
  [
    'presentation',
    { notes: ['Smile'], slides: [{ url: LINK, notes: 'Smile' }] },
    { slides: [{ url: LINK }] },
  ],
  ['poll', { votes: [{ name: 'Ann' }], options: [{ votes: 3 }] }, { options: [{ votes: 3 }] }],
  [
    'poll',
    { results_settings: { hide_until_closed: true }, total_votes: 3, options: [{ text: 'Yes', votes: 3 }] },
    { results_settings: { hide_until_closed: true }, options: [{ text: 'Yes' }] },
  ],
  // Kinds without secrets, and names that every object has.
  ['timer', { notes: 'Go' }, { notes: 'Go' }],
  ['valueOf', { notes: 'Go' }, { notes: 'Go' }],
])('removes from a %s what is only for people who run the room', (type, data, shown) => {
  expect(view(type, data)).toEqual(shown)
})

it('removes it wherever an element stores its settings', () => {
  const codes = { discountCodes: ['HALF'] }
  // The codes lie at the top level, in `settings`, in `config`, and in `config` inside `data`,
  // which is reached only by recursion.
  const element = {
    id: 'e1',
    type: 'checkout',
    ...codes,
    data: { config: codes },
    settings: codes,
    config: codes,
  }
  // Searching the serialized element covers every depth at once.
  expect(JSON.stringify(publicElement(element))).not.toContain('HALF')
})

it('tells the price of a silent auction only when it is over', () => {
  const auction = (status: string) => ({
    auction_type: 'silent',
    reserve_price: 90,
    _auctionSession: { status, current_price: 80, highest_bid: 80, total_bids: 4, unique_bidders: 2 },
  })
  // `status` must stay, while `reserve_price` is hidden whatever the status.
  expect(view('auction', auction('active'))).toEqual({
    auction_type: 'silent',
    _auctionSession: { status: 'active' },
  })
  expect(view('auction', auction('ended'))._auctionSession).toMatchObject({ current_price: 80 })
})
