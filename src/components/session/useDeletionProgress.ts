import { useEffect, useRef, useState } from 'react'
import { authApi } from '@/lib/api/authApi'
import { askAgain } from '@/lib/async/askAgain'
import type { AccountDeletionStatus } from '@/lib/session/accountDeletion'

const ASK_EVERY_MS = 10_000

interface DeletionProgress {
  readonly status: AccountDeletionStatus
  /** The last question brought no word on the deletion. */
  readonly isUnreachable: boolean
}

/** Follows the deletion of an account until it is completed. The status token works after the session has ended. */
export function useDeletionProgress(
  initialStatus: AccountDeletionStatus = { pending: true },
  statusToken = initialStatus.deletionStatusToken,
): DeletionProgress {
  const [progress, setProgress] = useState<DeletionProgress>({ status: initialStatus, isUnreachable: false })
  const token = useRef(statusToken)
  const isCompleted = !!progress.status.completed

  useEffect(() => {
    if (isCompleted) return
    const life = new AbortController()
    askAgain({
      signal: life.signal,
      ask: () => authApi.getAccountDeletionStatus(token.current),
      onAnswer(status) {
        token.current = status.deletionStatusToken || token.current
        setProgress({ status, isUnreachable: !status.pending && !status.completed })
        return ASK_EVERY_MS
      },
      onFailure() {
        setProgress(({ status }) => ({ status, isUnreachable: true }))
        return ASK_EVERY_MS
      },
    })
    return () => life.abort()
  }, [isCompleted])

  return progress
}
