/*
 * Lets the host draft breakout rooms before they open: seat people, name rooms, set timers, then
 * start. The components read the live `draft.seating` and `draft.settings` and write through the
 * draft's methods, so the cards, menus and switches stay in step without passing values among
 * themselves. `SetupPhase` also feeds the draft from outside, with the people present and the room
 * limit, whenever these change. Opening goes through `host.handleStartBreakout`, and while
 * `host.busy` is "open" the draft can't be edited.
 */
import { ChevronDown, DoorOpen, Shuffle } from 'lucide-react'
import { useEffect, useId, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { Switch } from '@/components/ui/Switch'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { roomLimitOf, type BreakoutHost } from '../BreakoutHost'
import type { BreakoutDraft, DraftRoom } from '../draft/BreakoutDraft'
import type { BreakoutCandidate } from '../draft/distribution'
import { LONGEST_ROOM_NAME } from '../draft/roomNames'
import { DropCard, MemberList } from './MemberList'
import {
  AddRoomButton,
  DeleteRoomButton,
  MinutesSelect,
  PHASE_BODY,
  ROOM_GRID,
  RoomDot,
  RoomTimer,
  SECTION_TITLE,
} from './roomParts'

/**
 * The order here is the order in the menu. These labels are made when the module loads, outside a
 * component, so `t` translates them later, as the menu renders.
 */
const MODES = [
  { mode: 'random', label: text('At random') },
  { mode: 'balanced', label: text('Balanced across roles') },
  { mode: 'role', label: text('By role') },
  { mode: 'tag', label: text('By category') },
] as const

/**
 * Replaces the default choices of `MinutesSelect`, for the warning before the end alone.
 */
const WARNING_MINUTES = [1, 2, 3, 5]

/**
 * Picking a mode distributes at once, with no further step to confirm. The menu is disabled when
 * there is nobody to distribute.
 */
function DistributeMenu({ draft, isDisabled }: { draft: BreakoutDraft; isDisabled: boolean }) {
  const t = useTranslation()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" disabled={isDisabled}>
          <Shuffle aria-hidden />
          {t('Distribute')}
          <ChevronDown aria-hidden className="text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        {MODES.map(({ mode, label }) => (
          <DropdownMenuItem key={mode} onSelect={() => draft.distribute(mode)}>
            {t(label)}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * A room in the draft, which is also a drop target for people. The name goes into the draft at
 * each keystroke and is settled by `commitName` on blur or Enter. Enter leaves the focus in the
 * field, so a later blur commits again: committing the same name twice must do no harm.
 */
function DraftRoomCard({ draft, room, index }: { draft: BreakoutDraft; room: DraftRoom; index: number }) {
  const t = useTranslation()
  // `timerMinutes` may be unset, and the room then follows the common duration. With 15 minutes in
  // the settings, a room without its own value shows 15, and goes to 20 when the setting does; a
  // room set to 10 stays at 10.
  const { id, name, participants, timerMinutes } = room
  const settings = useLive(draft.settings)
  // The last room gets no delete button, so the host can't empty the list from here.
  const isOnlyRoom = useLive(draft.seating, ({ rooms }) => rooms.length === 1)
  return (
    <DropCard draft={draft} roomId={id} aria-label={name}>
      <div className="flex items-center gap-2">
        <RoomDot index={index} />
        <Input
          aria-label={t('Room name')}
          className="h-8 min-w-0 font-medium"
          maxLength={LONGEST_ROOM_NAME}
          value={name}
          onChange={({ target }) => draft.changeRoom(id, { name: target.value })}
          onBlur={() => draft.commitName(id)}
          onKeyDown={({ key }) => key === 'Enter' && draft.commitName(id)}
        />
        {!isOnlyRoom && <DeleteRoomButton name={name} index={index} onDelete={() => draft.removeRoom(id)} />}
      </div>
      <MemberList draft={draft} roomId={id} people={participants} emptyText={t('Drag people here')} />
      {settings.timerEnabled && settings.useIndividualTimers && (
        <RoomTimer
          name={name}
          minutes={timerMinutes ?? settings.timerMinutes}
          onChange={(minutes) => draft.changeRoom(id, { timerMinutes: minutes })}
        />
      )}
    </DropCard>
  )
}

/**
 * `name` is limited to the on-off settings, because the switch writes a boolean under that key.
 * The minutes are edited by selects, which come in as children.
 */
interface SettingProps {
  draft: BreakoutDraft
  name: 'timerEnabled' | 'useIndividualTimers' | 'autoCloseEnabled' | 'notifyBeforeEnd'
  label: string
  /** Shown while the setting is on. */
  children?: ReactNode
}

/**
 * One row with a switch that reads and patches a single setting. Turning it off hides the children
 * but leaves their values alone, so a chosen duration is there again when the switch comes back
 * on.
 */
function Setting({ draft: { settings }, name, label, children }: SettingProps) {
  // Ties the label to its switch, so a click on the text toggles it too. The id must be unique, as
  // several rows are on the page together.
  const id = useId()
  const isOn = useLive(settings, (all) => all[name])
  return (
    <div className="flex min-h-9 items-center gap-3 text-sm">
      <Switch id={id} checked={isOn} onCheckedChange={(checked) => settings.patch({ [name]: checked })} />
      <label htmlFor={id} className="grow">
        {label}
      </label>
      {isOn && children}
    </div>
  )
}

/**
 * The three finer settings appear while the time limit is on. Switching the limit off doesn't
 * reset them, so `useIndividualTimers` can still be true then; that is why a room card tests both
 * flags before it shows a timer.
 */
function TimerSettings({ draft }: { draft: BreakoutDraft }) {
  const t = useTranslation()
  // Called without its object below, so `patch` must not depend on `this`.
  const { patch } = draft.settings
  const { timerEnabled, timerMinutes, notifyMinutes } = useLive(draft.settings)
  return (
    <div className="grid gap-x-10 gap-y-1 rounded-xl border bg-card px-4 py-3 sm:grid-cols-2">
      <Setting draft={draft} name="timerEnabled" label={t('Time limit')}>
        <MinutesSelect
          label={t('Duration')}
          minutes={timerMinutes}
          onChange={(minutes) => patch({ timerMinutes: minutes })}
        />
      </Setting>
      {timerEnabled && (
        <>
          <Setting draft={draft} name="useIndividualTimers" label={t('A timer for each room')} />
          <Setting draft={draft} name="notifyBeforeEnd" label={t('Warn before the end')}>
            <MinutesSelect
              label={t('Minutes before the end')}
              minutes={notifyMinutes}
              choices={WARNING_MINUTES}
              onChange={(minutes) => patch({ notifyMinutes: minutes })}
            />
          </Setting>
          <Setting draft={draft} name="autoCloseEnabled" label={t('Close rooms when time is up')} />
        </>
      )}
    </div>
  )
}

/** Where the host drafts rooms, fills them and opens them. */
export function SetupPhase({
  host,
  participants,
  hasAudience,
}: {
  host: BreakoutHost
  participants: readonly BreakoutCandidate[]
  hasAudience?: boolean
}) {
  const t = useTranslation()
  const { draft } = host
  const { rooms, unassigned } = useLive(draft.seating)
  // The dialog asks for the limit when it opens, so the value can change while the host is already
  // drafting.
  const limit = useLive(host.breakouts.room, roomLimitOf)
  // Other busy values don't count here; just opening makes the draft inert and puts the spinner on
  // the button.
  const isOpening = useLive(host.busy) === 'open'
  // Decides three things: whether assignments can be cleared, which hint the footer shows, and
  // whether the rooms can be opened. One person in one room is enough, and rooms left empty don't
  // prevent it.
  const isAnyoneSeated = rooms.some((room) => room.participants.length > 0)
  // Tells the two reasons for an empty unassigned list apart. With no participants it says that
  // nobody is here; with participants who all have rooms it says "Everyone has a room".
  const isAlone = participants.length === 0
  // With an audience, people may well be watching although none of them can be moved, so the text
  // speaks of the studio only.
  const nobody = hasAudience ? t('Nobody else is in the studio.') : t('Nobody else is here yet')
  // Runs on mount and again for each new `participants` array, even one with the same people, so
  // `syncPeople` has to bear being repeated. The arrow hands its result to React, which would take
  // a returned function as a cleanup.
  useEffect(() => draft.syncPeople(participants), [draft, participants])
  // Comes after the sync because effects of a component run in the order they are written: on
  // mount the draft has its people before its rooms are limited. Later, each effect runs again
  // just for its own change.
  useEffect(() => draft.limitRooms(limit), [draft, limit])
  return (
    <>
      <div inert={isOpening} className={PHASE_BODY}>
        <div className="flex flex-wrap gap-2">
          <DistributeMenu draft={draft} isDisabled={isAlone} />
          <AddRoomButton host={host} />
          {isAnyoneSeated && (
            <Button variant="ghost" className="sm:ml-auto" onClick={() => draft.clearAssignments()}>
              {t('Clear assignments')}
            </Button>
          )}
        </div>
        <div className="grid grid-cols-1 gap-3 md:grid-cols-[15rem_minmax(0,1fr)]">
          <DropCard draft={draft} roomId={null} aria-label={t('Unassigned')} className="bg-transparent">
            <h3 className={`${SECTION_TITLE} flex h-8 items-center justify-between px-1`}>
              {t('Unassigned')}
              <span className="font-normal text-muted-foreground tabular-nums">{unassigned.length}</span>
            </h3>
            <MemberList
              draft={draft}
              roomId={null}
              people={unassigned}
              emptyText={isAlone ? nobody : t('Everyone has a room')}
            />
            {hasAudience && (
              <p className="px-1 text-xs text-muted-foreground">
                {t('People who watch from the event’s own page can’t be moved to breakout rooms.')}
              </p>
            )}
          </DropCard>
          <div className={ROOM_GRID}>
            {rooms.map((room, index) => (
              <DraftRoomCard key={room.id} draft={draft} room={room} index={index} />
            ))}
          </div>
        </div>
        <TimerSettings draft={draft} />
      </div>
      <DialogFooter className="sm:items-center">
        <p className="grow text-xs text-muted-foreground max-sm:text-center">
          {isAnyoneSeated
            ? t('Unassigned people stay with you in the main room.')
            : t('Assign at least one person to open the rooms.')}
        </p>
        <Button
          disabled={!isAnyoneSeated || isOpening}
          aria-busy={isOpening}
          onClick={() => host.handleStartBreakout()}
        >
          {isOpening ? <Spinner /> : <DoorOpen aria-hidden />}
          {t('Open Rooms')}
        </Button>
      </DialogFooter>
    </>
  )
}
