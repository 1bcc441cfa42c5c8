/*
 * Draws the quick launch dialog. Its modes come from one table, which feeds the cards and the
 * keyboard handler alike, and both end in the same `launch` call. Planned sessions and recent
 * rooms have their own hooks and share `RoomChip`, each section vanishing when it has nothing to
 * offer. Without the right to launch, the headings change and the cards and planned sessions are
 * left out, while joining by name and the recent rooms remain.
 */
import { ArrowRight, X } from 'lucide-react'
import type { CSSProperties, KeyboardEvent, ReactNode } from 'react'
import { Link } from 'react-router'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogClose, DialogContent, DialogTitle } from '@/components/ui/Dialog'
import { SessionTypeTile } from '@/dashboard/sessions/card/SessionTypeTile'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import { text, useTranslation } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../access/WorkspaceProvider'
import { focusOpener, useOverlayDialog } from '../frame/frameState'
import { Eyebrow, KeyHint, LiveDot } from '../frame/marks'
import { plainKeyOf } from '../frame/useConsoleKeys'
import { JoinRoomForm } from './JoinRoomForm'
import { useDueSessions } from './useDueSessions'
import { useLaunchSession } from './useLaunchSession'
import { useRecentRooms } from './useRecentRooms'

/**
 * `mode` is passed to `launch`, picks the theme and tile and serves as React key, so it has to be
 * unique and known to all of them. `key` must be unique too, as the first match wins. `as const`
 * keeps the literal types that these calls rely on. Texts are only marked here and translated by
 * the card.
 */
const QUICK_LAUNCH_MODES = [
  {
    mode: 'meeting',
    key: 'm',
    title: text('Start a meeting'),
    sub: text('Face-to-face. Right now.'),
    cta: text('Start now'),
  },
  {
    mode: 'webinar',
    key: 'w',
    title: text('Host a webinar'),
    sub: text('Present to up to 1,000 people.'),
    cta: text('Open studio'),
  },
  {
    mode: 'livestream',
    key: 'l',
    title: text('Go live'),
    sub: text('Stream everywhere.'),
    cta: text('Go on air'),
  },
] as const

/**
 * The card type is taken from the table, so a field added to each mode is available here without
 * another declaration.
 */
function ModeCard({ card, onLaunch }: { card: (typeof QUICK_LAUNCH_MODES)[number]; onLaunch: () => void }) {
  const t = useTranslation()
  // The colours depend on the mode, so they are passed as CSS variables that fixed class names
  // such as `from-(--soft)` can read. Class names put together at run time would not be found by
  // Tailwind.
  const { soft, solid } = themeOfSessionType(card.mode)
  return (
    <button
      type="button"
      aria-keyshortcuts={card.key}
      style={{ '--soft': soft, '--solid': solid } as CSSProperties}
      className="focus-ring group relative flex items-center gap-4 rounded-xl border bg-linear-160 from-(--soft) bg-origin-border to-transparent to-80% p-4 text-left transition hover:border-(--solid) md:flex-col md:items-start md:p-5 motion-safe:md:hover:-translate-y-0.5"
      onClick={onLaunch}
    >
      <SessionTypeTile type={card.mode} className="size-12 rounded-xl" />
      <KeyHint className="absolute top-5 right-5 text-muted-foreground uppercase max-md:hidden">
        {card.key}
      </KeyHint>
      <span className="min-w-0 flex-1">
        <span className="block text-base font-semibold tracking-tight md:text-xl">{t(card.title)}</span>
        <span className="text-muted-foreground">{t(card.sub)}</span>
      </span>
      <span className="flex items-center gap-1.5 font-medium dark:text-(--solid)">
        <span className="max-md:sr-only">{t(card.cta)}</span>
        <ArrowRight
          aria-hidden
          className="size-4 transition-transform motion-safe:group-hover:translate-x-0.5"
        />
      </span>
    </button>
  )
}

/**
 * Looks like a button but is a real link: `asChild` hands the button's styles to `Link`, so
 * opening in a new tab works. Long titles are cut off, while the note after them is left to the
 * caller.
 */
function RoomChip({
  path,
  type,
  title,
  note,
}: {
  path: string
  type: string
  title: string
  note?: ReactNode
}) {
  return (
    <Button asChild variant="outline" className="rounded-full border-border pl-1.5">
      <Link to={path}>
        <SessionTypeTile type={type} className="size-6 rounded-full" />
        <span className="max-w-52 truncate">{title}</span>
        {note}
      </Link>
    </Button>
  )
}

