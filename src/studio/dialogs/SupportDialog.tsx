/*
 * Opens the support panel of the call with the room's key and the user, both read live from the
 * studio's entry.
 */
import { InCallSupportPanel } from '@/console/support/in-call/InCallSupportPanel'
import { useLive } from '@/lib/live/useLive'
import type { DialogProps } from '../places/Place'
import { useStudio } from '../state/useStudio'

export default function SupportDialog(dialog: DialogProps) {
  const { room, user } = useLive(useStudio().entry)
  return <InCallSupportPanel {...dialog} roomSlug={room.key} user={user} />
}
