import type { AnyRecord } from '@protocol/fields'
import { StudioGateScreen } from '@/entry/status-screens/StudioGateScreen'
import { useStartLabel } from '@/entry/status-screens/useStartLabel'
import { NEVER_STARTED, wasNeverStarted } from '@/public/model/event-state/eventQuestions'
import type { EventBrand } from './usePublicWebinar'

interface BeforeStartProps {
  brand: EventBrand
  title: string
  webinar: AnyRecord | null
}

/** Where an attendee waits whom nobody has to let in, until the host starts. */
export default function BeforeStart({ brand, title, webinar }: BeforeStartProps) {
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
