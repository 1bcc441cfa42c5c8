import { recordOf } from '@protocol/fields'
import { lowerHand } from '@/audience/people/actions/lowerHand'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'

/** Whether this person's hand is up, may go up, and whether they are away. */
export function readOwnStatus({ room, role, entry }: Studio) {
  const { raisedHands, brbParticipants, hostControls } = room.get()
  const isOwn = (mark: unknown) => recordOf(mark).participantId === entry.get().participantId
  return {
    isHandRaised: raisedHands.some(isOwn),
    isBRB: brbParticipants.some(isOwn),
    // People who can present may speak anyway, and the room refuses their hands.
    raiseHandEnabled: hostControls.allowGuestRaiseHand && !role.get().canPresent,
  }
}

/** The same, kept up to date. */
export function useOwnStatus() {
  const studio = useStudio()
  return useLive(studio.room, () => readOwnStatus(studio))
}

/** Raises the own hand, or lowers it. A raised hand can be lowered also after the host has switched hands off. */
export function handleRaiseHand(studio: Studio): void {
  const { isHandRaised, raiseHandEnabled } = readOwnStatus(studio)
  if (!isHandRaised && !raiseHandEnabled) return
  logger.info('[Studio][Status][hand-toggle]', { nextAction: isHandRaised ? 'lower' : 'raise' })
  if (isHandRaised) void lowerHand(studio.room.get(), studio.entry.get().participantId)
  else void studio.room.get().emitHandRaise()
}

/** Marks this person as away, or as back. */
export function handleToggleBRB(studio: Studio): void {
  const nextValue = !readOwnStatus(studio).isBRB
  logger.info('[Studio][Status][brb-toggle]', { nextValue })
  void studio.room.get().emitBRB(nextValue)
}
