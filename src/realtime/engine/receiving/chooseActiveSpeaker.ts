/*
 * Works out who holds the highlight from one sample of voice levels, as a pure step from the state
 * before to the next. The caller must pass each result back in as `before`, since hold time,
 * silence and the candidate's dwell are measured from timestamps kept there.
 */
import {
  SPEAKER_CANDIDATE_DWELL_MS,
  SPEAKER_MIN_HOLD_MS,
  SPEAKER_SILENCE_RELEASE_MS,
  SPEAKER_SWITCH_MARGIN,
  SPEAKING_LEVEL_THRESHOLD,
} from '../timings'

export interface ActiveSpeakerState {
  uid: string | null
  since: number
  /** Somebody clearly louder than the speaker, who takes over if they stay so. */
  candidate: { uid: string; since: number } | null
  lastLoudAt: number
}

export const NO_SPEAKER: ActiveSpeakerState = { uid: null, since: 0, candidate: null, lastLoudAt: 0 }

/** Who has the highlight next. It changes reluctantly, so that it does not flicker when people talk at once. */
export function chooseActiveSpeaker(
  before: ActiveSpeakerState,
  levels: ReadonlyMap<string, number>,
  now: number,
): ActiveSpeakerState {
  let loudest: string | null = null
  let level = SPEAKING_LEVEL_THRESHOLD
  // The comparison is strict, so a level exactly at the threshold counts as silence and a tie goes
  // to the uid that comes first in the map.
  for (const [uid, other] of levels) if (other > level) [loudest, level] = [uid, other]

  const lastLoudAt = loudest === null ? before.lastLoudAt : now
  const keep = { ...before, candidate: null, lastLoudAt }
  const handTo = (uid: string | null) => (uid === before.uid ? keep : { ...keep, uid, since: now })
  if (before.uid === null || loudest === before.uid) return handTo(loudest)
  if (loudest === null) return now - lastLoudAt > SPEAKER_SILENCE_RELEASE_MS ? handTo(null) : keep
  if (now - before.since <= SPEAKER_MIN_HOLD_MS) return keep

  const speakerLevel = levels.get(before.uid) ?? 0
  if (speakerLevel <= SPEAKING_LEVEL_THRESHOLD) return handTo(loudest)
  // `keep` has no candidate, so a lead that shrinks to the margin even once makes the dwell start
  // over.
  if (level - speakerLevel <= SPEAKER_SWITCH_MARGIN) return keep
  const candidate = before.candidate?.uid === loudest ? before.candidate : { uid: loudest, since: now }
  return now - candidate.since > SPEAKER_CANDIDATE_DWELL_MS ? handTo(loudest) : { ...keep, candidate }
}
