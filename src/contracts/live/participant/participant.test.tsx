/*
 * Renders the waiting message and the list of own copies with real queries, a stubbed client and
 * fake timers. The first part counts the requests to join and reads the words that remain on
 * screen. The others follow useOwnCopies: through slow answers, through news that arrives while
 * the page is hidden, and through closing and opening the list.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { LiveContractShare } from '@protocol/contracts/live'
import { useStageDockRef } from '@/components/stage-docks/stageDocks'
import { WithQueries } from '@/lib/testing/WithQueries'
import { contractsError } from '../../core/client/errors'
import type { LiveContractsClient } from '../client/createLiveContractsClient'
import { AwaitedCopy } from './AwaitedCopy'
import { OwnContractsList } from './OwnContractsList'
import { useOwnCopies } from './useOwnCopies'

beforeEach(() => void vi.useFakeTimers())
// Unmounts first, so that the components clear their timers on the same fake clock that set them.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * Wrapped in `act`, so that the updates which the timers cause are rendered before the next check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

it.each([
  ['there is no copy yet', async () => ({ joined: false }), 5, "isn't ready yet"],
  ['the server is away', () => Promise.reject(new Error('away')), 5, "isn't ready yet"],
  [
    'it is not for this person',
    () => Promise.reject(contractsError('live_recipient_not_authorized', 403)),
    1,
    'when the host adds you',
  ],
  ['the list lags behind', async () => ({ joined: true }), 1, 'Preparing'],
])('stops asking to join when %s', async (_, join, times, words) => {
  const joinShared = vi.fn(join)
  const onAsked = vi.fn()
  const api = { joinShared } as unknown as LiveContractsClient
  const share = { groupId: 'g', title: 'Lease' } as LiveContractShare
  // Provides the dock named 'contract', which stands in the page next to AwaitedCopy.
  const Stage = () => <div ref={useStageDockRef('contract')} />
  render(
    <WithQueries>
      <Stage />
      <AwaitedCopy {...{ api, share, onAsked }} />
    </WithQueries>,
  )
  await pass(300_000)
  expect(joinShared).toHaveBeenCalledTimes(times)
  expect(screen.getByText(words, { exact: false })).toBeTruthy()
  // A lower bound, because the list may be asked for more often than the join: in the last case
  // one join is enough, but the copy is still missing.
  expect(onAsked.mock.calls.length).toBeGreaterThanOrEqual(times)
})

// Each answer takes 6 seconds and the first one is empty, so the copy arrives after 12 seconds at
// the earliest. Refreshes that kept restarting a running request sooner than that would never get
// an answer.
it('finds the copy over a slow network', async () => {
  const copy = { copyId: 'c', groupId: 'g', revision: 1, name: 'Lease' }
  // Used up one per request; later requests get the copy again.
  const answers = [[], [copy]]
  const api = {
    joinShared: async () => ({ joined: true }),
    listOwnCopies: () =>
      new Promise((resolve) =>
        setTimeout(resolve, 6_000, { copies: answers.shift() ?? [copy], nextCursor: null }),
      ),
  } as unknown as LiveContractsClient
  const share = { groupId: 'g', title: 'Lease' } as LiveContractShare
  function Page() {
    const { list, copies, refresh } = useOwnCopies(api, 's1', true)
    if (copies.length > 0) return 'Here it is'
    return list.isFetched && <AwaitedCopy api={api} share={share} onAsked={refresh} />
  }
  render(<Page />, { wrapper: WithQueries })
  await pass(30_000)
  expect(screen.getByText('Here it is')).toBeTruthy()
})

it('reads all pages of the own copies again after news, in a hidden page once it is looked at, and when the list opens again', async () => {
  const copyOf = (name: string) => ({ copyId: name, groupId: name, revision: 1, name })
  // The cursor decides the page: none gives the lease and a cursor for more, any other gives the
  // last page.
  const listOwnCopies = vi.fn(async ({ cursor }: { cursor?: string | null }) =>
    cursor
      ? { copies: [copyOf('NDA')], nextCursor: null }
      : { copies: [copyOf('Lease')], nextCursor: 'more' },
  )
  const api = { listOwnCopies } as unknown as LiveContractsClient
  function List({ isOpen = true }) {
    return <OwnContractsList own={useOwnCopies(api, 's1', isOpen)} followedId={null} onOpen={() => {}} />
  }
  const { rerender } = render(<List />, { wrapper: WithQueries })
  await pass(100)
  fireEvent.click(screen.getByText('More contracts'))
  await pass(100)
  // Replaces one answer only. It goes to the first page of the next reading, and the second page
  // comes from the default again.
  listOwnCopies.mockResolvedValueOnce({ copies: [copyOf('Lease, signed')], nextCursor: 'more' })
  // Both properties have to agree, since code may ask for either of them.
  const state = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  window.dispatchEvent(new CustomEvent('halvo:contracts-changed', { detail: { sessionId: 's1' } }))
  await pass(2000)
  // Still the two calls from before: the news has not caused a request in the hidden page.
  expect(listOwnCopies).toHaveBeenCalledTimes(2)
  // The page has to count as visible before the event goes out, or its listeners would still find
  // it hidden.
  state.mockRestore()
  isHidden.mockRestore()
  window.dispatchEvent(new Event('visibilitychange'))
  await pass(100)
  // The new name shows that the first page was read again, and the NDA that the further page was
  // not dropped.
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toEqual([
    'Lease, signed',
    'NDA',
  ])

  rerender(<List isOpen={false} />)
  listOwnCopies.mockResolvedValueOnce({ copies: [copyOf('Lease, countersigned')], nextCursor: null })
  // Opening the list is the only trigger here, as no news is sent and hardly any time passes.
  rerender(<List />)
  await pass(100)
  expect(screen.getByText('Lease, countersigned')).toBeTruthy()
})
