import { useState } from 'react'
import { useOwnerBrandTitle } from '@/lib/branding/ownerBrand'
import type { LabSeat } from '@/entry/lab/labSeat'
import { EventJoinLifecycleGate } from '../event-gate/EventJoinLifecycleGate'
import { LabAudience } from './LabAudience'
import { LabEntrance } from './LabEntrance'

/**
 * Stands in for the Viewer in builds for those who build: the whole way of somebody with a link, and a bare room at its
 * end. Signed in as the host, the same link opens the event.
 */
export default function LabViewerPage() {
  const [seat, setSeat] = useState<LabSeat | null>(null)
  useOwnerBrandTitle(null)
  return (
    <EventJoinLifecycleGate>
      {seat ? <LabAudience seat={seat} /> : <LabEntrance onEnter={setSeat} />}
    </EventJoinLifecycleGate>
  )
}
