/*
 * Shows what the room is streaming to and lets the host stop or configure it. Two sources are
 * combined: the page's own list of streams, and the room's state, which can say "live" even if
 * that list is empty. The button sums them up as counts and a warning tone, and the popover shows
 * cards for listed streams, rows for those of other pages, or a sentence when there is nothing to
 * list. Opening the popover triggers a read of either the plan or the other pages' streams,
 * depending on whether the room is live.
 */
import { Cast, ChevronDown, Plus } from 'lucide-react'
import { use, useState } from 'react'
import { StreamPlatformTile } from '@/components/streaming/StreamPlatformIcon'
import { Button } from '@/components/ui/Button'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isStreamActive } from '@/lib/streamPlatforms'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { ControlPlace, StudioControl } from '../../../controls/StudioControl'
import { useStudio } from '../../../state/useStudio'
import { streamsOf } from '../LiveStreams'
import { isOwnStream, type OtherStream } from '../streamDestination'
import { StreamCard } from './StreamCard'

const EMPTY_CLASSES = 'px-4 py-5 text-center text-sm text-balance text-muted-foreground'

/**
 * Shown if the room is live through another page, or through this one before a reload. The stream
 * can still be ended.
 */
function UnlistedStreams({ endsWithWebinar }: { endsWithWebinar: boolean }) {
  const t = useTranslation()
  const list = streamsOf(useStudio())
  const { isBusy } = useLive(list)
  // During a webinar there is no button here: the stream ends together with the webinar, so the
  // host gets an explanation instead.
  if (endsWithWebinar)
    return (
      <p className={EMPTY_CLASSES}>
        {t('Your attendees are watching this stream. It stops when you end the webinar.')}
      </p>
    )
  return (
    <div className="flex flex-col items-center gap-3 pb-4">
      <p className={`${EMPTY_CLASSES} pb-0`}>
        {t('This room is live. The stream was started on another page, or before this one was reloaded.')}
      </p>
      <Button variant="destructive" size="sm" disabled={isBusy} onClick={() => void list.stopLive()}>
        {t('End Stream')}
      </Button>
    </div>
  )
}

/** A destination that can only be stopped here: its settings are on the page that started it. */
function OtherStreamRow({ stream, place }: { stream: OtherStream; place: number }) {
  const t = useTranslation()
  const list = streamsOf(useStudio())
  const { isBusy } = useLive(list)
  // The place is the row's index, so a row moves up when one above it goes away. A click aimed at
  // the vanished row would then land on this one and stop the wrong destination. While
  // hasJustMoved is true, the click handler ends before it reaches stopOther.
  const hasJustMoved = useHasJustMoved(place)
  return (
    <li className="flex items-center gap-3 rounded-xl border bg-card p-3">
      <StreamPlatformTile platform={stream.platform} />
      <div className="min-w-0 flex-1">
        <p className="truncate text-sm font-medium">{stream.name}</p>
        <p className="text-xs text-muted-foreground">{t('Started on another page')}</p>
      </div>
      <Button
        variant="outline"
        size="sm"
        aria-label={t('Stop {name}', { name: stream.name })}
        disabled={isBusy}
        onClick={() => void (hasJustMoved || list.stopOther(stream))}
      >
        {t('Stop')}
      </Button>
    </li>
  )
}

