import { useEffect } from 'react'
import { getTelehealthVisitRoom } from '@/realtime/room/credentials/clinic/telehealthVisitRoom'
import { forgetWarmHandoffClaimForRoom } from '@/realtime/room/credentials/clinic/warmHandoffClaim'
import { SpecialistReleasedScreen } from './SpecialistScreens'

/** Where a specialist lands after the call. Their claim is spent, and leaves the device. */
export default function WarmHandoffThanksPage() {
  useEffect(() => forgetWarmHandoffClaimForRoom(getTelehealthVisitRoom()), [])
  return <SpecialistReleasedScreen variant="left" />
}
