/*
 * Lets the host choose saved destinations before entering the room, and hands the choice to the
 * caller as stream requests. Destinations come from a query, are narrowed to the usable ones, and
 * start out selected; the host's clicks record which ones to leave out. Continuing turns the
 * remaining ones into requests that carry ids and names but an empty URL and key. Skipping passes
 * an empty list through the same callback, so the caller handles one shape in both cases. Nothing
 * is started or stored here.
 */
import { ArrowLeft, ArrowRight, Check, LockKeyhole, type LucideIcon, Radio, Video } from 'lucide-react'
import { useState } from 'react'
import { TickerStrip } from '@/components/charts/TickerStrip'
import {
  isUsableDestination,
  type RtmpDestination,
  useRtmpDestinations,
} from '@/components/streaming/savedDestinations'
import { StreamPlatformTile } from '@/components/streaming/StreamPlatformIcon'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { streamPlatformOf } from '@/lib/streamPlatforms'
import { savedStreamRequest } from '../plannedStreams'
import type { StreamStartRequest } from '../streamDestination'
import { ManageKeysLink, SavedDestinationsState } from './SavedDestinations'

/**
 * These are translated at render time, not here, because the list is built once when the module
 * loads and the language is known to the component. The page passes the list to the ticker twice
 * over, making eight items out of four.
 */
const BAND_WORDS = [
  text('Choose destinations'),
  text('Keys stay private'),
  text('Camera check is next'),
  text('Go live prepared'),
]

interface PreLaunchStreamingSetupProps {
  roomDisplayName: string
  /**
   * An empty list is a valid choice and means that the host goes on without streaming. It comes
   * from the skip button, and also from the main button when nothing is selected.
   */
  onContinue: (choice: { streams: StreamStartRequest[] }) => void
  onBack: () => void
}

/**
 * Singular and plural are separate whole sentences, so that each can be translated as one. A count
 * of 0 gives "Continue without streaming", 1 gives "Continue with 1 destination" and 3 gives
 * "Continue with 3 destinations".
 */
function continueLabel(t: Translate, count: number): string {
  if (count === 0) return t('Continue without streaming')
  return count === 1
    ? t('Continue with {count} destination', { count })
    : t('Continue with {count} destinations', { count })
}

/**
 * The icon is renamed with a capital because JSX treats a lowercase tag as an HTML element.
 * Children are limited to a string, as they are placed inside a paragraph.
 */
function Assurance({ icon: Icon, title, children }: { icon: LucideIcon; title: string; children: string }) {
  return (
    <div className="flex gap-3">
      <Icon aria-hidden className="mt-0.5 size-5 shrink-0 text-success" />
      <div className="text-sm">
        <p className="font-medium">{title}</p>
        <p className="text-muted-foreground">{children}</p>
      </div>
    </div>
  )
}

function Introduction({ name }: { name: string }) {
  const t = useTranslation()
  return (
    <div className="flex flex-col items-start gap-5">
      <Badge variant="outline">
        <Radio aria-hidden />
        {t('Pre-launch streaming setup')}
      </Badge>
      <h1 className="text-3xl font-semibold tracking-tight text-balance lg:text-5xl">
        {t('Pick your platforms before the room opens.')}
      </h1>
      <p className="text-muted-foreground wrap-anywhere">
        {t(
          'Choose where {name} should stream. Then you will go to the normal camera and mic pre-launch page.',
          { name },
        )}
      </p>
      <Assurance icon={LockKeyhole} title={t('Stream keys stay encrypted')}>
        {t('This step sends destination IDs only. Saved keys never come back to the browser.')}
      </Assurance>
      <Assurance icon={Video} title={t('Camera check comes next')}>
        {t('You enter Studio off-air. Selected destinations only start broadcasting when you press Go Live.')}
      </Assurance>
    </div>
  )
}

/**
 * A toggle button without state of its own. The highlight and the filled circle are styled from
 * aria-pressed, so removing that attribute would lose the look of a selected row as well as its
 * meaning for screen readers. The title is read from the request that would be sent, so the name
 * shown here is the name the stream gets: the label, or the platform's name if the label is empty.
 */
function DestinationOption({
  destination,
  isSelected,
  onToggle,
}: {
  destination: RtmpDestination
  isSelected: boolean
  onToggle: () => void
}) {
  const t = useTranslation()
  // Picks the host out of an RTMP or RTMPS address for display. An optional user part up to the @
  // is skipped, so that credentials written into the address do not show, and the match stops at
  // the first slash or colon, which drops the port and the path. An address that does not fit
  // gives the generic text instead.
  const host = /^rtmps?:\/\/(?:[^/@]*@)?([^/:]+)/i.exec(destination.rtmpUrl)?.[1] ?? t('Saved RTMP server')
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      onClick={onToggle}
      className="group focus-ring flex items-center gap-3 rounded-xl border p-3 text-left transition-colors hover:bg-accent/50 aria-pressed:border-primary aria-pressed:bg-primary/10"
    >
      <StreamPlatformTile platform={destination.provider} />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-sm font-medium">{savedStreamRequest(destination).name}</span>
        <span className="block truncate text-xs text-muted-foreground">
          {t(streamPlatformOf(destination.provider).name)} · {host}
        </span>
      </span>
      <span className="grid size-6 place-items-center rounded-full border border-input text-primary-foreground group-aria-pressed:border-transparent group-aria-pressed:bg-primary">
        {isSelected && <Check aria-hidden className="size-3.5" />}
      </span>
    </button>
  )
}

