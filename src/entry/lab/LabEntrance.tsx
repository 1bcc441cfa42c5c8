/*
 * Asks a visitor for a name and takes them through the room's door. The link comes from the
 * address's query, and the name field starts with what an earlier visit or the registration knows.
 * Submitting hands both to passLabDoor, which may wait a long time and reports each wait back into
 * the notice under the field. A seat goes up through onEnter, and a refusal becomes an exit page
 * address that replaces this one.
 */
import { DoorOpen } from 'lucide-react'
import { useEffect, useRef, useState, type FormEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card, CardContent, CardHeader, CardTitle } from '@/components/ui/Card'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { createStillWanted } from '@/lib/async/stillWanted'
import { API_BASE_URL } from '@/lib/settings/appParams'
import type { MediaTokenRefusal } from '@/realtime/room/credentials/tokens/MediaTokenResult'
import type { LabSeat } from '@/entry/lab/labSeat'
import { getRejoinName } from '../links/exit/rejoinMemory'
import { DOOR_REFUSAL_PREFIX, doorRefusalScreen } from '../links/refusals/refusalScreens'
import { buildSeatInUseExitUrl } from '../links/registration/seatInUseExitUrl'
import { useRegistrationLinkName } from '../links/registration/useRegistrationLink'
import { passLabDoor, readLabLink } from './passLabDoor'

/**
 * Packs a refusal into the exit page's reason. PARTICIPANT_BANNED becomes "door-banned", which
 * parseDoorRefusalReason can take apart again. A seat in use gets no reason from here, because
 * doorRefusalScreen has no screen for it and would answer "not-let-in".
 */
function exitUrlFor({ code, registrationRefusal }: MediaTokenRefusal): string {
  const isSeatInUse = code === 'REGISTRATION_SEAT_IN_USE'
  const screen = doorRefusalScreen(code, registrationRefusal)
  return buildSeatInUseExitUrl(isSeatInUse ? {} : { reason: DOOR_REFUSAL_PREFIX + screen })
}

/** Asks for the name, which a personal link and an earlier visit know already. */
export function LabEntrance({ onEnter }: { onEnter: (seat: LabSeat) => void }) {
  const location = useLocation()
  const navigate = useNavigate()
  const link = readLabLink(location.search)
  const { room: roomId, webinarId, registrationToken: token } = link
  const registeredName = useRegistrationLinkName({ apiBase: API_BASE_URL, roomId, webinarId, token })
  // An unknown or expired rejoin name is an empty string, so || is needed to fall through to the
  // registered name.
  const ownName = getRejoinName(location) || registeredName
  // Empty means that nobody is waiting. Any other text is shown as the notice and also disables
  // the button, so a waiting visitor can't submit twice.
  const [waitsFor, setWaitsFor] = useState('')
  const attempts = useRef(createStillWanted())
  // The cleanup ends the running attempt when the entrance goes away, or passLabDoor could keep
  // polling for a page that is gone.
  useEffect(() => attempts.current.end, [])

  const enter = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    // Read before the first await, since currentTarget is null once the event has been dispatched.
    const name = String(new FormData(event.currentTarget).get('name') as string | null).trim()
    const signal = attempts.current.begin()
    const answer = await passLabDoor(link, { name, signal, onWait: setWaitsFor })
    // Only a refusal has a code, so this tells the two answers apart. Replacing the entry keeps
    // the back button from leading to the entrance again.
    if ('code' in answer) return navigate(exitUrlFor(answer), { replace: true })
    onEnter(answer)
  }

  // The input takes defaultValue only when it mounts. Its key changes when the registered name
  // arrives later, which mounts it anew with that name.
  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <Card className="w-full max-w-sm">
        <CardHeader>
          <CardTitle headingTag="h1" className="text-xl">
            Join the event
          </CardTitle>
        </CardHeader>
        <CardContent>
          <form onSubmit={(event) => void enter(event)} className="flex flex-col gap-4">
            <div className="flex flex-col gap-2">
              <Label htmlFor="name">Your name</Label>
              <Input key={ownName} id="name" name="name" required defaultValue={ownName} />
            </div>
            {waitsFor && <Alert severity="info">{waitsFor} You will get in by yourself.</Alert>}
            <Button type="submit" disabled={waitsFor !== ''}>
              <DoorOpen aria-hidden />
              Join
            </Button>
          </form>
        </CardContent>
      </Card>
    </main>
  )
}
