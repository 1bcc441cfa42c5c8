/*
 * Puts the words "Waiting room" beside the host's brand by passing them as children to
 * `OwnerHeader`; the door icon is hidden from assistive technology, so the translated words alone
 * carry the meaning.
 */
import { DoorOpen } from 'lucide-react'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { useTranslation } from '@/lib/language/translate'
import { OwnerHeader } from '../../OwnerHeader'

/** The host's logo and name, and the words "Waiting room". */
export function WaitingRoomHeader({ ownerBrand }: { ownerBrand: OwnerBrand | null }) {
  const t = useTranslation()
  return (
    <OwnerHeader ownerBrand={ownerBrand}>
      <span className="flex shrink-0 items-center gap-2 text-sm text-muted-foreground">
        <DoorOpen aria-hidden className="size-4" />
        {t('Waiting room')}
      </span>
    </OwnerHeader>
  )
}
