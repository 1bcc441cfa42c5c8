import type { EntryGateState } from './lookups/entryGateState'
import type { RoomLookup } from './lookups/lookUpRoom'

/** What the gate shows. */
export type GateStep =
  | { at: 'pending' | 'choice' | 'password' | 'prejoin' | 'waiting-room' | 'signed-out' | 'live' }
  | { at: 'closed'; state: EntryGateState | 'missing' }

interface GateFacts {
  isRecorder: boolean
  isLookupPending: boolean
  /** The person had entered with an account, and is no longer signed in. */
  hasLostSignIn: boolean
  isRoomMissing: boolean
  leadsTo: RoomLookup['to'] | null
  closedBecause: EntryGateState | null
  needsPassword: boolean
  isPrejoinComplete: boolean
  mustWait: boolean
  /** The page has been mounted, and nothing has sent it back since. */
  isInside: boolean
}

/**
 * The first rule that fits decides. A late answer of a lookup can't end a running meeting, because
 * `isInside` comes first.
 */
export function gateStep(facts: GateFacts): GateStep {
  if (facts.isRecorder || facts.isInside) return { at: 'live' }
  if (facts.isLookupPending) return { at: 'pending' }
  // A person who has lost their sign-in would be treated as a stranger by all later rules.
  if (facts.hasLostSignIn) return { at: 'signed-out' }
  if (facts.leadsTo === 'elsewhere') return { at: 'pending' }
  if (facts.isRoomMissing) return { at: 'closed', state: 'missing' }
  if (facts.leadsTo === 'choice') return { at: 'choice' }
  if (facts.closedBecause) return { at: 'closed', state: facts.closedBecause }
  if (facts.needsPassword) return { at: 'password' }
  if (!facts.isPrejoinComplete) return { at: 'prejoin' }
  return { at: facts.mustWait ? 'waiting-room' : 'live' }
}
