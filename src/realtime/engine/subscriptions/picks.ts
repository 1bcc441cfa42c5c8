const naturally = new Intl.Collator('en', { numeric: true }).compare

interface AudioPick {
  /** Everybody who sends sound. */
  candidates: readonly string[]
  hardCeiling: number
  protectedUids?: ReadonlySet<string>
  /** When each uid last began to be heard. */
  lastServed?: ReadonlyMap<string, number>
  retainedUids?: readonly string[]
  /** False prefers `retainedUids` to those who have waited longer. */
  rotate?: boolean
}

/** Whose sound is received when more people send than fit: the protected ones, then who has waited longest. */
export function pickAudioSubscriptions(pick: AudioPick): string[] {
  const { protectedUids, lastServed, retainedUids = [], rotate = true } = pick
  const limit = Math.max(0, pick.hardCeiling)
  const candidates = [...new Set(pick.candidates)].toSorted(naturally)
  if (candidates.length <= limit) return candidates

  const servedAt = (uid: string) => lastServed?.get(uid) ?? 0
  const waiting = candidates.toSorted((one, other) => servedAt(one) - servedAt(other))
  const first = waiting.filter((uid) => protectedUids?.has(uid))
  const retained = rotate ? [] : retainedUids.filter((uid) => candidates.includes(uid))
  return [...new Set([...first, ...retained, ...waiting])].slice(0, limit)
}

/** The first `min` uids of the baseline that are not excluded. */
export function pickBaselineUids(pick: {
  baseline: readonly string[]
  excludedUids: ReadonlySet<string>
  min: number
}): string[] {
  return pick.baseline.filter((uid) => !pick.excludedUids.has(uid)).slice(0, Math.max(0, pick.min))
}
