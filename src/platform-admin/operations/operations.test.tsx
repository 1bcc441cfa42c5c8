/*
 * Checks three parts of the operations screens: the paging and search of the partners panel, the
 * cost estimate, and the marked runs in checklist text. The panel runs against a fake API whose
 * list of sent requests shows how often it asked, and a small component prints the query string so
 * that changes of the address can be read from the page.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { ChecklistRichText } from './checklist/ChecklistRichText'
import { estimateCosts } from './costFigures'
import PartnersPanel from './PartnersPanel'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const Address = () => <p>{useLocation().search}</p>

it('steps back from past the last page of partners, and searches once the typing has paused', async () => {
  const sent = fakeApi({
    'GET /admin/platform/partners': () => ({ data: { partners: [], total: 120, limit: 50 } }),
  })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/?platformPartnerOffset=500']}>
        <PartnersPanel onSelectUser={() => {}} />
        <Address />
      </MemoryRouter>
    </WithQueries>,
  )
  // 120 partners at 50 a page make 3 pages, so offset 500 lies past the end and the panel moves to
  // the last one.
  await screen.findByText('Page 3 of 3')
  for (const value of ['n', 'no', 'nor'])
    fireEvent.change(screen.getByLabelText('Search partners'), { target: { value } })
  await screen.findByText('?platformPartnerSearch=nor')
  // One request for offset 500, one for the last page and one for "nor". A search for each
  // keystroke would make more.
  await vi.waitFor(() => expect(sent).toHaveLength(3))
})

it('prices what was issued, at the usual rates where the server names none', () => {
  const _id = { day: '2027-01-01', actionType: 'adjustment' }
  const tokensToday = [
    { _id, count: 2, amount: 3, issued: 5 },
    { _id, count: 1, amount: -1 },
  ]
  // Net is 3 - 1 = 2, while the cost follows the 5 issued: 2 for 5 is 0.4 each, although the price
  // given is 0. The entry without an issued figure adds nothing to it.
  expect(estimateCosts({ tokenPriceUsd: 0, storageBytes: String(1024 ** 3), tokensToday })).toMatchObject({
    storageCost: 0.02,
    today: { issued: 5, net: 2, cost: 2 },
  })
})

it('makes a chip of a marked address without its punctuation, and code of other marked runs', () => {
  const { container } = render(<ChecklistRichText text="Set `PORT` (see `https://example.com/a).`" />)
  expect(screen.getByRole('button').getAttribute('aria-label')).toBe('Copy https://example.com/a')
  expect(container.textContent).toBe('Set PORT (see https://example.com/a).')
})
