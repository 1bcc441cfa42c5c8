/*
 * Draws one entry of the hand queue with its place, initial, name, waiting time and actions. The
 * position and the current time come in from the panel, so a row keeps no timer or state of its
 * own. Actions run through the studio's people object, and the row's button stays disabled while
 * that object or the room has one under way for the person.
 */
import { Ellipsis, Hand, MicOff, MonitorUp, UserMinus } from 'lucide-react'
import { offeredActions, REMOVE, type OfferedAction } from '@/audience/people/actions/offeredActions'
import { PARTICIPANT_ACTIONS } from '@/audience/people/actions/participantActions'
import type { PeopleListRow } from '@/audience/people/roster/PeopleListRow'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { peopleOf } from '../panels/people/peopleOf'
import { useStudio, useStudioRole } from '../state/useStudio'

/**
 * The own row gets a plain button that lowers the hand in one press. Other rows get a menu, where
 * the entries beyond lowering depend on the viewer's role.
 */
function HandActions({ row }: { row: PeopleListRow }) {
  const t = useTranslation()
  const studio = useStudio()
  const people = peopleOf(studio)
  const { role } = useStudioRole()
  // Looked up by row id, so an action on one person doesn't disable the buttons of the others.
  const isRunning = useLive(people.running, (all) => row.id in all)
  const isRoomBusy = useLive(studio.room, (room) => !!room.getParticipantActionState(row.id, row.agoraUid))
  const disabled = isRunning || isRoomBusy
  // Returns a handler instead of acting at once. The action is built from the row at the moment of
  // the press.
  const run = (action: 'lowerHand' | 'mute') => () => void people.run(row, PARTICIPANT_ACTIONS[action](row))

  const title = row.isLocal ? t('Lower hand') : t('Participant actions')
  const button = { variant: 'ghost', size: 'icon', title, 'aria-label': title, disabled } as const
  if (row.isLocal)
    return (
      <Button {...button} onClick={run('lowerHand')}>
        <Hand aria-hidden />
      </Button>
    )
  // The groups are flattened because only membership counts; the menu below sets its own order.
  // Lowering isn't looked up, as the panel lists only people whose hand is up.
  const offered = Object.values(offeredActions(row, role)).flat()
  const isOffered = (wanted: OfferedAction['action']) => offered.some(({ action }) => action === wanted)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button {...button}>
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="*:gap-2">
        <DropdownMenuItem onSelect={run('lowerHand')}>
          <Hand aria-hidden /> {t('Lower hand')}
        </DropdownMenuItem>
        {isOffered('moveToStage') && (
          <DropdownMenuItem onSelect={() => void people.bringOnStage(row)}>
            <MonitorUp aria-hidden /> {t('Bring to stage')}
          </DropdownMenuItem>
        )}
        {isOffered('mute') && (
          <DropdownMenuItem onSelect={run('mute')}>
            <MicOff aria-hidden /> {t('Mute microphone')}
          </DropdownMenuItem>
        )}
        {isOffered('remove') && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuItem variant="destructive" onSelect={() => void people.choose(row, REMOVE)}>
              <UserMinus aria-hidden /> {t('Remove from meeting')}
            </DropdownMenuItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/**
 * Delay between one row's entrance and the next: index 3 starts after 150 ms, and from index 8 on
 * it stays at 400 ms.
 */
const ENTER_STEP_MS = 50
/** Rows below these are out of sight, so their entrance isn't delayed. */
const STAGGERED_ROWS = 8

/** One place of the queue: who, since when, and what can be done for them. */
export function RaisedHandRow({ row, index, now }: { row: PeopleListRow; index: number; now: number }) {
  const t = useTranslation()
  // A row without a time counts as raised now and gives 0. A wait of 150 seconds is 2.5 minutes
  // and shows as 2. If the hand went up 20 seconds after the given time, the result is -1, which
  // still reads as "Just now".
  const minutes = Math.floor((now - (row.handRaisedAt ?? now)) / 60_000)
  return (
    <li
      className="flex items-center gap-2.5 py-1.5 pr-1 pl-2 motion-safe:animate-rise"
      style={{ animationDelay: `${Math.min(index, STAGGERED_ROWS) * ENTER_STEP_MS}ms` }}
    >
      <span className="min-w-4 text-xs text-muted-foreground tabular-nums">{index + 1}.</span>
      <span
        aria-hidden
        className="grid size-8 shrink-0 place-items-center rounded-full bg-warning/15 text-sm font-semibold text-warning"
      >
        {Array.from(row.name.trim())[0]?.toUpperCase() ?? '?'}
      </span>
      <div className="min-w-0 grow">
        <p className="truncate text-sm font-medium">{row.name}</p>
        <p className="text-xs text-muted-foreground">
          {minutes < 1 ? t('Just now') : t('Waiting for {minutes} min', { minutes })}
        </p>
      </div>
      <HandActions row={row} />
    </li>
  )
}
