/*
 * Draws the host's view while breakout rooms run: calls for help on top, then a card for each
 * room, then a form that messages the rooms, with adding and ending rooms in the footer. What it
 * shows of the rooms comes from one `active` state handed down as a prop, and clicks go to methods
 * of `host`, so the view changes when `active` does. The message text and the picked rooms live in
 * `host.message` rather than in component state, so unmounting the form doesn't by itself drop
 * them.
 */
import { Send } from 'lucide-react'
import { onFirstClick } from '@/components/actions/onFirstClick'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatEvenTimeOfDay } from '@/lib/time/formats'
import type { ActiveBreakoutState, BreakoutHelpRequestEntry } from '../activeBreakoutState'
import type { BreakoutHost } from '../BreakoutHost'
import { AddRoomButton, PHASE_BODY, ROOM_GRID, RoomDot, SECTION_TITLE } from './roomParts'
import { joinBreakoutRoom, RunningRoomCard } from './RunningRoomCard'

/**
 * Counted in UTF-16 units by the textarea's `maxLength`, so an emoji can use up two or more. It
 * limits what the host types or pastes, not a text that code puts into `host.message`.
 */
const LONGEST_MESSAGE = 2_000

/**
 * `active` can't be null here: the dialog mounts this phase only while there is an active state,
 * and shows the setup phase otherwise.
 */
interface ManageProps {
  host: BreakoutHost
  active: ActiveBreakoutState
}

/**
 * Both buttons settle the request: Dismiss marks it as handled, and Join & Help enters the room
 * and then marks this one request. Other requests from the same room keep their own cards.
 */
function HelpRequestCard({ host, active, request }: ManageProps & { request: BreakoutHelpRequestEntry }) {
  const t = useTranslation()
  // A request can outlive its room. The index is -1 then, the lookup of the name gives undefined,
  // and the card says "Removed room" instead.
  const index = active.rooms.findIndex(({ id }) => id === request.roomId)
  const time = formatEvenTimeOfDay(request.timestamp)
  // The name is set in bold, so the translated sentence has to be cut where the name belongs, and
  // that place differs between languages. A line break stands in for the name and marks the cut:
  // the English text becomes "\n needs assistance", which splits into "" and " needs assistance".
  const [before, after] = t('{name} needs assistance', { name: '\n' }).split('\n')
  return (
    <li className="flex flex-wrap items-center gap-2 rounded-xl border border-warning/40 bg-warning/10 px-4 py-3">
      <div className="min-w-40 flex-1">
        <p className="text-sm wrap-anywhere">
          {before}
          <strong className="font-semibold text-warning">{request.participantName}</strong>
          {after}
        </p>
        <p className="mt-0.5 flex items-center gap-2 text-xs text-muted-foreground">
          <RoomDot index={index} />
          <span className="truncate">{active.rooms[index]?.name ?? t('Removed room')}</span>
          <time className="shrink-0 tabular-nums">{time}</time>
        </p>
      </div>
      <div className="ml-auto flex gap-2">
        <Button
          variant="ghost"
          size="sm"
          onClick={onFirstClick(() => void host.handleHelpRequestHandled(request))}
        >
          {t('Dismiss')}
        </Button>
        <Button size="sm" onClick={onFirstClick(() => joinBreakoutRoom(host, request.roomId, [request]))}>
          {t('Join & Help')}
        </Button>
      </div>
    </li>
  )
}

/**
 * The picked rooms are toggle buttons, and picking none means all rooms, as the label of the send
 * button tells. Ctrl+Enter or Cmd+Enter in the text sends too, while a plain Enter starts a new
 * line.
 */
function MessageForm({ host, active: { rooms } }: ManageProps) {
  const t = useTranslation()
  const { text, roomIds } = useLive(host.message)
  const busy = useLive(host.busy)
  // The stored ids may include rooms that have since closed or been removed, so they are checked
  // against the current list at each render. With `roomIds` of a and b, and b closed, `chosen` is
  // just a; if a closes too, the label goes back to "Send to all rooms".
  const chosen = roomIds.filter((roomId) => rooms.some(({ id, isActive }) => isActive && id === roomId))
  // Builds the new list from `chosen`, not from `roomIds`, so the next click also clears stale ids
  // out of `host.message`.
  const toggle = (id: string) =>
    host.message.patch({
      roomIds: chosen.includes(id) ? chosen.filter((one) => one !== id) : [...chosen, id],
    })
  const send = () => void host.handleBreakoutBroadcast()
  return (
    <section className="mt-2 flex flex-col gap-2">
      <h3 className={SECTION_TITLE}>{t('Message the rooms')}</h3>
      <Textarea
        aria-label={t('Message')}
        placeholder={t('We start again in five minutes.')}
        rows={2}
        maxLength={LONGEST_MESSAGE}
        value={text}
        onChange={({ target }) => host.message.patch({ text: target.value })}
        onKeyDown={({ key, ctrlKey, metaKey }) => key === 'Enter' && (ctrlKey || metaKey) && send()}
      />
      <div role="group" aria-label={t('Send to')} className="flex flex-wrap items-center gap-2">
        {rooms.map(({ id, name, isActive }, index) => (
          <Button
            key={id}
            variant="outline"
            size="sm"
            className="max-w-48 rounded-full aria-pressed:border-primary aria-pressed:bg-primary/20"
            disabled={!isActive}
            aria-pressed={chosen.includes(id)}
            onClick={() => toggle(id)}
          >
            <RoomDot index={index} />
            <span className="truncate">{name}</span>
          </Button>
        ))}
        <Button variant="outline" className="ml-auto" disabled={!text.trim() || !!busy} onClick={send}>
          {busy === 'message' ? <Spinner /> : <Send aria-hidden />}
          {chosen.length > 0 ? t('Send to selected rooms') : t('Send to all rooms')}
        </Button>
      </div>
    </section>
  )
}

/** Where the host watches over the running rooms. */
export function ManagePhase({ host, active }: ManageProps) {
  const t = useTranslation()
  // The cards get their index from the order of `active.rooms`, the same order that the help cards
  // and the message buttons use for their dots. Sorting or filtering the list in one of these
  // places would give a room different dots.
  return (
    <>
      <div className={PHASE_BODY}>
        {active.helpRequests.length > 0 && (
          <ul className="flex flex-col gap-2">
            {active.helpRequests.map((request) => (
              <HelpRequestCard key={request.id} host={host} active={active} request={request} />
            ))}
          </ul>
        )}
        <div className={ROOM_GRID}>
          {active.rooms.map((room, index) => (
            <RunningRoomCard key={room.id} host={host} active={active} room={room} index={index} />
          ))}
        </div>
        <MessageForm host={host} active={active} />
      </div>
      <DialogFooter className="flex-row flex-wrap justify-between border-t pt-4 sm:justify-between">
        <AddRoomButton host={host} />
        <Button variant="destructive" onClick={onFirstClick(() => host.handleEndBreakout())}>
          {t('End All Rooms')}
        </Button>
      </DialogFooter>
    </>
  )
}
