/** Lets rejoins and token renewals take turns. */
export interface RecoveryLock {
  /**
   * Waits until the lock is free; returns the function that frees it again, which may be called
   * twice.
   */
  acquire(label: string): Promise<() => void>
  /** The label of whoever holds the lock. */
  holder(): string | null
}

export function createRecoveryLock(): RecoveryLock {
  let last: Promise<void> = Promise.resolve()
  let holder: { label: string } | null = null
  return {
    holder: () => holder?.label ?? null,
    async acquire(label) {
      const before = last
      let free = () => {}
      last = new Promise((resolve) => (free = resolve))
      await before
      const turn = { label }
      holder = turn
      return () => {
        if (holder === turn) holder = null
        free()
      }
    },
  }
}
