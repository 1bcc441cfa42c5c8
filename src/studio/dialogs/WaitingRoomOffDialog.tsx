/*
 * Splits the pending guests into those who will enter and those held for a host's decision, words
 * the question to match and carries it out on confirmation. The text and the action share one list
 * of entering guests, so the number shown is the number let in. Guests and lock are read live, so
 * the wording changes while the dialog is open.
 */
import { DoorOpen } from 'lucide-react'
import { getWaitingEntryId, isWaitingGuestPending } from '@/entry/waiting-room/host/waitingList'
import { useTranslation, type Translate } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../places/Place'
import { setWaitingRoom } from '../session/admission/admission'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'
import { QuestionDialog } from './QuestionDialog'

/**
 * Counts of zero leave false in the list, which the filter drops. With 1 entering, 2 staying and a
 * locked meeting, the text has three sentences: one guest enters, two stay, nobody else can join.
 */
function describe(t: Translate, entering: number, staying: number, isLocked: boolean) {
  const sentences = [
    entering === 1 && t('1 waiting guest will enter now.'),
    entering > 1 && t('{count} waiting guests will enter now.', { count: entering }),
    staying === 1 && t('1 guest held for your approval will stay in the waiting room.'),
    staying > 1 &&
      t('{count} guests held for your approval will stay in the waiting room.', { count: staying }),
    isLocked
      ? t('The meeting is locked, so nobody else can join.')
      : t('New guests will join directly without being admitted for this session.'),
  ]
  // Needs at least one guest to enter, so an empty waiting room gets the plain question about
  // turning it off.
  return { letsAllIn: entering > 0 && staying === 0, body: sentences.filter(Boolean).join(' ') }
}

/** A locked door stays shut for people who wait, unless a host lets them in. */
async function turnOff(studio: Studio, entering: readonly string[]) {
  // The lock is read at the moment of the click, while the ids come from the last render. With an
  // open door, or with nobody to let in, the switch below is enough.
  if (studio.room.get().hostControls.meetingLocked && entering.length > 0)
    await studio.waitingRoom.admitAll(entering)
  // Comes after the admission has been answered; if admitAll rejects, the waiting room is not
  // switched off.
  await setWaitingRoom(studio, false)
}

/** Asks before the waiting room is switched off while guests wait in it. */
export default function WaitingRoomOffDialog(dialog: DialogProps) {
  const t = useTranslation()
  const studio = useStudio()
  const guests = useLive(studio.waitingRoom.store, ({ waitingParticipants }) =>
    waitingParticipants.filter(isWaitingGuestPending),
  )
  const isLocked = useLive(studio.room, ({ hostControls }) => hostControls.meetingLocked)
  // Guests held for a decision are kept out of this list and so are not admitted along with the
  // others.
  const entering = guests.filter((guest) => !guest.requiresHostDecision).map(getWaitingEntryId)
  const staying = guests.length - entering.length
  const { letsAllIn, body } = describe(t, entering.length, staying, isLocked)
  return (
    <QuestionDialog
      {...dialog}
      icon={DoorOpen}
      title={letsAllIn ? t('Let everyone in and turn the lobby off?') : t('Turn the waiting room off?')}
      cancelLabel={t('Keep lobby on')}
      confirmLabel={letsAllIn ? t('Let everyone in') : t('Turn waiting room off')}
      onConfirm={() => void turnOff(studio, entering)}
    >
      {body}
    </QuestionDialog>
  )
}
