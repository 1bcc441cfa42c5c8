import { useEffect, useRef, useState } from 'react'
import { authApi } from '@/lib/api/authApi'
import { wait } from '@/lib/async/wait'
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
    const ask = async () => {
      try {
        const status = await authApi.getAccountDeletionStatus(token.current)
        if (life.signal.aborted) return
        token.current = status.deletionStatusToken || token.current
        setProgress({ status, isUnreachable: !status.pending && !status.completed })
      } catch {
        if (!life.signal.aborted) setProgress(({ status }) => ({ status, isUnreachable: true }))
      }
    }
    const follow = async () => {
      do await ask()
      while (await wait(ASK_EVERY_MS, life.signal))
    }
    void follow()
    return () => life.abort()
  }, [isCompleted])

  return progress
}