/** The "Streams" button, and under it a card for each destination. */
export default function StreamsPanel() {
  const t = useTranslation()
  const studio = useStudio()
  const list = streamsOf(studio)
  const { streams, others, pending, needsAttention } = useLive(list)
  // A missing snapshot counts as no webinar. The result decides whether the unlisted stream can be
  // ended here, and it is passed on to the card of the platform's own stream; cards of outside
  // destinations don't get it.
  const webinarLive = useLive(studio.room, ({ snapshot }) => !!snapshot?.webinarLaunchedAt)
  // Comes from the room and not from the list, so it also covers streams that this page didn't
  // start.
  const isRoomLive = useLive(studio.room, ({ isLiveStreaming }) => isLiveStreaming)
  const { place, hidesCaptions, onUsed } = use(ControlPlace)
  const [isOpen, setIsOpen] = useState(false)
  const active = streams.filter(isStreamActive).length
  // Failed entries stay in the list and count separately from the active ones. One is enough to
  // turn the button to its warning tone.
  const failed = streams.filter(({ status }) => status === 'error').length
  // Live according to the room, yet with no entry here to show a card for.
  const isUnlisted = streams.length === 0 && isRoomLive
  // Joins the parts that apply. Two active and one failed give "2 active · 1 failed"; a live room
  // with no active entry gives "Live"; an idle one gives "0 active". Without the filter, the false
  // left by a failed count of zero would be printed.
  const counts = [
    // Another page has started what is on air.
    isRoomLive && active === 0 ? t('Live') : t('{count} active', { count: active }),
    failed > 0 && t('{count} failed', { count: failed }),
  ]
    .filter(Boolean)
    .join(' · ')
  // Runs when the popover itself asks to open or close. The two reads exclude each other, because
  // one needs the room to be off air and the other needs it live. Neither is awaited, so the
  // popover opens at once and the text follows when the list changes.
  const toggle = (isOpening: boolean) => {
    setIsOpen(isOpening)
    // The list below says what Go Live starts. The plan may have changed, or be that of the next event.
    if (isOpening && streams.length === 0 && !isRoomLive) void list.plan()
    // Read anew at each opening in a live room, since other pages can start or stop destinations
    // without this one taking part.
    if (isOpening && isRoomLive) void list.readOthers()
  }
  // Closes the popover, then opens the dialog. The request must be a new object each time, because
  // the dialog notices a new opening by identity. Without a platform it keeps its last tab. The
  // "Configure streams" button wraps the call in a function so that its click event isn't taken
  // for a platform.
  const configure = (platform?: string) => {
    setIsOpen(false)
    onUsed?.()
    studio.panels.openDialog('streaming', { request: { platform } })
  }
  return (
    <Popover open={isOpen} onOpenChange={toggle}>
      <PopoverTrigger asChild>
        <StudioControl
          icon={Cast}
          caption={t('Streams')}
          label={`${t('Streams')}: ${counts}`}
          tone={needsAttention || failed > 0 ? 'warning' : 'plain'}
          count={active}
          adornment={
            place === 'top-bar' &&
            !hidesCaptions && (
              <ChevronDown aria-hidden className="-ml-1 size-3.5 transition group-aria-expanded:rotate-180" />
            )
          }
        />
      </PopoverTrigger>
      <PopoverContent align="end" className="flex w-96 max-w-[calc(100vw-1rem)] flex-col gap-3 p-3">
        <div className="flex items-baseline justify-between gap-3 px-1">
          <h2 className="text-sm font-semibold">{t('Multi-Stream Manager')}</h2>
          <p className="text-xs text-muted-foreground tabular-nums">{counts}</p>
        </div>
        <section aria-label={t('Multi-Stream Manager')} className="max-h-[50dvh] overflow-y-auto">
          {isUnlisted && <UnlistedStreams endsWithWebinar={webinarLive} />}
          {streams.length === 0 && !isRoomLive && (
            <p className={EMPTY_CLASSES}>
              {pending.length > 0
                ? t('Go Live starts: {names}', { names: pending.map(({ name }) => name).join(', ') })
                : t('No active streams. Configure streams to start broadcasting.')}
            </p>
          )}
          <ul className="flex flex-col gap-2">
            {streams.map((stream) => (
              <StreamCard
                key={stream.id}
                stream={stream}
                endsWithWebinar={webinarLive && isOwnStream(stream)}
                onUpdate={(id, changes) => list.update(id, changes)}
                onRemove={(id) => void list.stopStreamDestination(id)}
                onOpenConfig={({ platform }) => configure(platform)}
              />
            ))}
            {isRoomLive &&
              others.map((other, index) => (
                <OtherStreamRow key={other.converterId} stream={other} place={index} />
              ))}
          </ul>
        </section>
        <Button variant="outline" onClick={() => configure()}>
          <Plus aria-hidden />
          {t('Configure streams')}
        </Button>
      </PopoverContent>
    </Popover>
  )
}
