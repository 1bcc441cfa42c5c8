/*
 * Carries out two actions on the viewer's page, switching fullscreen and copying an invite link.
 * Each first checks that the browser offers the feature, and shows a failure as a toast instead of
 * rejecting, so callers may ignore the promise.
 */
import { translate } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import type { Attendee } from '../../join/ViewerSession'

export async function toggleViewerFullscreen(): Promise<void> {
  if (!document.fullscreenEnabled)
    return void toast.error(translate('Fullscreen is not available in this browser.'))
  try {
    // The whole document goes fullscreen, not the stage alone, and whichever element holds
    // fullscreen is released.
    await (document.fullscreenElement
      ? document.exitFullscreen()
      : document.documentElement.requestFullscreen())
  } catch (error) {
    logger.warn('[Viewer] fullscreen toggle failed:', error)
    toast.error(translate('Fullscreen is not available right now.'))
  }
}

/** Copies the way to this session, without anything that is the attendee's own. */
export async function copyViewerInviteLink({ roomId, isWebinar, webinarId }: Attendee): Promise<void> {
  if (!navigator.clipboard?.writeText)
    return void toast.error(translate('Clipboard copy is not available in this browser.'))
  // The query is built anew, not taken from the page's present one. A webinar gives
  // room=r1&type=webinar&webinarId=w1; a false or empty value spreads to nothing, which leaves
  // room=r1.
  const query = new URLSearchParams({
    room: roomId,
    ...(isWebinar && { type: 'webinar' }),
    ...(webinarId && { webinarId }),
  })
  try {
    await navigator.clipboard.writeText(toPublicAppUrl(`${window.location.pathname}?${query}`))
    toast.success(translate('Link copied to clipboard!'))
  } catch (error) {
    logger.warn('[Viewer] clipboard copy failed:', error)
    toast.error(translate('Could not copy the invite link.'))
  }
}
