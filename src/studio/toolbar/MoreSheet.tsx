/*
 * Shows, in a drawer, the toolbar and top bar controls that don't stay on a phone's bars. The
 * caller owns the open state; this component just reports that it should close.
 */
import { PartBoundary } from '@/components/parts/PartBoundary'
import { Drawer, DrawerContent, DrawerTitle } from '@/components/ui/Drawer'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { isNativeApp } from '@/lib/platform/device'
import { ControlPlace } from '../controls/StudioControl'
import type { DialogProps } from '../places/Place'
import { PlaceParts } from '../places/PlaceParts'
import { TOOLBAR } from '../places/toolbar'
import { TOP_BAR_CONTROLS } from '../places/topBar'

const PhoneAppStatus = lazyExtra(() => import('../top-bar/marks/PhoneAppStatus'))

/**
 * This is the exact opposite of the filter by which the two bars pick their phone controls, so a
 * control of these lists is either in its bar or here. One without `staysOnPhone` lands here.
 */
const MOVED_CONTROLS = [...TOOLBAR, ...TOP_BAR_CONTROLS].filter(({ staysOnPhone }) => !staysOnPhone)

/** The controls for which a phone's bars have no room. */
export default function MoreSheet({ isOpen, onClose }: DialogProps) {
  const t = useTranslation()
  // `onOpenChange` calls `onClose` just for a change to closed. Controls get the same `onClose` as
  // `onUsed`.
  return (
    // oxlint-disable-next-line jsx-a11y/no-autofocus -- the sheet is modal: keyboards must land inside it
    <Drawer autoFocus open={isOpen} onOpenChange={(isStillOpen) => isStillOpen || onClose()}>
      <DrawerContent overlayClassName="bg-black/40" aria-describedby={undefined}>
        <DrawerTitle className="sr-only">{t('More')}</DrawerTitle>
        <div className="mx-auto grid w-full max-w-2xl grid-cols-[repeat(auto-fill,minmax(5rem,1fr))] gap-y-2 px-3 pt-1 pb-5">
          <ControlPlace value={{ place: 'sheet', onUsed: onClose }}>
            <PlaceParts of={MOVED_CONTROLS} />
          </ControlPlace>
        </div>
        <PartBoundary id="phone-app-status">{isNativeApp() && <PhoneAppStatus />}</PartBoundary>
      </DrawerContent>
    </Drawer>
  )
}