/**
 * Holds the selection and reports it when the host moves on. Nothing is passed up on a toggle.
 */
function DestinationChoice({ onContinue }: Pick<PreLaunchStreamingSetupProps, 'onContinue'>) {
  const t = useTranslation()
  const saved = useRtmpDestinations()
  // Stores the ids that were deselected, not the selected ones. Everything is therefore selected
  // at first without an effect that waits for the data, and a destination that shows up in a later
  // load is selected too.
  const [leftOut, setLeftOut] = useState<readonly string[]>([])
  // After an error the list is emptied even if older data is still at hand, so that a choice is
  // not made from a list that could not be refreshed.
  const options = saved.isError ? [] : (saved.data?.destinations.filter(isUsableDestination) ?? [])
  // With options a, b and c, a click on b makes leftOut ["b"] and leaves a and c, so the button
  // reads "Continue with 2 destinations". A second click on b removes it from leftOut and brings
  // it back in its old place, since the order follows the options. The entries are the same
  // objects as in options, which is what the includes check on each row relies on.
  const selected = options.filter(({ id }) => !leftOut.includes(id))
  const toggle = (id: string) =>
    setLeftOut(leftOut.includes(id) ? leftOut.filter((other) => other !== id) : [...leftOut, id])
  // Keeps "No saved destinations yet" from appearing while the answer is still open. The main
  // button is disabled while loading but not after an error, so a failed load does not stop the
  // host from going on without streaming.
  const isUnknown = saved.isLoading || saved.isError
  return (
    <section className="flex min-w-0 flex-col gap-5 rounded-2xl border bg-card p-5 shadow-float sm:p-6">
      <div className="flex flex-wrap items-baseline justify-between gap-x-3">
        <h2 className="text-lg font-semibold">{t('Streaming destinations')}</h2>
        <ManageKeysLink>{t('Manage keys')}</ManageKeysLink>
        <p className="mt-1 w-full text-sm text-muted-foreground">
          {t('Select every platform that should receive this live stream.')}
        </p>
      </div>
      <div className="flex flex-col gap-2">
        {isUnknown && <SavedDestinationsState saved={saved} />}
        {!isUnknown && options.length === 0 && (
          <EmptyState
            icon={Radio}
            title={t('No saved destinations yet')}
            message={t(
              'Add YouTube, Facebook, Twitch, LinkedIn, X, or Custom RTMP in Admin Integrations, then come back here to launch without pasting keys.',
            )}
          />
        )}
        {options.map((option) => (
          <DestinationOption
            key={option.id}
            destination={option}
            isSelected={selected.includes(option)}
            onToggle={() => toggle(option.id)}
          />
        ))}
        {options.length > 0 && saved.data?.notice && (
          <p className="pt-1 text-xs text-warning">{t(saved.data.notice)}</p>
        )}
      </div>
      <div className="flex flex-col-reverse gap-2 sm:flex-row sm:justify-between">
        <Button variant="ghost" onClick={() => onContinue({ streams: [] })}>
          {t('Skip for this session')}
        </Button>
        <Button
          disabled={saved.isLoading}
          onClick={() => onContinue({ streams: selected.map(savedStreamRequest) })}
        >
          {continueLabel(t, selected.length)}
          <ArrowRight aria-hidden />
        </Button>
      </div>
    </section>
  )
}

/** The step before a quick live stream: the host picks where it will go. Nothing is broadcast yet. */
export default function PreLaunchStreamingSetup({
  roomDisplayName,
  onContinue,
  onBack,
}: PreLaunchStreamingSetupProps) {
  // An empty room name is replaced before it reaches the introduction, whose sentence is built
  // around it.
  const t = useTranslation()
  return (
    <div className="flex min-h-dvh flex-col bg-background bg-radial-[at_15%_20%] from-primary/15 to-60%">
      <header className="flex items-center justify-between p-4 sm:px-8">
        <Button variant="ghost" onClick={onBack}>
          <ArrowLeft aria-hidden />
          {t('Back to admin')}
        </Button>
        <Badge variant="secondary">{t('Step 1 of 2')}</Badge>
      </header>
      <main className="m-auto grid w-full max-w-6xl grid-cols-1 items-center gap-8 p-5 sm:p-8 lg:grid-cols-2 lg:gap-16">
        <Introduction name={roomDisplayName || t('Quick Live Stream')} />
        <DestinationChoice onContinue={onContinue} />
      </main>
      <div className="py-6 [&_.ticker-strip>div]:[animation-duration:34s]">
        <TickerStrip items={[...BAND_WORDS, ...BAND_WORDS].map((word) => t(word))} />
      </div>
    </div>
  )
}
