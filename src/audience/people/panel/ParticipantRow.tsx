/*
 * Draws one person as a list item with photo, name, a line of facts, status marks and the button
 * that opens their menu. The row data comes from the parent, while categories and running actions
 * are read live here. While an action on the person runs, its label and a spinner take the place
 * of the facts. `marksOf` turns the row into icons without touching any live source, and
 * `RowFacts` does the same for words and the category. The component is memoized, so a parent that
 * passes the same `row`, `people` and `handlers` doesn't make it render again.
 */
import {
  EllipsisVertical,
  EyeOff,
  Hand,
  Lock,
  Mic,
  MicOff,
  Star,
  Video,
  VideoOff,
  VolumeX,
  WifiLow,
  type LucideIcon,
} from 'lucide-react'
import { memo } from 'react'
import type { PermissionRole } from '@protocol/roles'
import { Button } from '@/components/ui/Button'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from '@/components/ui/DropdownMenu'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { Spinner } from '@/components/ui/Spinner'
import { initialsOf } from '@/lib/initials'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { CategoryIcon } from '../roles/CategoryIcon'
import { UNKNOWN_CATEGORY } from '../roles/RolesAndCategories'
import type { PeopleListRow } from '../roster/PeopleListRow'
import { ParticipantMenu, type RowProps } from './ParticipantMenu'

/** What the roles of the stage are called in a room. */
export const STAGE_ROLE_WORDS: Partial<Record<PermissionRole, string>> = {
  owner: text('Host'),
  admin: text('Co-host'),
  presenter: text('Presenter'),
}

/**
 * Looked up by `mediaConnectionState`, so a new state needs an entry here. In the failed state
 * `RowFacts` also gives the whole line of facts the warning colour.
 */
const CONNECTION_WORDS = { connected: '', connecting: text('Connecting…'), failed: text('Could not connect') }

/**
 * `ink` is a class name for the colour or opacity; without it the icon takes the muted colour of
 * its container. `label` is the React key, the tooltip and the accessible name, so two marks of
 * one row must not share it.
 */
interface Mark {
  icon: LucideIcon
  label: string
  ink?: string
}

/**
 * The order of the list is the order on screen. Microphone and camera come last, next to the menu
 * button, so the marks that come and go appear to their left.
 */
function marksOf(row: PeopleListRow): Mark[] {
  // Audience members, people who aren't connected and people whose devices aren't known yet get no
  // device marks. Otherwise a default value of `isMuted` or `isCameraOn` would be shown as if it
  // were a fact.
  const hasDevices = !row.isAudience && row.mediaConnectionState === 'connected' && row.areDevicesKnown
  // Every condition gives false or a mark, and the filter below removes the false ones. A muted
  // person with a raised hand and the camera on gets three marks: hand, crossed-out microphone,
  // camera. The speaking colour needs an open microphone, as does the ring around the photo.
  const marks: (Mark | false)[] = [
    row.raisedHandParticipantId !== null && { icon: Hand, label: text('Hand raised'), ink: 'text-warning' },
    row.isSpotlighted && { icon: Star, label: text('Spotlighted'), ink: 'text-highlight' },
    row.controlsLocked && { icon: Lock, label: text('Controls locked') },
    row.isShadowBanned && { icon: EyeOff, label: text('Shadow banned') },
    row.volume === 0 && { icon: VolumeX, label: text('Silenced for you') },
    row.networkQuality === 'poor' && { icon: WifiLow, label: text('Poor connection'), ink: 'text-warning' },
    hasDevices &&
      (row.isMuted
        ? { icon: MicOff, label: text('Muted'), ink: 'text-destructive' }
        : { icon: Mic, label: text('Microphone on'), ink: row.isSpeaking ? 'text-success' : undefined }),
    hasDevices &&
      (row.isCameraOn
        ? { icon: Video, label: text('Camera on') }
        : { icon: VideoOff, label: text('Camera off'), ink: 'opacity-60' }),
  ]
  return marks.filter((mark) => mark !== false)
}

