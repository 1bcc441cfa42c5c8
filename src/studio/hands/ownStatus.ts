import { recordOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { showToast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'

/** Whether this person's hand is up, may go up, and whether they are away. */
export function readOwnStatus({ room, role, entry }: Studio) {
  const { raisedHands, brbParticipants, hostControls } = room.get()
  const isOwn = (mark: unknown) => recordOf(mark).participantId === entry.get().participantId
  return {
    isHandRaised: raisedHands.some(isOwn),
    isBRB: brbParticipants.some(isOwn),
    // Those who present have the floor already; the room takes no hand from them.
    raiseHandEnabled: hostControls.allowGuestRaiseHand && !role.get().canPresent,
  }
}

/** The same, kept up to date. */
export function useOwnStatus() {
  const studio = useStudio()
  return useLive(studio.room, () => readOwnStatus(studio))
}

/** Lowers somebody's hand, and says so when the room did not. */
async function handleLowerHand({ room }: Studio, participantId: string): Promise<void> {
  const { ok, duplicate, error } = await room.get().emitHandLower(participantId)
  if (ok || duplicate) return
  showToast({
    title: translate('Could not lower the hand'),
    description: error || translate('Press again.'),
    variant: 'destructive',
  })
}

/** Raises the own hand, or lowers it. A raised hand can be lowered also after the host has switched hands off. */
export function handleRaiseHand(studio: Studio): void {
  const { isHandRaised, raiseHandEnabled } = readOwnStatus(studio)
  if (!isHandRaised && !raiseHandEnabled) return
  logger.info('[Studio][Status][hand-toggle]', { nextAction: isHandRaised ? 'lower' : 'raise' })
  if (isHandRaised) void handleLowerHand(studio, studio.entry.get().participantId)
  else void studio.room.get().emitHandRaise()
}

/** Marks this person as away, or as back. */
export function handleToggleBRB(studio: Studio): void {
  const nextValue = !readOwnStatus(studio).isBRB
  logger.info('[Studio][Status][brb-toggle]', { nextValue })
  void studio.room.get().emitBRB(nextValue)
}
