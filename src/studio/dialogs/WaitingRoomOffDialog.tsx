import { DoorOpen } from 'lucide-react'
import { isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../places/Place'
import { setWaitingRoom } from '../session/admission/admission'
import { useStudio } from '../state/useStudio'
import { QuestionDialog } from './QuestionDialog'

function describe(t: Translate, waiting: number, held: number) {
  const entering = Math.max(0, waiting - held)
  const staying = Math.min(held, waiting)
  const sentences = [
    entering === 1 && t('1 waiting guest will enter now.'),
    entering > 1 && t('{count} waiting guests will enter now.', { count: entering }),
    staying === 1 && t('1 guest held for your approval will stay in the waiting room.'),
    staying > 1 &&
      t('{count} guests held for your approval will stay in the waiting room.', { count: staying }),
    t('New guests will join directly without being admitted for this session.'),
  ]
  return { letsAllIn: entering > 0 && staying === 0, body: sentences.filter(Boolean).join(' ') }
}

/** Asks before the waiting room is switched off while guests wait in it. */
export default function WaitingRoomOffDialog(dialog: DialogProps) {
  const t = useTranslation()
  const studio = useStudio()
  const guests = useLive(studio.waitingRoom.store, ({ waitingParticipants }) =>
    waitingParticipants.filter(isWaitingGuestPending),
  )
  const { letsAllIn, body } = describe(
    t,
    guests.length,
    guests.filter((guest) => guest.requiresHostDecision).length,
  )
  return (
    <QuestionDialog
      {...dialog}
      icon={DoorOpen}
      title={letsAllIn ? t('Let everyone in and turn the lobby off?') : t('Turn the waiting room off?')}
      cancelLabel={t('Keep lobby on')}
      confirmLabel={letsAllIn ? t('Let everyone in') : t('Turn waiting room off')}
      onConfirm={() => void setWaitingRoom(studio, false)}
    >
      {body}
    </QuestionDialog>
  )
}
