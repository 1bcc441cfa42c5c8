/*
 * Asks for a room and a name and tries the door before anybody goes in. The submitted form becomes
 * a seat, and a token is requested for that seat. The answer picks one of three ways: the seat
 * goes to `onEnter`, it goes to `onWait`, or the refusal is shown above the button. The token
 * itself is not handed on; here it only decides the way.
 */
import { DoorOpen } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Card, CardContent, CardDescription, CardHeader, CardTitle } from '@/components/ui/Card'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { Spinner } from '@/components/ui/Spinner'
import { fetchRtcToken } from '../credentials/tokens/fetchRtcToken'
import { type LabSeat, takeLabSeat } from './labSeat'

/**
 * With `hostName` null the card greets a guest; otherwise the name also fills the name field
 * unless the address gives one.
 */
interface LabDoorProps {
  /** Who is signed in; the owner of the room runs it. */
  hostName: string | null
  onEnter: (seat: LabSeat) => void
  /** Somebody has to open first. */
  onWait: (seat: LabSeat) => void
}

/**
 * Codes that lead to `onWait` instead of an error text. The element type includes null so that
 * `includes` accepts a code that may be null.
 */
const WAITS: readonly (string | null)[] = ['ROOM_NOT_STARTED', 'WAITING_ROOM_REQUIRED', 'MEETING_LOCKED']

/** Where to go and as whom. The address can say it, too: `/__room?room=demo&name=Ben`. */
export function LabDoor({ hostName, onEnter, onWait }: LabDoorProps) {
  const [refusal, setRefusal] = useState('')
  const [isAsking, setIsAsking] = useState(false)
  // Used for default values only, so what a person types is not overwritten when the component
  // renders again.
  const asked = new URLSearchParams(window.location.search)

  const enter = async (event: FormEvent<HTMLFormElement>) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Read before the first `await`, because `currentTarget` is only set while the event is being
    // handled.
    const fields = new FormData(event.currentTarget)
    const textOf = (name: string) => String(fields.get(name) as string | null).trim()
    const seat = takeLabSeat(textOf('room'), textOf('name'))
    setIsAsking(true)
    const { participantId, agoraUid } = seat
    // The ids come from the same seat that is passed on below, so the door is asked about exactly
    // the participant who then enters or waits.
    const answer = await fetchRtcToken(seat.meetingId, agoraUid, { participantId, freshRoomEntry: true })
    setIsAsking(false)
    // The token is looked at first; a code matters only when there is none.
    if (answer.token) onEnter(seat)
    else if (WAITS.includes(answer.code)) onWait(seat)
    else setRefusal(answer.err ?? '')
  }

  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <Card className="w-full max-w-sm">
        <CardHeader>
          <CardTitle headingTag="h1" className="text-xl">
            Live room
          </CardTitle>
          <CardDescription>
            {hostName
              ? `You are signed in as ${hostName} and run the rooms of this account.`
              : 'You come as a guest. Sign in first to run the room.'}
          </CardDescription>
        </CardHeader>
        <CardContent>
          <form onSubmit={(event) => void enter(event)} className="flex flex-col gap-4">
            <div className="flex flex-col gap-2">
              <Label htmlFor="room">Room</Label>
              <Input id="room" name="room" required defaultValue={asked.get('room') ?? 'demo'} />
            </div>
            <div className="flex flex-col gap-2">
              <Label htmlFor="name">Your name</Label>
              <Input id="name" name="name" required defaultValue={asked.get('name') ?? hostName ?? ''} />
            </div>
            {refusal && <Alert>{refusal}</Alert>}
            <Button type="submit" disabled={isAsking}>
              {isAsking ? <Spinner /> : <DoorOpen aria-hidden />}
              Enter
            </Button>
          </form>
        </CardContent>
      </Card>
    </main>
  )
}
