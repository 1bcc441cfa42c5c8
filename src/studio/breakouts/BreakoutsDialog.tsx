import { BreakoutHost } from '@/audience/breakouts/BreakoutHost'
import { BreakoutRoomsManager } from '@/audience/breakouts/manager/BreakoutRoomsManager'
import type { PeopleListRow } from '@/audience/people/roster/PeopleListRow'
import { useLive } from '@/lib/live/useLive'
import { peopleOf } from '../panels/people/peopleOf'
import type { DialogProps } from '../places/Place'
import { studioPart } from '../state/studioPart'
import { useStudio, useStudioRole } from '../state/useStudio'
import { breakoutsOf } from './breakoutsOf'

const hostOf = studioPart((studio) => new BreakoutHost(breakoutsOf(studio)))

/** The host stays in the main room and visits; those who only watch the broadcast have no seat to move. */
const candidatesOf = (rows: readonly PeopleListRow[]) =>
  rows
    .filter(({ isLocal, isWebinarViewer, agoraUid }) => agoraUid && !isLocal && !isWebinarViewer)
    .map(({ agoraUid, name, role, category }) => ({ odId: agoraUid, name, role, tag: category ?? '' }))

/** The breakout rooms dialog, for those who run the meeting. */
export default function BreakoutsDialog({ isOpen, onClose }: DialogProps) {
  const studio = useStudio()
  const { canManage } = useStudioRole()
  const participants = useLive(peopleOf(studio).rows, candidatesOf)
  return (
    <BreakoutRoomsManager
      isOpen={isOpen && canManage}
      onClose={onClose}
      host={hostOf(studio)}
      participants={participants}
    />
  )
}
