/*
 * Gives a component the signing progress of some copies as a query, together with the changes
 * their signers request. Session news triggers a new read, as does a timer while the panel is
 * open. Each new answer is also announced as a window event with total and signed, and unmounting
 * sends null to withdraw it.
 */
import { useEffect, useEffectEvent } from 'react'
import { textOf } from '@protocol/fields'
import { limitSignal } from '@/lib/async/limitSignal'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import type { SignerProgress } from '../../core/receipts/libraryRows'
import { askInSlices, type SessionIds } from '../launchCopies'
import { useLiveContracts } from '../useLiveContracts'

const REFRESH_MS = 30_000
const READ_LIMIT_MS = 20_000

/** In the order of the copies; null for one that the server does not list. */
type Rows = readonly (SignerProgress | null)[]

/**
 * Stands in until the first answer, so callers can map over rows and proposals without a check for
 * undefined.
 */
const NO_PROGRESS = { rows: [] as Rows, proposals: [] }

const publish = (detail: { total: number; signed: number } | null) =>
  window.dispatchEvent(new CustomEvent('halvo:contract-progress', { detail }))

export const countCompleted = (rows: Rows) => rows.filter((row) => row?.status === 'completed').length

/**
 * Rows and proposals form one answer: if a proposal request fails, the whole read fails, and the
 * new rows aren't delivered without their proposals.
 */
async function readProgress(
  api: ContractManagerApi,
  session: SessionIds,
  copyIds: readonly string[],
  signal?: AbortSignal,
) {
  const rows: Rows = await askInSlices(copyIds, (ids) => api.readSignerProgress(ids, { ...session, signal }))
  // Proposals are requested for copies in changes_requested alone. With 5 rows of which 2 have
  // that status, flatMap yields 2 requests, which run side by side.
  const answers = await Promise.all(
    rows.flatMap((row) =>
      row?.status === 'changes_requested' ? [api.getHostProposals(row.id, row.revision, {}, { signal })] : [],
    ),
  )
  return { rows, proposals: answers.flatMap(({ proposals }) => proposals) }
}

/** How far the signers of some copies are: read after the room's news, and by a timer while somebody looks. */
export function useSignerProgress(
  api: ContractManagerApi,
  { roomId, sessionId }: SessionIds,
  copyIds: readonly string[],
  isOpen: boolean,
) {
  const { data, dataUpdatedAt, isFetching, isError, refetch } = useLiveContracts({
    queryKey: ['signer-progress', roomId, sessionId, copyIds],
    // The limited signal goes into each request of the read, so the 20 seconds cover rows and
    // proposals together.
    queryFn: ({ signal }) =>
      readProgress(api, { roomId, sessionId }, copyIds, limitSignal(signal, READ_LIMIT_MS)),
    retry: false,
    sessionId,
    afterNewsMs: [400, 800],
    isRelevant: ({ copyId }) => !copyId || copyIds.includes(textOf(copyId)),
    refreshMs: isOpen ? REFRESH_MS : Infinity,
  })
  // Without cancelRefetch: false, a second press would abandon the read under way and begin again.
  const refresh = () => void refetch({ cancelRefetch: false })
  // Before the first success dataUpdatedAt is 0, so the age is huge and opening asks for a read.
  // An answer 10 seconds old is kept.
  const refreshIfOld = useEffectEvent(() => Date.now() - dataUpdatedAt < REFRESH_MS || refresh())
  useEffect(() => {
    if (isOpen) refreshIfOld()
  }, [isOpen])
  // Depends on data alone, so a render that merely changes the fetching flag announces nothing.
  useEffect(() => {
    if (data) publish({ total: data.rows.length, signed: countCompleted(data.rows) })
  }, [data])
  useEffect(() => () => void publish(null), [])
  return {
    ...(data ?? NO_PROGRESS),
    checkedAt: dataUpdatedAt,
    isReading: isFetching,
    hasFailed: isError,
    refresh,
  }
}

export type SignerProgressState = ReturnType<typeof useSignerProgress>
