import type { EntryGateState } from './lookups/entryGateState'
import type { RoomLookup } from './lookups/lookUpRoom'

/** What the gate shows. */
export type GateStep =
  | { at: 'pending' | 'choice' | 'password' | 'prejoin' | 'waiting-room' | 'signed-out' | 'live' }
  | { at: 'closed'; state: EntryGateState | 'missing' }

export interface GateFacts {
  isRecorder: boolean
  isLookupPending: boolean
  /** Somebody who had entered with their account comes back without it. */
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

/** The first rule that fits wins. No late answer of a lookup takes somebody out of a running meeting. */
export function gateStep(facts: GateFacts): GateStep {
  if (facts.isRecorder || facts.isInside) return { at: 'live' }
  if (facts.isLookupPending) return { at: 'pending' }
  // All that follows is true for a stranger only.
  if (facts.hasLostSignIn) return { at: 'signed-out' }
  if (facts.leadsTo === 'elsewhere') return { at: 'pending' }
  if (facts.isRoomMissing) return { at: 'closed', state: 'missing' }
  if (facts.leadsTo === 'choice') return { at: 'choice' }
  if (facts.closedBecause) return { at: 'closed', state: facts.closedBecause }
  if (facts.needsPassword) return { at: 'password' }
  if (!facts.isPrejoinComplete) return { at: 'prejoin' }
  return { at: facts.mustWait ? 'waiting-room' : 'live' }
}
