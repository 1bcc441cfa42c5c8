/*
 * Lists the people from the room's snapshot, sorted by name, with role, raised hand, connection
 * and microphone. A row compares its person with the meeting state to find out whether it is the
 * viewer and whether the hand is up. A manager gets a menu on the rows of other people, and what
 * is chosen there is sent through the room and handed to `showPress` with its promise.
 */
import { EllipsisVertical, Hand, Mic, MicOff, WifiOff } from 'lucide-react'
import type { RoomParticipant } from '@protocol/room/records'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { useMeetingState } from '../useMeetingState'
import { LabPanel } from './LabPanel'
import { useIsManager } from './useIsManager'
import type { ShowPress } from './usePressLog'

/**
 * A role that is not listed here gets no line under the name. The wide key type allows a lookup
 * with any role string.
 */
const ROLE_NAMES: Readonly<Record<string, string>> = {
  owner: 'Host',
  admin: 'Co-host',
  presenter: 'Presenter',
}

/**
 * Takes the first character of the first two words: "ann lee ray" becomes "AL". `Array.from`
 * splits by code points, so an emoji at the start of a word is not cut in half.
 */
const initialsOf = (name: string) =>
  name
    .split(/\s+/)
    .map((word) => Array.from(word)[0] ?? '')
    .slice(0, 2)
    .join('')
    .toUpperCase()

interface PersonProps {
  person: RoomParticipant
  showPress: ShowPress
}

/**
 * Each item starts its action at once and gives the running promise to `showPress`, which logs the
 * press under the given text. Nothing here changes the list; a row changes when the snapshot does.
 */
function PersonMenu({ person: { participantId, agoraUid, name, role }, showPress }: PersonProps) {
  const actions = useMeetingState((room) => ({
    mute: room.emitForceMute,
    setCohost: room.emitCohostSet,
    transfer: room.emitHostTransfer,
    spotlight: room.emitSpotlight,
    remove: room.emitKickParticipant,
  }))
  // Every action addresses a person by `participantId`, so without one there is no menu. The
  // return stands below the hook because hooks must run on every render.
  if (!participantId) return null
  // The co-host item is a toggle: for an 'admin' it sends false and reads "Make an attendee", for
  // any other role it sends true.
  const isCohost = role === 'admin'
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label={`Actions for ${name}`}>
          <EllipsisVertical aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => showPress(`Mute ${name}`, actions.mute(participantId, agoraUid))}>
          Mute
        </DropdownMenuItem>
        <DropdownMenuItem
          onSelect={() => showPress(`Spotlight ${name}`, actions.spotlight(participantId, name, 'spotlight'))}
        >
          Spotlight
        </DropdownMenuItem>
        <DropdownMenuItem
          onSelect={() => showPress(`Co-host ${name}`, actions.setCohost(participantId, !isCohost))}
        >
          {isCohost ? 'Make an attendee' : 'Make a co-host'}
        </DropdownMenuItem>
        <DropdownMenuItem
          onSelect={() => showPress(`Hand over to ${name}`, actions.transfer(participantId, agoraUid))}
        >
          Hand the meeting over
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem
          variant="destructive"
          onSelect={() => showPress(`Remove ${name}`, actions.remove(participantId, agoraUid))}
        >
          Remove from the room
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function PersonRow({ person, showPress }: PersonProps) {
  const { participantId, name, role, micMuted, connectionState } = person
  const isOwn = useMeetingState((room) => room.participantId === participantId)
  // Hands are kept in a list of their own, not on the person, so they are matched by
  // `participantId`.
  const hasHand = useMeetingState(({ raisedHands }) =>
    raisedHands.some((hand) => hand.participantId === participantId),
  )
  const isManager = useIsManager()
  // Only 'disconnected' counts as away; any other state, or none, is drawn as present.
  const isAway = connectionState === 'disconnected'
  // A missing role is looked up as an empty key, which has no entry, so `roleName` is undefined
  // and the line is left out.
  const roleName = ROLE_NAMES[role ?? '']
  return (
    <li className="flex min-h-14 items-center gap-3 px-4 py-2">
      <ProfilePhoto
        src={person.avatar}
        fallback={initialsOf(name)}
        className={isAway ? 'opacity-50' : undefined}
      />
      <div className="min-w-0 flex-1">
        <p className="truncate text-sm font-medium">
          {name}
          {isOwn && <span className="font-normal text-muted-foreground"> (you)</span>}
        </p>
        {roleName && <p className="text-xs text-muted-foreground">{roleName}</p>}
      </div>
      {hasHand && <Hand aria-label="Hand raised" className="size-4 shrink-0 text-warning" />}
      {isAway && <WifiOff aria-label="Connection lost" className="size-4 shrink-0 text-destructive" />}
      {micMuted ? (
        <MicOff aria-label="Muted" className="size-4 shrink-0 text-muted-foreground" />
      ) : (
        <Mic aria-label="Live" className="size-4 shrink-0 text-success" />
      )}
      {isManager && !isOwn && <PersonMenu person={person} showPress={showPress} />}
    </li>
  )
}

export function LabPeople({ showPress }: { showPress: ShowPress }) {
  // Undefined until there is a snapshot; the list is then empty and the badge shows 0.
  const participants = useMeetingState(({ snapshot }) => snapshot?.participants)
  // Sorting happens outside the selector, on the new array from `Object.entries`, so the shared
  // snapshot keeps its order. The record's key serves as the React key because a person may lack a
  // `participantId`.
  const people = Object.entries(participants ?? {}).toSorted(([, one], [, other]) =>
    one.name.localeCompare(other.name),
  )
  return (
    <LabPanel title="People" aside={<Badge variant="secondary">{people.length}</Badge>}>
      <ul className="min-h-0 flex-1 divide-y overflow-y-auto">
        {people.map(([uid, person]) => (
          <PersonRow key={uid} person={person} showPress={showPress} />
        ))}
      </ul>
    </LabPanel>
  )
}
