import { keepPreviousData, type QueryKey, skipToken, useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import type { ContractTeamCopy } from '@protocol/contracts/records'
import { contractErrorCode } from '../core/client/errors'
import type { LiveCopyDocument } from './frame/LaunchDocument'
import { editionOf, launchParticipantOf } from './launchCopies'
import { ASKED_UNTIL_ANSWERED, useLiveContracts } from './useLiveContracts'

const REFRESH_MS = 20_000
const FINAL_PENDING_MS = 3000

interface LaunchReads<Copy> {
  queryKey: QueryKey
  sessionId: string
  initialCopyId?: string | null
  list: (signal: AbortSignal) => Promise<Copy[]>
  /** `known` is the last document that was loaded: what they share is not read again. */
  load: (copy: Copy, known: LiveCopyDocument | null, signal: AbortSignal) => Promise<LiveCopyDocument>
  /** Whether the signed PDF is on its way, to take the place of this document. */
  awaitsFinal?: (copy: Copy, shown: LiveCopyDocument | undefined) => boolean
}

const isOpen = ({ status }: ContractTeamCopy) => status !== 'completed'

/** Whether a copy waits for its guest. One that they have signed may still wait for the host, who signs all at once. */
const isForGuest = (copy: ContractTeamCopy) => isOpen(copy) && launchParticipantOf(copy)?.signed !== true

/** A launch for those who run the room: its copies, and the document of the chosen one. */
export function useLaunch<Copy extends ContractTeamCopy>(reads: LaunchReads<Copy>) {
  const { queryKey, sessionId, initialCopyId = null, list, load, awaitsFinal } = reads
  const copies = useLiveContracts({
    queryKey: ['launch-copies', sessionId, ...queryKey],
    queryFn: ({ signal }) => list(signal),
    sessionId,
    afterNewsMs: [200, 200],
    refreshMs: REFRESH_MS,
  })
  const [selectedId, select] = useState<string | null>(null)
  // A launch that is shared once more is for whoever has yet to sign, and not for a guest who has signed and left.
  const unsigned = copies.data?.filter(isForGuest)
  const first = unsigned?.find(({ id }) => id === initialCopyId) ?? unsigned?.[0] ?? copies.data?.find(isOpen)
  const copy = copies.data?.find(({ id }) => id === selectedId) ?? first ?? copies.data?.[0]
  // The copy that is shown stays, even if another one now comes first.
  if (copy && copy.id !== selectedId && isForGuest(copy)) select(copy.id)

  const known = useRef<LiveCopyDocument>(null)
  const document = useQuery({
    ...ASKED_UNTIL_ANSWERED,
    queryKey: ['launch-document', sessionId, ...queryKey, copy && editionOf(copy)],
    queryFn: copy
      ? async ({ signal }) => (known.current = await load(copy, known.current, signal))
      : skipToken,
    retryDelay: (failures, error) =>
      contractErrorCode(error) === 'final_artifact_not_ready'
        ? FINAL_PENDING_MS
        : ASKED_UNTIL_ANSWERED.retryDelay(failures),
    refetchInterval: ({ state }) => copy !== undefined && awaitsFinal?.(copy, state.data) && FINAL_PENDING_MS,
    placeholderData: keepPreviousData,
  })
  const failure = copies.failureReason ?? document.failureReason
  return {
    /** Undefined until the first list has come. */
    copies: copies.data,
    checkedAt: copies.dataUpdatedAt,
    copy,
    select,
    shown: document.data?.copyId === copy?.id ? document.data : undefined,
    /** The code of what went wrong in the last read. */
    failure: failure && (contractErrorCode(failure) || 'failed'),
    refresh: () => void copies.refetch(),
  }
}
