/*
 * Renders a card for each platform that is not `managed` and opens the destinations dialog for the
 * one that is pressed. One query supplies the destinations of all platforms; they are filtered for
 * each card and for the dialog, so a refetch updates both. The drafts are kept here, above the
 * dialog, because closing unmounts it and its own state is lost.
 */
import { Suspense, useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { useRtmpDestinations } from '@/components/streaming/savedDestinations'
import { StreamPlatformTile } from '@/components/streaming/StreamPlatformIcon'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { type RtmpPlatform, STREAM_PLATFORMS } from '@/lib/streamPlatforms'
import { CHECKING, describeStreamCard } from '../page/cardStates'
import { IntegrationCard } from '../page/IntegrationCard'
import type { RtmpDestinationForm } from './rtmpForm'

/**
 * The dynamic import lets the dialog's code load apart from the cards.
 */
const RtmpDestinationsDialog = lazyPage(() => import('./RtmpDestinationsDialog'))

const RTMP_PLATFORMS = STREAM_PLATFORMS.filter((platform) => !platform.managed)

/** The "Live Streaming" category of the integrations: a card for each platform, which opens its destinations. */
export function StreamDestinationCards() {
  const t = useTranslation()
  const { data, error, refetch } = useRtmpDestinations()
  // Doubles as the open state: null means that no dialog is mounted.
  const [provider, setProvider] = useState<RtmpPlatform | null>(null)
  // In memory only: a draft can hold a stream key.
  const [drafts, setDrafts] = useState<Partial<Record<RtmpPlatform, RtmpDestinationForm | null>>>({})
  // Gives an empty list while nothing has loaded, so callers need no check of their own.
  const destinationsOf = (id: RtmpPlatform) => data?.destinations.filter((one) => one.provider === id) ?? []
  const retry = (
    <Button variant="outline" size="sm" onClick={() => void refetch()}>
      {t('Try again')}
    </Button>
  )
  // The cards show while the first load runs, with the state `CHECKING`, and stay beside the alert
  // when an error comes with data at hand. Only an error without data hides them. Drafts are
  // merged by platform, so keeping one for YouTube leaves one for Twitch alone. The dialog has its
  // own `Suspense`, so the cards stay visible while its code loads.
  return (
    <>
      {data?.notice && (
        <Alert severity="info" role="note" className="col-span-full">
          {t(data.notice)}
        </Alert>
      )}
      {error && (
        <Alert
          className="col-span-full"
          title={describeFailure(t, error, t('Could not load saved destinations'))}
          action={retry}
        />
      )}
      {(data || !error) &&
        RTMP_PLATFORMS.map(({ id, name }) => (
          <IntegrationCard
            key={id}
            tile={<StreamPlatformTile platform={id} />}
            name={t(name)}
            description={
              destinationsOf(id)
                .map(({ label }) => label)
                .join(', ') || t('Add a destination')
            }
            state={
              data ? describeStreamCard(destinationsOf(id), { isRehearsal: data.notice !== '' }) : CHECKING
            }
            onPress={() => setProvider(id)}
          />
        ))}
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
    </>
  )
}
