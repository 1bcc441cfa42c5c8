/*
 * Lists the guests who wait before a lab room and lets the person who runs it admit, deny or
 * answer each of them. The panel reads the room's ids from the meeting state, opens a single host
 * connection with them and passes that to each row. A row starts its actions on the shared
 * connection and gives the resulting call to `showPress` under a label with the guest's name. New
 * guests and messages come back through the hook's state, which redraws the rows.
 */
import { Check, SendHorizontal, X } from 'lucide-react'
import type { FormEvent } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { LabPanel } from '@/realtime/room/lab/LabPanel'
import type { ShowPress } from '@/realtime/room/lab/usePressLog'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { useWaitingRoomHost, type WaitingRoomHostValue } from '../host/useWaitingRoomHost'
import { getWaitingEntryId, isWaitingGuestPending, type WaitingRoomEntry } from '../host/waitingList'

interface GuestProps {
  guest: WaitingRoomEntry
  host: WaitingRoomHostValue
  showPress: ShowPress
}

function Guest({ guest, host, showPress }: GuestProps) {
  const { odName: name } = guest
  const id = getWaitingEntryId(guest)
  // A guest already on the way in can't be admitted a second time, so that button is disabled,
  // while the one for denying stays usable.
  const isPending = isWaitingGuestPending(guest)
  // A guest without any talk has no entry in the record, hence the empty list.
  const messages = host.chatsByParticipant[id] ?? []

  const answer = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    // The form is kept in a variable and its words are read before `reset` empties the field. The
    // reset does not wait for the send to finish.
    const form = event.currentTarget
    const words = String(new FormData(form).get('answer') as string | null)
    showPress(`Answer ${name}`, host.sendMessage(id, words))
    form.reset()
  }
  return (
    <li className="flex flex-col gap-2 px-4 py-3">
      <span className="flex items-center gap-1">
        <span className="min-w-0 flex-1 truncate text-sm font-medium">{name}</span>
        {!isPending && <span className="text-xs text-muted-foreground">on the way in</span>}
        <Button
          variant="ghost"
          size="icon"
          disabled={!isPending}
          aria-label={`Admit ${name}`}
          onClick={() => showPress(`Admit ${name}`, host.admitParticipant(id))}
        >
          <Check aria-hidden />
        </Button>
        <Button
          variant="ghost"
          size="icon"
          aria-label={`Deny ${name}`}
          onClick={() =>
            showPress(`Deny ${name}`, host.denyParticipant(id, 'We are full today. Please come tomorrow.'))
          }
        >
          <X aria-hidden />
        </Button>
      </span>
      {messages.map((message) => (
        <p key={message.id} className="text-sm wrap-anywhere text-muted-foreground">
          {message.senderName}: {message.message}
        </p>
      ))}
      <form onSubmit={answer} className="flex gap-2">
        <Input name="answer" aria-label={`Write to ${name}`} placeholder="Answer" autoComplete="off" />
        <Button type="submit" variant="outline" size="icon" aria-label={`Send to ${name}`}>
          <SendHorizontal aria-hidden />
        </Button>
      </form>
    </li>
  )
}

/** Who waits before the room, for those who run it. */
export default function LabWaitingGuests({ showPress }: { showPress: ShowPress }) {
  // Ids that are still missing become empty strings. With an empty meeting id the hook below does
  // not enter the waiting room, so the panel can render before the room is known.
  const { meetingId, hostId } = useMeetingState((room) => ({
    meetingId: room.meetingId ?? '',
    hostId: room.participantId ?? '',
  }))
  const host = useWaitingRoomHost({ meetingId, hostId, arrivalSoundEnabled: true })
  // An empty list has two meanings, which `hasReceivedList` separates: before the first list
  // arrives the panel says it is still asking, afterwards that nobody waits.
  const { waitingParticipants, hasReceivedList } = host
  return (
    <LabPanel title="Waiting room" aside={<Badge variant="secondary">{waitingParticipants.length}</Badge>}>
      {waitingParticipants.length === 0 && (
        <p className="p-4 text-sm text-muted-foreground">
          {hasReceivedList ? 'Nobody waits.' : 'Asking who waits…'}
        </p>
      )}
      <ul className="min-h-0 flex-1 divide-y overflow-y-auto">
        {waitingParticipants.map((guest) => (
          <Guest key={getWaitingEntryId(guest)} guest={guest} host={host} showPress={showPress} />
        ))}
      </ul>
    </LabPanel>
  )
}
