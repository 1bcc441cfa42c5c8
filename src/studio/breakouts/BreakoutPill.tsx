/*
 * Combines the breakout state, the room and the role into a countdown with at most two extras
 * beside it: the calls for help, and either a way out or a request for help. Visiting a room and
 * having a seat in one are separate states with separate ways of leaving. Without an active
 * breakout it shows nothing.
 */
import { Hand, LogOut } from 'lucide-react'
import { BreakoutCountdownBanner } from '@/audience/breakouts/banners/BreakoutCountdownBanner'
import { BreakoutHelpRequest } from '@/audience/breakouts/banners/BreakoutHelpRequest'
import { describeHelpCount } from '@/audience/breakouts/describeHelpCount'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useStudio, useStudioRole } from '../state/useStudio'
import { breakoutsOf } from './breakoutsOf'

/**
 * The countdown under the top bar. Beside it, people in a room ask for help, or go back to the main
 * room if no host is there to hear them. Hosts and co-hosts see the calls, and can always go back.
 */
export default function BreakoutPill() {
  const t = useTranslation()
  const studio = useStudio()
  const breakouts = breakoutsOf(studio)
  const { controlsStage, canManage } = useStudioRole()
  const active = useLive(breakouts.active)
  const isVisiting = useLive(breakouts.hostCurrentRoom) !== null
  const seatRoomId = useLive(studio.room, ({ breakoutChannel }) => breakoutChannel?.roomId)
  // Null alone means that no host is there.
  const hasHost = useLive(studio.room, ({ currentHostId }) => currentHostId !== null)
  if (!active) return null
  // Somebody with a seat and a host present gets no way out here, and so is offered the help
  // request instead.
  const mayLeaveSeat = seatRoomId && (canManage || !hasHost)
  const leaveSeat = mayLeaveSeat ? () => void breakouts.handleReturnToMainRoom() : null
  // A visit comes first: a host who visits a room leaves that visit, even if a seat is set as
  // well.
  const leave = isVisiting ? breakouts.handleLeaveBreakoutRoom : leaveSeat
  // Zero for people who can't manage, which hides the button with the calls from them.
  const calls = canManage ? active.helpRequests.length : 0
  return (
    <BreakoutCountdownBanner
      isActive={controlsStage || !active.countdownIsNextRoom}
      endsAt={active.countdownEndsAt}
      label={active.countdownRoomName}
      notifyBeforeMinutes={active.notifyBeforeEnd ? active.notifyMinutes : 0}
    >
      {(calls > 0 || isVisiting || seatRoomId) && (
        <>
          {calls > 0 && (
            <Button
              variant="ghost"
              size="sm"
              className="min-w-0 shrink text-sm text-stage-warning"
              onClick={() => studio.panels.openDialog('breakouts')}
            >
              <Hand aria-hidden className="hv-waving-hand" />
              <span className="truncate">{describeHelpCount(t, calls)}</span>
            </Button>
          )}
          {leave && (
            <Button variant="ghost" size="sm" className="text-sm" onClick={leave}>
              <LogOut aria-hidden />
              {t('Leave Room')}
            </Button>
          )}
          {seatRoomId && !leave && <BreakoutHelpRequest room={studio.room} roomId={seatRoomId} />}
        </>
      )}
    </BreakoutCountdownBanner>
  )
}
