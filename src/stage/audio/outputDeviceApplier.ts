const ATTEMPTS = 3

interface ApplierOptions<Target> {
  /** The speaker that is wanted now; empty for the system's. */
  getDeviceId: () => string
  setDeviceId: (target: Target, deviceId: string) => unknown
  /** Called once for each device that can't be used. */
  onError?: (error: unknown) => void
  isPermanentFailure?: (error: unknown) => boolean
  retryDelayMs?: number
}

/** Moves what is playing to the wanted speaker, one switch at a time and with a few retries. */
export function createOutputDeviceApplier<Target>(options: ApplierOptions<Target>) {
  const { getDeviceId, setDeviceId, onError, isPermanentFailure, retryDelayMs = 150 } = options
  /** The latest request. An attempt for an earlier one drops its result. */
  let wish: { target: Target; deviceId: string } | null = null
  let lastSwitch: Promise<unknown> = Promise.resolve()
  let retry: ReturnType<typeof setTimeout> | undefined

  function attempt(mine: NonNullable<typeof wish>, number: number) {
    lastSwitch = lastSwitch.then(async () => {
      try {
        if (mine === wish) await setDeviceId(mine.target, mine.deviceId)
      } catch (error) {
        if (mine === wish && mine.deviceId === getDeviceId()) {
          if (number >= ATTEMPTS || isPermanentFailure?.(error)) onError?.(error)
          else retry = setTimeout(() => attempt(mine, number + 1), retryDelayMs * number)
        }
      }
      if (mine === wish) apply(mine.target)
    })
  }

  function clear() {
    clearTimeout(retry)
    wish = null
  }

  function apply(target: Target) {
    const deviceId = getDeviceId()
    if (wish?.target === target && wish.deviceId === deviceId) return
    clear()
    wish = { target, deviceId }
    attempt(wish, 1)
  }

  return {
    /** Does nothing when the wanted device is applied, on its way, or given up. */
    apply,
    /** Tries again after devices or routes have changed, also a device that has failed. */
    rearm(target: Target) {
      clear()
      apply(target)
    },
    /** Forgets the target, and what was applied to it. */
    clear,
  }
}
