/*
 * Shows which room this is and how the link to it stands, with buttons to open a second window, to
 * drop the link for a while and to leave. The badge is worked out from the meeting state by
 * `describeLink`. Leaving is left to the parent through `onLeave`, while the link is cut right
 * here on the room's socket.
 */
import { AppWindow, LogOut, Unplug } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import type { MeetingStateValue } from '../client/MeetingStateValue'
import { useMeetingState } from '../useMeetingState'

/**
 * The button's text says "5 s", so the two have to change together.
 */
const CUT_MS = 5_000
/** On a phone only the icons are seen. */
const LABEL = 'sr-only sm:not-sr-only'

/**
 * The order decides: a confirmed join hides the other flags, and a service that is down hides a
 * reconnect. "Joining" is what remains when no flag is set. `as const` keeps the variants as
 * literals.
 */
function describeLink({ isRoomJoinConfirmed, isReconnecting, roomServiceUnavailable }: MeetingStateValue) {
  if (isRoomJoinConfirmed) return { text: 'In the room', variant: 'success' } as const
  if (roomServiceUnavailable) return { text: 'Room service is down', variant: 'destructive' } as const
  return isReconnecting
    ? ({ text: 'Coming back', variant: 'warning' } as const)
    : ({ text: 'Joining', variant: 'secondary' } as const)
}

export function LabHeader({ onLeave }: { onLeave: () => void }) {
  const { text, variant } = useMeetingState(describeLink)
  const room = useMeetingState(({ meetingId, snapshot, socket }) => ({
    meetingId,
    socket,
    sessionName: snapshot?.sessionName,
  }))
  // The timer keeps the `room` of the render in which the button was pressed, so it reconnects the
  // same socket that it cut.
  const cutLink = () => {
    room.socket?.disconnect()
    setTimeout(() => room.socket?.connect(), CUT_MS)
  }
  return (
    <header className="flex items-center gap-3 border-b bg-sidebar px-4 py-3 sm:px-6">
      <h1 className="min-w-0 truncate text-base font-semibold tracking-tight">
        {room.sessionName || room.meetingId}
      </h1>
      <Badge variant={variant} role="status">
        {text}
      </Badge>
      <div className="ml-auto flex gap-2">
        <Button asChild variant="outline" size="sm">
          <a href={`/__room?room=${room.meetingId}`} target="_blank" rel="noreferrer">
            <AppWindow aria-hidden />
            <span className={LABEL}>Another window</span>
          </a>
        </Button>
        <Button variant="outline" size="sm" onClick={cutLink}>
          <Unplug aria-hidden />
          <span className={LABEL}>Lose the link for 5 s</span>
        </Button>
        <Button variant="outline" size="sm" onClick={onLeave}>
          <LogOut aria-hidden />
          <span className={LABEL}>Leave</span>
        </Button>
      </div>
    </header>
  )
}
