type Change = 'start' | 'end' | undefined

interface RemoteMuteTrackerOptions {
  onInterruptionStart?: () => void
  onInterruptionEnd?: () => void
}

/** Reports in a row that make a mute, or an unmute, count. */
const CONFIRMING_PASSES = 2

/**
 * Tells a phone call from people falling silent: a call mutes all remote sound at once. Each pass of the watchdog
 * calls `update` for every remote and then `pruneTo`.
 */
export function createRemoteMuteTracker(options: RemoteMuteTrackerOptions = {}) {
  const muted = new Set<string>()
  /** The last muted remote, if its track went away: the call may still be going on. */
  const pendingGone = new Set<string>()
  const mutedCounts = new Map<string, number>()
  const unmutedCounts = new Map<string, number>()
  const thisPass = new Map<string, 'muted' | 'unmuted'>()
  let isInterrupted = false

  function change(to: 'start' | 'end'): Change {
    isInterrupted = to === 'start'
    try {
      ;(isInterrupted ? options.onInterruptionStart : options.onInterruptionEnd)?.()
    } catch {
      // A failing listener must not stop the watchdog's pass.
    }
    return to
  }
  const endIfOver = () => (isInterrupted && muted.size + pendingGone.size === 0 ? change('end') : undefined)
  const forget = (uid: string) => {
    for (const collection of [muted, mutedCounts, unmutedCounts, thisPass]) collection.delete(uid)
  }

  function noteMuted(uid: string) {
    const count = (mutedCounts.get(uid) ?? 0) + 1
    mutedCounts.set(uid, count)
    unmutedCounts.delete(uid)
    thisPass.set(uid, 'muted')
    if (count >= CONFIRMING_PASSES || isInterrupted) muted.add(uid)
  }

  function noteUnmuted(uid: string) {
    for (const collection of [muted, mutedCounts, pendingGone]) collection.delete(uid)
    if (thisPass.get(uid) !== 'unmuted') unmutedCounts.set(uid, (unmutedCounts.get(uid) ?? 0) + 1)
    thisPass.set(uid, 'unmuted')
  }

  return {
    isInterrupted: () => isInterrupted,
    mutedCount: () => muted.size,

    update(uid: string, facts: { muted?: boolean; gone?: boolean }): Change {
      if (!uid) return undefined
      if (facts.gone) {
        if (isInterrupted && muted.size === 1 && muted.has(uid)) pendingGone.add(uid)
        forget(uid)
      } else if (facts.muted) noteMuted(uid)
      else noteUnmuted(uid)
      return endIfOver()
    },

    remove(uid: string): Change {
      forget(uid)
      pendingGone.delete(uid)
      return endIfOver()
    },

    pruneTo(present: ReadonlySet<string>): Change {
      const reports = [...thisPass].filter(([uid, report]) => present.has(uid) || report === 'muted')
      for (const uid of [...mutedCounts.keys(), ...unmutedCounts.keys()]) if (!present.has(uid)) forget(uid)
      for (const uid of unmutedCounts.keys()) if (thisPass.get(uid) !== 'unmuted') unmutedCounts.delete(uid)
      for (const uid of pendingGone) if (!present.has(uid)) pendingGone.delete(uid)
      thisPass.clear()

      const isConfirmedMuted = (uid: string) => (mutedCounts.get(uid) ?? 0) >= CONFIRMING_PASSES
      const areAllMuted = reports.length > 0 && reports.every(([uid]) => isConfirmedMuted(uid))
      if (!isInterrupted) return areAllMuted ? change('start') : undefined
      if (![...unmutedCounts.values()].some((count) => count >= CONFIRMING_PASSES)) return endIfOver()
      pendingGone.clear()
      return change('end')
    },
  }
}
