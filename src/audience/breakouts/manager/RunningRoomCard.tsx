/*
 * Draws the card of one running room and holds the shared way of entering a room. Requests are
 * picked out of `active.helpRequests` by room id, and both Respond and Join Room pass them to
 * `joinBreakoutRoom`, which enters and then settles them. Where the host is now comes from
 * `hostCurrentRoom`, and it turns the join button into a leave button. `host.busy` tells which
 * action is under way and holds back removals meanwhile.
 */
import { Hand, LogIn, LogOut, Users } from 'lucide-react'
import { onFirstClick } from '@/components/actions/onFirstClick'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { ActiveBreakoutState, BreakoutHelpRequestEntry, RunningRoom } from '../activeBreakoutState'
import type { BreakoutHost } from '../BreakoutHost'
import { describeHelpCount } from '../describeHelpCount'
import { DeleteRoomButton, Initial, RoomDot, RoomTimer } from './roomParts'

/**
 * Initials beyond this number are summed up as a count, which keeps the row short beside the
 * button.
 */
const SHOWN_MEMBERS = 4

/** Goes into a room, and marks its calls for help as handled. */
export function joinBreakoutRoom(
  host: BreakoutHost,
  roomId: string,
  requests: readonly BreakoutHelpRequestEntry[],
): void {
  // Entering comes first and isn't waited for. The requests are then marked without awaiting one
  // another; an empty list simply means entering the room.
  host.breakouts.handleJoinBreakoutRoom(roomId)
  for (const request of requests) void host.handleHelpRequestHandled(request)
}

/**
 * An empty room says either that nobody is in it or that it has closed, depending on `isActive`.
 */
function Members({ room: { participants, isActive } }: { room: RunningRoom }) {
  const t = useTranslation()
  // Six people give four initials and "+2". With three the result is -1, and with four it is 0;
  // the test for more than 0 hides the count in both cases.
  const others = participants.length - SHOWN_MEMBERS
  return (
    <div className="flex min-w-0 grow items-center text-xs text-muted-foreground">
      {participants.slice(0, SHOWN_MEMBERS).map(({ odId, odName }) => (
        <Initial key={odId} name={odName} className="-mr-1 ring-2 ring-card" />
      ))}
      {others > 0 && <span className="ml-2.5 tabular-nums">+{others}</span>}
      {participants.length === 0 && (isActive ? t('Nobody is in this room') : t('This room has closed'))}
    </div>
  )
}

/**
 * `index` is the room's place in `active.rooms`; it feeds the dot and the delete button, while
 * actions go by the room's id.
 */
interface RunningRoomCardProps {
  host: BreakoutHost
  active: ActiveBreakoutState
  room: RunningRoom
  index: number
}

/** One running room: who is in it, whether they call for help, and the way in. */
export function RunningRoomCard({ host, active, room, index }: RunningRoomCardProps) {
  const t = useTranslation()
  const { id, name } = room
  // The leave handler is handed on without its object, so it has to work without `this`.
  const { hostCurrentRoom, handleLeaveBreakoutRoom } = host.breakouts
  const isHere = useLive(hostCurrentRoom) === id
  // One value serves the whole host: `remove:` plus a room id marks that room's button as
  // deleting, and any other action in progress also takes `onDelete` away from all cards. That
  // keeps a second removal from starting here before the first has ended.
  const busy = useLive(host.busy)
  // A room can have several open requests. Joining settles all of them at once, unlike the single
  // card in the list above the rooms.
  const requests = active.helpRequests.filter(({ roomId }) => roomId === id)
  const join = () => joinBreakoutRoom(host, id, requests)
  return (
    <section
      aria-label={name}
      className={cn(
        'flex min-w-0 flex-col gap-3 rounded-xl border bg-card p-4 pt-3',
        isHere && 'border-success',
        requests.length > 0 && 'ring-2 ring-warning/70',
      )}
    >
      <div className="flex min-h-8 items-center gap-2">
        <RoomDot index={index} />
        <h3 title={name} className="truncate text-sm font-semibold">
          {name}
        </h3>
        {isHere && (
          <span className="shrink-0 rounded-full bg-success/15 px-2 py-0.5 text-xs font-medium text-success">
            {t("You're here")}
          </span>
        )}
        <span className="ml-auto flex items-center gap-1 text-xs text-muted-foreground tabular-nums">
          <Users aria-hidden className="size-3.5" />
          {room.participants.length}
        </span>
        {active.rooms.length > 1 && (
          <DeleteRoomButton
            name={name}
            index={index}
            isDeleting={busy === `remove:${id}`}
            onDelete={busy ? undefined : () => void host.handleBreakoutRemoveRoom(id)}
          />
        )}
      </div>
      {requests.length > 0 && (
        <div className="flex items-center gap-2 rounded-lg bg-warning/10 py-1 pr-1 pl-3 text-sm font-medium text-warning">
          <Hand aria-hidden className="size-4" />
          <span className="grow">{describeHelpCount(t, requests.length)}</span>
          <Button variant="ghost" size="sm" onClick={onFirstClick(join)}>
            {t('Respond')}
          </Button>
        </div>
      )}
      <div className="mt-auto flex items-center gap-2">
        <Members room={room} />
        <Button
          variant="outline"
          size="sm"
          disabled={!room.isActive}
          onClick={onFirstClick(isHere ? handleLeaveBreakoutRoom : join)}
        >
          {isHere ? <LogOut aria-hidden /> : <LogIn aria-hidden />}
          {isHere ? t('Leave Room') : t('Join Room')}
        </Button>
      </div>
      {active.useIndividualTimers && room.isActive && (
        <RoomTimer
          name={name}
          minutes={room.timerMinutes}
          onChange={(minutes) => host.handleBreakoutSetRoomTimer(id, minutes)}
        />
      )}
    </section>
  )
}
