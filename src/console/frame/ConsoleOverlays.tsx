/*
 * Mounts the layers that lie over the console, chosen by viewport width and by whether tab access
 * is known. The navigation sheet reads its open state from the single `overlay` field of the frame
 * state, so opening another overlay closes it without a call between the two. The toast has its
 * own field there and can show beside any of them.
 */
import { Dialog, DialogDescription, DialogTitle } from '@/components/ui/Dialog'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { useTranslation } from '@/lib/language/translate'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import { useConsoleAccess } from '../access/WorkspaceProvider'
import { LaunchDock } from '../launch/LaunchDock'
import { MobileRoomEntrySheet } from '../launch/MobileRoomEntrySheet'
import { ConsoleToast } from './ConsoleToast'
import { focusOpener, useOverlayDialog } from './frameState'
import { LiveActivityRail } from './live/LiveActivityRail'
import { ConsoleCommandPalette } from './palette/ConsoleCommandPalette'
import { ConsoleSidebar } from './sidebar/ConsoleSidebar'

/**
 * `focusOpener` replaces the dialog's own return of focus, which would otherwise pull the focus
 * out of an overlay that has just taken this one's place.
 */
function NavigationSheet() {
  const t = useTranslation()
  return (
    <Dialog {...useOverlayDialog('navigation')}>
      <SideSheetContent
        side="left"
        closeButton={false}
        onCloseAutoFocus={focusOpener}
        className="w-80 gap-0 bg-sidebar p-0"
      >
        <DialogTitle className="sr-only">{t('Admin navigation')}</DialogTitle>
        <DialogDescription className="sr-only">{t('Navigate between admin sections.')}</DialogDescription>
        <ConsoleSidebar />
      </SideSheetContent>
    </Dialog>
  )
}

/** Everything that opens over the console's content. */
export default function ConsoleOverlays() {
  const isPhone = useIsNarrowViewport()
  // The navigation sheet does not wait for access, as the phone header offers its menu button from
  // the start.
  const { tabAccessUnresolved } = useConsoleAccess()
  return (
    <>
      {isPhone && <NavigationSheet />}
      {!tabAccessUnresolved && (
        <>
          <ConsoleCommandPalette />
          <LaunchDock />
          {isPhone ? <MobileRoomEntrySheet /> : <LiveActivityRail />}
        </>
      )}
      <ConsoleToast />
    </>
  )
}
