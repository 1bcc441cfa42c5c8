/*
 * Shows the pending pick as a dialog, and nothing while there is none. A pick with a problem gets
 * the permission panel, one without gets the grid of sources. Closing the dialog answers the pick
 * with null, which cancels it.
 */
import { useSyncExternalStore } from 'react'
import { Dialog, DialogContent } from '@/components/ui/Dialog'
import {
  DialogAmbientGlow,
  STUDIO_DIALOG_OVERLAY_STYLE,
  STUDIO_DIALOG_PANEL_STYLE,
} from '@/components/ui/studioDialog'
import { cn } from '@/lib/look/classNames'
import {
  chooseScreenShareSource,
  getPendingScreenSharePick,
  subscribeScreenSharePicks,
} from '@/lib/platform/screenSharePicks'
import { ScreenRecordingPermissionPanel } from './ScreenRecordingPermissionPanel'
import { ScreenShareSourceGrid } from './ScreenShareSourceGrid'

/** The desktop shell's question which screen or window to share. While it is not mounted, every pick is cancelled. */
export default function DesktopScreenPicker() {
  const pick = useSyncExternalStore(subscribeScreenSharePicks, getPendingScreenSharePick)
  if (!pick) return null
  // The dialog is open as long as a pick is pending. The grid's key is the request, so a new pick
  // does not inherit the tab or selection of the last.
  return (
    <Dialog open onOpenChange={() => chooseScreenShareSource(null)}>
      <DialogContent
        overlayClassName={STUDIO_DIALOG_OVERLAY_STYLE}
        className={cn(STUDIO_DIALOG_PANEL_STYLE, 'flex flex-col', pick.problem ? 'max-w-lg' : 'max-w-3xl')}
      >
        <DialogAmbientGlow />
        {pick.problem ? (
          <ScreenRecordingPermissionPanel />
        ) : (
          <ScreenShareSourceGrid key={pick.requestId} pick={pick} />
        )}
      </DialogContent>
    </Dialog>
  )
}
