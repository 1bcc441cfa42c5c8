import { Suspense, useState, type ReactNode } from 'react'
import { useSearchParams } from 'react-router'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { EndedWebinarContext } from './endedWebinar'
import type { Opening } from './EventCheck'

/** Only links to an event need this file, and they preload it before the application runs. */
const EventCheck = lazyPage(() => import('./EventCheck'))

export interface EventJoinLifecycleGateProps {
  children: ReactNode
  /** Also opens for an ended webinar. The page behind sends away people who don't manage it. */
  managersMayReopen?: boolean
}

/**
 * Keeps a live page shut while the event in its address cannot be joined. The gate never shuts
 * again: a later change of the event's record must not end a running meeting.
 */
export function EventJoinLifecycleGate({ children, managersMayReopen = false }: EventJoinLifecycleGateProps) {
  const t = useTranslation()
  const [address] = useSearchParams()
  const eventId = address.get('webinarId') || address.get('webinar_id') || ''
  const [lastOpening, setLastOpening] = useState<Opening | null>(null)
  const opening = lastOpening?.eventId === eventId ? lastOpening : null
  if (eventId && !opening && address.get('recorder') !== 'true')
    return (
      <Suspense fallback={<LoaderScene variant="screen" label={t('Loading event…')} brand="neutral" />}>
        <EventCheck eventId={eventId} managersMayReopen={managersMayReopen} onOpen={setLastOpening} />
      </Suspense>
    )
  return <EndedWebinarContext value={opening?.endedWebinarId ?? ''}>{children}</EndedWebinarContext>
}