/**
 * Offers the planned sessions. A quick session opens a new room, where guests with the link of a
 * planned one don't come.
 */
function DueSessions() {
  const t = useRoomTranslation()
  // `id` and `when` are taken out of each session and the rest is spread onto `RoomChip`, so the
  // hook has to supply `path`, `type` and `title` under exactly these names.
  const sessions = useDueSessions()
  // Leaves out the heading as well, so nobody is told of planned sessions when there are none.
  if (sessions.length === 0) return null
  return (
    <section className="flex flex-col gap-3">
      <Eyebrow>{t('Planned for now: your guests come here')}</Eyebrow>
      <div className="flex flex-wrap gap-2">
        {sessions.map(({ id, when, ...session }) => (
          <RoomChip key={id} {...session} note={<span className="text-muted-foreground">{when}</span>} />
        ))}
      </div>
    </section>
  )
}

function RecentRooms() {
  const t = useTranslation()
  // `host` and `isLive` are optional extras of a chip: the host's name appears if there is one,
  // and the dot only while the room is live. A room with neither shows just its title.
  const rooms = useRecentRooms()
  if (rooms.length === 0) return null
  return (
    <section className="flex flex-col gap-3">
      <Eyebrow>{t('Or jump back into')}</Eyebrow>
      <div className="flex flex-wrap gap-2">
        {rooms.map(({ id, title, type, host, isLive, path }) => (
          <RoomChip
            key={id}
            {...{ path, type, title }}
            note={
              <>
                {host && <span className="max-w-40 truncate text-muted-foreground">{host}</span>}
                {isLive && <LiveDot />}
              </>
            }
          />
        ))}
      </div>
    </section>
  )
}

/** The quick launch: one card and one key for each kind of session, and the way into somebody else's room. */
export function LaunchDock() {
  const t = useRoomTranslation()
  const launch = useLaunchSession()
  // Decides the wording and whether the cards and `DueSessions` are mounted at all. When they
  // aren't, the hook that reads planned sessions doesn't run either.
  const { canLaunch } = useConsoleAccess()
  // Key presses bubble up here from everything in the dialog, the room name field included, so
  // `plainKeyOf` gets the native event and its result decides whether a press counts as a
  // shortcut.
  const launchByKey = ({ nativeEvent }: KeyboardEvent) => {
    const card = QUICK_LAUNCH_MODES.find(({ key }) => key === plainKeyOf(nativeEvent))
    // Keys that belong to no mode find no card and are left alone. For example, 'w' finds the
    // webinar card and launches 'webinar', just as a click on it does.
    if (card) launch(card.mode)
  }
  // The open state is kept outside, under the name 'launch', so other code can open the dock with
  // `openOverlay('launch')`. As this dialog has no trigger of its own, `focusOpener` takes care of
  // the focus on closing.
  return (
    <Dialog {...useOverlayDialog('launch')}>
      <DialogContent
        closeButton={false}
        aria-describedby={undefined}
        onCloseAutoFocus={focusOpener}
        onKeyDown={launchByKey}
        overlayClassName="backdrop-blur-md"
        className="max-h-[calc(100dvh-2rem-2*env(safe-area-inset-top))] max-w-4xl gap-6 p-5 md:gap-8 md:p-8"
      >
        <div className="flex flex-col gap-1 pr-12">
          <Eyebrow className="text-primary">{canLaunch ? t('Launch a session') : t('Join a room')}</Eyebrow>
          <DialogTitle className="text-2xl md:text-3xl">
            {canLaunch ? t('What are we doing right now?') : t('What room do you want to enter?')}
          </DialogTitle>
        </div>
        {canLaunch && <DueSessions />}
        {canLaunch && (
          <div className="grid gap-3 md:grid-cols-3 md:gap-4">
            {QUICK_LAUNCH_MODES.map((card) => (
              <ModeCard key={card.mode} card={card} onLaunch={() => launch(card.mode)} />
            ))}
          </div>
        )}
        <section className="flex flex-col gap-3">
          <Eyebrow>{canLaunch ? t('Or enter someone else’s room') : t('Enter a room')}</Eyebrow>
          <JoinRoomForm help={t('Just type the host’s room name. A room link works too.')} />
        </section>
        <RecentRooms />
        <DialogClose asChild>
          <Button
            variant="outline"
            size="icon"
            aria-label={t('Close launch dock')}
            className="absolute top-4 right-4 size-11 rounded-full border-border md:top-7 md:right-7"
          >
            <X aria-hidden />
          </Button>
        </DialogClose>
      </DialogContent>
    </Dialog>
  )
}
