/*
 * Draws the frame that event and webinar cards share. Tables turn an entry's type, its landing
 * status and its phase into a label and a tint, and Pill translates and shows them. ListCard
 * decides which of these pills appear together, because some pairs would contradict each other.
 * The actions come in as children, for which CardIconButton gives the common look.
 */
import { type ReactNode, useState } from 'react'
import { textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { BADGE_TINTS } from '@/dashboard/registrants/model/statusLooks'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { type EventListEntry, isAhead, type LandingStatus, type EventPhase } from './eventList'

interface Look {
  /**
   * Untranslated, since the tables are built outside any component. Pill translates it.
   */
  label: string
  /**
   * Restricted to the keys of BADGE_TINTS, so a misspelt tint doesn't compile.
   */
  tint: keyof typeof BADGE_TINTS
}

/**
 * One object for the two spellings of the key below, so they can't drift apart.
 */
const LIVE_STREAM = { label: text('Live Stream'), sign: '📡', tint: 'red' } as const
/**
 * For a type that the map below doesn't list.
 */
const UNKNOWN_TYPE = { label: text('Event'), sign: '📅', tint: 'gray' } as const
/**
 * A Map, as the type is any string: a key it lacks gives undefined, and ListCard then falls back
 * to UNKNOWN_TYPE.
 */
const EVENT_TYPES = new Map<string, Look & { sign: string }>([
  ['meeting', { label: text('Meeting'), sign: '🎥', tint: 'blue' }],
  ['webinar', { label: text('Webinar'), sign: '🎙', tint: 'purple' }],
  ['livestream', LIVE_STREAM],
  ['live_stream', LIVE_STREAM],
  ['training', { label: text('Training'), sign: '📚', tint: 'amber' }],
  ['workshop', { label: text('Workshop'), sign: '🛠', tint: 'orange' }],
  ['summit', { label: text('Summit'), sign: '🏔', tint: 'sky' }],
  ['team_call', { label: text('Team Call'), sign: '👥', tint: 'cyan' }],
  ['other', { label: text('Other'), sign: '📅', tint: 'gray' }],
])

/**
 * The Record type makes a new landing status fail to compile until it has a look here.
 */
const LANDING_LOOKS: Record<LandingStatus, Look> = {
  published: { label: text('Published'), tint: 'sky' },
  draft: { label: text('Draft'), tint: 'amber' },
  not_configured: { label: text('Not set up'), tint: 'gray' },
}

/**
 * A draft phase reads "Not published" here, while "Draft" is the label of the landing page's
 * status. Both can stand on the same card.
 */
const LIVE_LOOKS: Record<EventPhase, Look> = {
  upcoming: { label: text('Upcoming{#event}'), tint: 'green' },
  live: { label: text('Live'), tint: 'red' },
  missed: { label: text('Date passed'), tint: 'gray' },
  past: { label: text('Ended'), tint: 'gray' },
  draft: { label: text('Not published'), tint: 'gray' },
  cancelled: { label: text('Cancelled'), tint: 'gray' },
}

const ON_DEMAND: Look = { label: text('On demand'), tint: 'green' }

/**
 * Only the upcoming phase is replaced. An evergreen entry that is a draft or cancelled keeps the
 * label of that phase.
 */
const liveLookOf = ({ liveStatus, raw }: EventListEntry): Look =>
  liveStatus === 'upcoming' && raw.format === 'evergreen' ? ON_DEMAND : LIVE_LOOKS[liveStatus]

/**
 * ListCard also spreads entries of EVENT_TYPES into it. Their extra sign is ignored here.
 */
function Pill({ label, tint }: Look) {
  const t = useTranslation()
  return (
    <Badge variant="outline" className={BADGE_TINTS[tint]}>
      {t(label)}
    </Badge>
  )
}

/** Whether the public page is set up and published. */
const LandingStatusPill = ({ status }: { status: LandingStatus }) => <Pill {...LANDING_LOOKS[status]} />

/** The host made the page unavailable; its session is not cancelled. */
const isTakenBack = ({ liveStatus, raw }: EventListEntry) =>
  liveStatus === 'cancelled' && raw.page_unavailable === true

/**
 * Colours that show only on hover, so a row of actions looks even at rest.
 */
const ICON_HOVERS = { default: '', danger: 'hover:text-destructive', primary: 'hover:text-highlight' }

/**
 * The title is required because the button holds just an icon. It is passed on as the title and
 * repeated as the aria-label. The variant here picks a hover colour and is taken out before the
 * rest is spread, as it would otherwise replace the button's own "ghost".
 */
interface CardIconButtonProps extends Pick<ButtonProps, 'onClick' | 'className' | 'children'> {
  /** Also its name for screen readers. */
  title: string
  variant?: keyof typeof ICON_HOVERS
}

/** One action at the end of a card. */
export const CardIconButton = ({ variant = 'default', className, ...props }: CardIconButtonProps) => (
  <Button
    variant="ghost"
    size="icon"
    aria-label={props.title}
    className={cn(
      'text-muted-foreground motion-safe:hover:scale-105 motion-safe:active:scale-95',
      ICON_HOVERS[variant],
      className,
    )}
    {...props}
  />
)

interface ListCardProps {
  entry: EventListEntry
  /**
   * A key of EVENT_TYPES; an unlisted one is allowed.
   */
  type: string
  /**
   * Shown as it is, so the caller formats and translates it.
   */
  when: string
  /** Further badges. */
  badges?: ReactNode
  /** The actions. */
  children: ReactNode
}

/** What the cards of events and webinars share: tile, title, time, badges and a place for actions. */
export function ListCard({ entry, type, when, badges, children }: ListCardProps) {
  const look = EVENT_TYPES.get(type) ?? UNKNOWN_TYPE
  const cover = textOf(entry.raw.cover_image_url)
  // Keeps the address that failed and not just a flag. If cover a.png fails, the sign takes its
  // place; once the entry has b.png, that differs from the stored address and is tried.
  const [failedCover, setFailedCover] = useState('')
  // Only dims the tile and the title. Which pills appear depends on the two conditions below.
  const isOver = !isAhead(entry)
  // Nobody can register for an event that is over or for a draft, so these don't say "Published".
  const isClosed = ['past', 'missed', 'cancelled'].includes(entry.liveStatus)
  // The page is ready but the session is still a draft. "Published" beside "Not published" would
  // contradict itself, so only the latter is shown. If the page is a draft too, the card says
  // "Draft" and "Not published".
  const isReadyDraft = entry.liveStatus === 'draft' && entry.landingStatus === 'published'
  // The pills run from type to landing status to phase: a published meeting ahead shows "Meeting",
  // "Published", "Upcoming", and an ended one just "Meeting", "Ended". For a page that was taken
  // back, a single pill replaces the last two.
  return (
    <Card className="relative flex flex-wrap items-center gap-x-4 gap-y-2 overflow-hidden p-4">
      {entry.liveStatus === 'live' && (
        <span
          aria-hidden
          className="absolute inset-x-0 top-0 h-0.5 bg-destructive motion-safe:animate-pulse"
        />
      )}
      <div className="flex min-w-0 flex-1 basis-80 gap-4 sm:items-center">
        <span
          aria-hidden
          className={cn(
            'grid size-14 shrink-0 place-items-center overflow-hidden rounded-xl border text-2xl',
            BADGE_TINTS[look.tint],
            isOver && 'opacity-60',
          )}
        >
          {cover && cover !== failedCover ? (
            <img
              src={cover}
              alt=""
              loading="lazy"
              className="size-14 object-cover"
              onError={() => setFailedCover(cover)}
            />
          ) : (
            look.sign
          )}
        </span>
        <div className="min-w-0">
          <h4
            className={cn(
              'line-clamp-2 font-semibold tracking-tight wrap-anywhere',
              isOver && 'text-muted-foreground',
            )}
          >
            {entry.title}
          </h4>
          <p className="text-sm text-muted-foreground tabular-nums">{when}</p>
          <div className="mt-2 flex flex-wrap gap-1.5">
            <Pill {...look} />
            {isTakenBack(entry) ? (
              <Pill label={text('Page unavailable')} tint="gray" />
            ) : (
              <>
                {entry.landingStatus && !isClosed && !isReadyDraft && (
                  <LandingStatusPill status={entry.landingStatus} />
                )}
                <Pill {...liveLookOf(entry)} />
              </>
            )}
            {badges}
          </div>
        </div>
      </div>
      <div className="ml-auto flex flex-wrap items-center justify-end">{children}</div>
    </Card>
  )
}
