import { Suspense, useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import {
  isUsableDestination,
  type RtmpDestination,
  useRtmpDestinations,
} from '@/components/streaming/savedDestinations'
import { StreamPlatformTile } from '@/components/streaming/StreamPlatformIcon'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Skeleton } from '@/components/ui/Skeleton'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { type RtmpPlatform, STREAM_PLATFORMS } from '@/lib/streamPlatforms'
import type { RtmpDestinationForm } from './rtmpForm'

const RtmpDestinationsDialog = lazyPage(() => import('./RtmpDestinationsDialog'))

const RTMP_PLATFORMS = STREAM_PLATFORMS.filter((platform) => !platform.managed)

interface PlatformCardProps {
  platform: (typeof RTMP_PLATFORMS)[number]
  destinations: readonly RtmpDestination[]
  onOpen: () => void
}

function PlatformCard({ platform, destinations, onOpen }: PlatformCardProps) {
  const t = useTranslation()
  return (
    <button
      type="button"
      aria-haspopup="dialog"
      onClick={onOpen}
      className="focus-ring flex h-18 min-w-0 items-center gap-3 rounded-xl border bg-card px-4 text-left transition-colors hover:bg-accent/50"
    >
      <StreamPlatformTile platform={platform.id} />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-sm font-medium">{t(platform.name)}</span>
        <span className="block truncate text-xs text-muted-foreground">
          {destinations.map(({ label }) => label).join(', ') || t('Add a destination')}
        </span>
      </span>
      {destinations.some(isUsableDestination) && <Badge variant="success">{t('Ready')}</Badge>}
    </button>
  )
}

/** The "Live Streaming" category of the integrations: a card for each platform, which opens its destinations. */
export function StreamDestinationCards() {
  const t = useTranslation()
  const { data, error, refetch } = useRtmpDestinations()
  const [provider, setProvider] = useState<RtmpPlatform | null>(null)
  // In memory only: a draft can hold a stream key.
  const [drafts, setDrafts] = useState<Partial<Record<RtmpPlatform, RtmpDestinationForm | null>>>({})
  const destinationsOf = (id: RtmpPlatform) => data?.destinations.filter((one) => one.provider === id) ?? []
  const retry = (
    <Button variant="outline" size="sm" onClick={() => void refetch()}>
      {t('Try again')}
    </Button>
  )
  return (
    <section className="flex flex-col gap-4">
      <div>
        <h2 className="text-base font-semibold">{t('Live Streaming')}</h2>
        <p className="text-sm text-muted-foreground">
          {t('Save your stream keys once, then go live from the Studio without pasting them.')}
        </p>
      </div>
      {data?.notice && <Alert severity="info">{t(data.notice)}</Alert>}
      {error && !data ? (
        <Alert title={describeFailure(t, error, t('Could not load saved destinations'))} action={retry} />
      ) : (
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-2 xl:grid-cols-3">
          {RTMP_PLATFORMS.map((platform) =>
            data ? (
              <PlatformCard
                key={platform.id}
                platform={platform}
                destinations={destinationsOf(platform.id)}
                onOpen={() => setProvider(platform.id)}
              />
            ) : (
              <Skeleton key={platform.id} className="h-18 rounded-xl" />
            ),
          )}
        </div>
      )}
      {provider && (
        <Suspense>
          <RtmpDestinationsDialog
            provider={provider}
            destinations={destinationsOf(provider)}
            savedDraft={drafts[provider] ?? null}
            onDraftChange={(draft) => setDrafts((before) => ({ ...before, [provider]: draft }))}
            onRefresh={async () => (await refetch()).isSuccess}
            onClose={() => setProvider(null)}
          />
        </Suspense>
      )}
    </section>
  )
}
