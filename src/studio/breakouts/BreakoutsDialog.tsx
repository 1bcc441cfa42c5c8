/*
 * Connects the studio's people, role and breakout host to the shared manager of breakout rooms.
 */
import { BreakoutRoomsManager } from '@/audience/breakouts/manager/BreakoutRoomsManager'
import { useLive } from '@/lib/live/useLive'
import { peopleOf } from '../panels/people/peopleOf'
import type { DialogProps } from '../places/Place'
import { useStudio, useStudioRole } from '../state/useStudio'
import { breakoutCandidatesOf, breakoutHostOf } from './breakoutHostOf'

/** The breakout rooms dialog, for those who run the meeting. */
export default function BreakoutsDialog({ isOpen, onClose }: DialogProps) {
  const studio = useStudio()
  // The role is checked on each render, so losing it closes the dialog even while isOpen is still
  // true.
  const { canManage, isWebinarLike } = useStudioRole()
  // Filtered live, so people who come or go change the list while the dialog is open.
  const participants = useLive(peopleOf(studio).rows, breakoutCandidatesOf)
  return (
    <BreakoutRoomsManager
      isOpen={isOpen && canManage}
      onClose={onClose}
      host={breakoutHostOf(studio)}
      participants={participants}
      hasAudience={isWebinarLike}
    />
  )
}
