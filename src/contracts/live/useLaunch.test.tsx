/*
 * Runs `useLaunch` on fake timers with a mocked list and loader, to see which copy it picks, when
 * it moves on to another and what it shows while a document is missing. A test changes what the
 * list answers and then lets 20 s pass, the hook's refresh interval, so that it is read again.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ContractTeamCopy } from '@protocol/contracts/records'
import { WithQueries } from '@/lib/testing/WithQueries'
import { contractsError } from '../core/client/errors'
import { sampleCopy, sampleSigner } from '../library/testing/sampleCopy'
import type { LiveCopyDocument } from './frame/LaunchDocument'
import { editionOf } from './launchCopies'
import { useLaunch } from './useLaunch'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const copyOf = (id: string, revision = 1) => sampleCopy(id, { revision }) as ContractTeamCopy
/**
 * `editionOf` joins id and revision: copy `lea` at revision 1 gives `lea 1`.
 */
const documentOf = (copy: ContractTeamCopy) =>
  ({ copyId: copy.id, edition: editionOf(copy) }) as LiveCopyDocument

function follow(copies: ContractTeamCopy[]) {
  const list = vi.fn(async () => copies)
  const load = vi.fn(async (copy: ContractTeamCopy) => documentOf(copy))
  const { result } = renderHook(() => useLaunch({ queryKey: ['g'], sessionId: 's1', list, load }), {
    wrapper: WithQueries,
  })
  const seen = () => [result.current.copy?.id, result.current.shown?.edition, result.current.failure]
  return { list, load, seen, launch: result }
}

it('stays with the copy that is shown, whoever joins before it, until another is chosen', async () => {
  const { list, seen, launch } = follow([copyOf('lea')])
  await pass(100)
  list.mockResolvedValue([copyOf('gus'), copyOf('lea')])
  await pass(20_000)
  expect(seen()).toEqual(['lea', 'lea 1', null])
  act(() => launch.current.select('gus'))
  // The choice takes effect at once. Lea's document is still held as the previous data, but its
  // `copyId` is not `gus`, so nothing is shown until the right one has loaded.
  expect(seen()).toEqual(['gus', undefined, null])
  await pass(100)
  expect(seen()).toEqual(['gus', 'gus 1', null])
})

it.each([
  ['by all', { status: 'completed' as const }],
  ['by its guest', { recipients: [sampleSigner('Ada', { signed: true })] }],
])('opens on the copy of a guest who comes after one that was signed %s', async (_, changes) => {
  const signed = { ...copyOf('ada'), ...changes }
  const { list, seen } = follow([signed])
  await pass(100)
  // A signed copy is only a fallback: it is shown without being selected, which leaves the hook
  // free to move to the next guest.
  expect(seen()).toEqual(['ada', editionOf(signed), null])
  const mine = copyOf('nils')
  list.mockResolvedValue([signed, mine])
  await pass(20_000)
  expect(seen()).toEqual(['nils', 'nils 1', null])
  // Nils was selected while unsigned, so his copy stays although Lea's is now the one that waits.
  list.mockResolvedValue([signed, copyOf('lea'), { ...mine, status: 'completed' }])
  await pass(20_000)
  expect(seen()).toEqual(['nils', 'nils 1', null])
})

it('shows the last document until the next edition has come, and says what keeps it away', async () => {
  const { list, load, seen } = follow([copyOf('lea')])
  await pass(100)
  list.mockResolvedValue([copyOf('lea', 2)])
  // Fails once; the retry gets the usual answer again.
  load.mockRejectedValueOnce(contractsError('final_artifact_not_ready'))
  await pass(20_000)
  expect(seen()).toEqual(['lea', 'lea 1', 'final_artifact_not_ready'])
  // For this code the hook waits 3 s before it retries, not the usual 1.5 s.
  await pass(3000)
  expect(seen()).toEqual(['lea', 'lea 2', null])
})
