/*
 * Shows the people in a room, lets a manager start the webinar and leads everybody to the exit
 * page. LabAudience turns the seat, the account and the address into a room connection, and Room
 * reads the shared state of that connection through selectors. Room therefore works only inside
 * the provider. Leaving by the button and being put out by the room take the same path through
 * leave.
 */
import { LogOut, Radio } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { Card, CardContent, CardHeader, CardTitle } from '@/components/ui/Card'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { LabSeat } from '@/entry/lab/labSeat'
import { useIsManager } from '@/entry/lab/useIsManager'
import { MeetingStateProvider } from '@/realtime/room/MeetingStateProvider'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { buildExitPageUrl } from '../links/exit/exitPageUrl'
import { rememberMeetingJoin } from '../links/exit/rejoinMemory'
import { readLabLink } from './passLabDoor'

/** Why the room is over for this page, as the exit page calls it; null while it goes on. */
function readEnd({ forceDisconnectDetails, isMeetingEnded }: MeetingStateValue): string | null {
  // A forced disconnect wins over the end of the meeting, since it says more precisely why this
  // page is out.
  const reason = forceDisconnectDetails?.reason
  if (reason) return reason === 'joined-from-another-device' ? 'opened-elsewhere' : reason
  return isMeetingEnded ? 'ended' : null
}

function Room({ name }: { name: string }) {
  const location = useLocation()
  const navigate = useNavigate()
  const end = useMeetingState(readEnd)
  const roomKey = useMeetingState(({ meetingId }) => meetingId)
  const sessionId = useMeetingState(({ liveSessionId }) => liveSessionId)
  // Undefined until a snapshot exists; the list is then empty. The keys are user ids, so two
  // people with the same name stay apart.
  const participants = useMeetingState(({ snapshot }) => snapshot?.participants)
  const people = Object.entries(participants ?? {}).toSorted(([, one], [, other]) =>
    one.name.localeCompare(other.name),
  )
  // False as well while no snapshot has arrived, so the start button can't show before the kind of
  // session is known.
  const isBeforeBroadcast = useMeetingState(
    ({ snapshot }) => snapshot?.sessionType === 'webinar' && !snapshot.webinarLaunchedAt,
  )
  const start = useMeetingState(({ emitSessionUpdate }) => emitSessionUpdate)
  const isManager = useIsManager()

  // The button passes no reason; the effect below passes the one from readEnd.
  const leave = (reason?: string) => {
    // Comes before the navigation, while the address is still that of the room, so that the stored
    // join points back here.
    rememberMeetingJoin({ ...location, roomKey, name })
    const facts = {
      ...location,
      reason,
      roomKey,
      sessionId,
      roomDocumentId: readLabLink(location.search).room,
    }
    // Replaces the room in the history, so the Back button doesn't lead straight into it again.
    void navigate(buildExitPageUrl(facts), { replace: true })
  }
  // Lets the effect use the latest address, room and name while it depends on the end alone. As
  // plain dependencies, these would run it again, and lead to the exit again, whenever one of them
  // changed.
  const followEnd = useEffectEvent(leave)
  useEffect(() => {
    if (end !== null) followEnd(end)
  }, [end])

  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <Card className="w-full max-w-sm">
        <CardHeader>
          <CardTitle headingTag="h1" className="text-xl">
            {isBeforeBroadcast ? 'Backstage' : 'You are in'}
          </CardTitle>
        </CardHeader>
        <CardContent className="flex flex-col gap-4">
          <ul aria-label="People" className="divide-y rounded-lg border">
            {people.map(([uid, person]) => (
              <li key={uid} className="truncate px-4 py-3 text-sm">
                {person.name}
              </li>
            ))}
          </ul>
          <div className="flex gap-2">
            {isManager && isBeforeBroadcast && (
              <Button onClick={() => void start({ webinarStarted: true })}>
                <Radio aria-hidden />
                Start the webinar
              </Button>
            )}
            <Button variant="outline" onClick={() => leave()}>
              <LogOut aria-hidden />
              Leave
            </Button>
          </div>
        </CardContent>
      </Card>
    </main>
  )
}

/** The people of an event, and the way out. */
export function LabAudience({ seat: { name, ...ids } }: { seat: LabSeat }) {
  const { user } = useAuth()
  // The webinar and the registration token come from the address, not from the seat, so the link
  // must keep its query while the room is open.
  const { webinarId, registrationToken } = readLabLink(useLocation().search)
  return (
    <MeetingStateProvider
      {...ids}
      participantName={name}
      accountUserId={getUserId(user) || null}
      isHost={!!user}
      registrationToken={registrationToken}
      scheduledMeetingId={webinarId}
    >
      <Room name={name} />
    </MeetingStateProvider>
  )
}
