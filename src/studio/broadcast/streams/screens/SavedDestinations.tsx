/*
 * Lists one platform's saved destinations with a button to start each, and supplies the loading
 * and error display and the link to the page where keys are managed. The caller owns the query and
 * passes its result in; while that is loading or has failed, the state display takes the place of
 * the rows. A click hands the destination back to the caller, which does the starting and reports
 * progress through launchingId and streams. The link and the state display are exported for use in
 * other screens as well.
 */
import { ExternalLink } from 'lucide-react'
import { describeFailure } from '@/components/actions/useAction'
import {
  isUsableDestination,
  MANAGE_DESTINATIONS_PATH,
  type RtmpDestination,
  type useRtmpDestinations,
} from '@/components/streaming/savedDestinations'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import type { StreamPlatform } from '@/lib/streamPlatforms'
import type { LiveStreamDestination } from '../streamDestination'

/**
 * Taken from the hook's return type, so it follows the query without a second definition. The hook
 * is imported as a type: calling it is left to the component above.
 */
type Saved = ReturnType<typeof useRtmpDestinations>

/** Opens the page of the stream keys beside the Studio. */
export function ManageKeysLink({ children }: { children: string }) {
  // A new tab keeps the Studio page, and whatever runs in it, open.
  return (
    <a
      href={MANAGE_DESTINATIONS_PATH}
      target="_blank"
      rel="noopener noreferrer"
      className="focus-ring flex shrink-0 items-center gap-1.5 rounded text-sm font-medium text-primary hover:underline"
    >
      {children}
      <ExternalLink aria-hidden className="size-3.5" />
    </a>
  )
}

/** What stands in place of the saved destinations while they load, or when they could not. */
export function SavedDestinationsState({ saved }: { saved: Saved }) {
  // The error is checked first and everything else counts as loading, so this must be rendered in
  // one of those two states. With data at hand it would show a spinner that does not go away.
  const t = useTranslation()
  if (saved.isError)
    return (
      <Alert severity="warning">
        {describeFailure(t, saved.error, t('Could not load saved destinations'))}
      </Alert>
    )
  return (
    <p role="status" className="flex items-center gap-2 py-3 text-sm text-muted-foreground">
      <Spinner className="size-4" />
      {t('Loading saved destinations')}
    </p>
  )
}

interface SavedDestinationsProps {
  platform: StreamPlatform
  saved: Saved
  /**
   * All streams of the session, not just this platform's: their number decides between "Add" and
   * "Go Live".
   */
  streams: readonly LiveStreamDestination[]
  /** The destination that is being started. */
  launchingId: string | null
  /** Absent while something else is under way. */
  onLaunch?: (destination: RtmpDestination) => void
}

function SavedRows({ platform, saved, streams, launchingId, onLaunch }: SavedDestinationsProps) {
  const t = useTranslation()
  // Destinations of other platforms and unusable ones are dropped. If nothing is left, the hint to
  // add one appears, even when other platforms have saved destinations.
  const rows =
    saved.data?.destinations.filter((one) => one.provider === platform.id && isUsableDestination(one)) ?? []
  if (rows.length === 0) {
    return (
      <p className="rounded-xl border border-dashed px-4 py-3 text-sm text-muted-foreground">
        {t('No saved {name} destinations yet. Add one in Integrations to avoid pasting keys here.', {
          name: t(platform.name),
        })}
      </p>
    )
  }
  return rows.map((destination) => {
    const { id, label, rtmpUrl } = destination
    // A stream that ended in an error does not count as live, so its button stays available for
    // another try. Any other status, connecting included, blocks a second start of the same
    // destination.
    const isLive = streams.some(({ destinationId, status }) => destinationId === id && status !== 'error')
    // Failed streams count here. If the one stream in the list is this destination with status
    // "error", the row is not live and its button reads "Add". With an empty list it reads "Go
    // Live", and while this row is being started, "Starting" takes precedence over both. A missing
    // onLaunch disables every row, not just the one under way.
    const idleLabel = streams.length > 0 ? t('Add') : t('Go Live')
    return (
      <div
        key={id}
        role="group"
        aria-label={label}
        className="flex items-center gap-3 rounded-xl border bg-card py-2 pr-2 pl-4"
      >
        <div className="min-w-0 flex-1">
          <p className="truncate text-sm font-medium">{label || t(platform.name)}</p>
          <p className="truncate font-mono text-xs text-muted-foreground">{rtmpUrl}</p>
        </div>
        <Button variant="outline" disabled={isLive || !onLaunch} onClick={() => onLaunch?.(destination)}>
          {launchingId === id && <Spinner />}
          {isLive && t('Live')}
          {!isLive && (launchingId === id ? t('Starting') : idleLabel)}
        </Button>
      </div>
    )
  })
}

/** A platform's saved destinations, each started without its key ever reaching the page. */
export function SavedDestinations(props: SavedDestinationsProps) {
  const t = useTranslation()
  const { saved } = props
  return (
    <section className="flex flex-col gap-2">
      <div className="flex items-start justify-between gap-3">
        <div>
          <h4 className="text-sm font-medium">{t('Saved destinations')}</h4>
          <p className="text-xs text-muted-foreground">
            {t('Manage keys in Admin Integrations, then launch here without exposing them.')}
          </p>
        </div>
        <ManageKeysLink>{t('Manage')}</ManageKeysLink>
      </div>
      {saved.isLoading || saved.isError ? <SavedDestinationsState saved={saved} /> : <SavedRows {...props} />}
    </section>
  )
}
