import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { ActionOutcome } from './participantActions'

/** Lowers somebody's hand, or the own one, and says so when the room did not. */
export async function lowerHand(
  { emitHandLower }: Pick<MeetingStateValue, 'emitHandLower'>,
  participantId: string,
): Promise<ActionOutcome> {
  const outcome = await emitHandLower(participantId)
  if (!outcome.ok && !outcome.duplicate)
    toast.error(translate('Could not lower the hand'), {
      description: outcome.error || translate('Press again.'),
    })
  return outcome
}