function RowFacts({ row, people }: Omit<RowProps, 'handlers'>) {
  const t = useTranslation()
  // Null means no category, while an id that isn't in the list becomes `UNKNOWN_CATEGORY` instead
  // of vanishing. What is then shown depends on the id: "singer" appears as written, but "cat-7"
  // appears under the name of the unknown category, since a bare id would tell the reader nothing.
  const category = useLive(people.labels.categories, (all) =>
    row.category === null ? null : (all.find(({ id }) => id === row.category) ?? UNKNOWN_CATEGORY),
  )
  // A host can have the assistant tag somebody with any word.
  const isOwnWord = category === UNKNOWN_CATEGORY && !row.category?.startsWith('cat-')
  // Roles without an entry in `STAGE_ROLE_WORDS` give undefined and flags that are off give false;
  // both are dropped when the facts are joined.
  const words = [
    STAGE_ROLE_WORDS[row.role],
    row.isBackstage && text('Backstage'),
    row.isBRB && text('Away'),
    row.unmuteRequested && text('Asked to unmute'),
    CONNECTION_WORDS[row.mediaConnectionState],
  ]
  // Words are translated one by one, but the breakout room and the email are data and stay as they
  // are. A co-host who is away in "Room 2" and has no email reads "Co-host · Away · Room 2".
  const facts = [...words.map((word) => word && t(word)), row.breakoutRoom, row.email]
    .filter(Boolean)
    .join(' · ')
  return (
    <>
      {facts && (
        <span className={cn('truncate', row.mediaConnectionState === 'failed' && 'text-warning')}>
          {facts}
        </span>
      )}
      {category && (
        <span className="flex min-w-0 items-center gap-1">
          <CategoryIcon category={category} className="size-4 rounded" />
          <span className="truncate">{isOwnWord ? row.category : t(category.name)}</span>
        </span>
      )}
    </>
  )
}

/** One person: who they are, how they are connected, and their menu. */
export const ParticipantRow = memo(function ParticipantRow({ row, people, handlers }: RowProps) {
  const t = useTranslation()
  // Actions are kept under the row's `id` both here and in the room's `participantActions`, so
  // that id must stay the same while one runs.
  const ownProgress = useLive(people.running, (all) => all[row.id]?.label)
  const roomProgress = useLive(people.sources.room, (room) => room.participantActions[row.id]?.label)
  // An action started through `people` wins over one the room reports for the same person. Either
  // one also marks the menu button as `aria-disabled`.
  const progress = ownProgress ?? roomProgress
  // Rows outside the visible area are skipped by the browser through `content-visibility`, with
  // 3.25rem as their assumed height. That equals `h-13` (13 × 0.25rem), so change both together or
  // the scrollbar will jump. The open-state class keeps the row highlighted while its menu is
  // open.
  return (
    <li
      aria-label={row.name}
      className="flex h-13 items-center gap-3 rounded-xl pr-1 pl-2 [contain-intrinsic-size:auto_3.25rem] [content-visibility:auto] hover:bg-accent/50 has-data-[state=open]:bg-accent/50"
    >
      <ProfilePhoto
        src={row.avatar}
        fallback={initialsOf(row.name)}
        className={cn(
          row.isSpeaking && !row.isMuted && 'ring-2 ring-success ring-offset-2 ring-offset-sidebar',
        )}
      />
      <div className="min-w-0 grow">
        <p className="flex gap-1 text-sm font-medium">
          <span className="truncate" title={row.name}>
            {row.name}
          </span>
          {row.isLocal && <span className="shrink-0 font-normal text-muted-foreground">{t('(You)')}</span>}
        </p>
        <p className="flex items-center gap-1.5 text-xs text-muted-foreground empty:hidden">
          {progress && <Spinner className="size-3" />}
          {progress ? <span role="status">{t(progress)}</span> : <RowFacts row={row} people={people} />}
        </p>
      </div>
      <div className="flex shrink-0 gap-2.5 text-muted-foreground">
        {marksOf(row).map(({ icon: Icon, label, ink }) => (
          <span key={label} role="img" aria-label={t(label)} title={t(label)} className={ink}>
            <Icon aria-hidden className="size-4" />
          </span>
        ))}
      </div>
      <DropdownMenu modal={false}>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="icon"
            className="-ml-2 size-8 text-muted-foreground"
            aria-label={t('Actions for {name}', { name: row.name })}
            aria-disabled={progress ? true : undefined}
          >
            <EllipsisVertical aria-hidden />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="w-56">
          <ParticipantMenu row={row} people={people} handlers={handlers} />
        </DropdownMenuContent>
      </DropdownMenu>
    </li>
  )
})
