import type { AnyRecord } from '@protocol/fields'
import { StudioGateScreen } from '@/entry/status-screens/StudioGateScreen'
import { useStartLabel } from '@/entry/status-screens/useStartLabel'
import { NEVER_STARTED, wasNeverStarted } from '@/public/model/event-state/eventQuestions'
import { type EventBrand, usePublicWebinar } from './usePublicWebinar'

interface BeforeStartProps {
  brand: EventBrand
  title: string
  webinar: AnyRecord | null
  address: { webinarId: string }
}

/** Where an attendee waits whom nobody has to let in, until the host starts. */
export default function BeforeStart({ brand, title, address, ...found }: BeforeStartProps) {
  // The host may move the start while people wait.
  const webinar = usePublicWebinar(address.webinarId, { isKeptFresh: true }).webinar ?? found.webinar
  const startLabel = useStartLabel(webinar)
  return (
    <StudioGateScreen
      ownerBrand={brand.owner}
      colors={brand.colors}
      roomName={title}
      startLabel={startLabel}
      {...(wasNeverStarted(webinar) && { reason: NEVER_STARTED, next: null })}
    />
  )
}
