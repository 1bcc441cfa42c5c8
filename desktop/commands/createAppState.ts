/*
 * Collects the values for the desktop settings from the app, the zoom, the updates and the window.
 * A page can ask for them, or they are pushed to one page or to all studio windows. Nothing is
 * stored here, so each state is read fresh.
 */
import { DESKTOP_CHANNELS } from '@protocol/desktopChannels'
import type { DesktopAppState, DesktopPlatform } from '@/lib/platform/desktopBridge'
import type { Page, Runtime } from '../runtime/Runtime'
import type { UpdateControls } from '../updates/UpdateControls'
import type { StudioWindows } from '../windows/createStudioWindows'
import { MAX_ZOOM_FACTOR, MIN_ZOOM_FACTOR } from './createDesktopZoom'

interface StateSources {
  runtime: Runtime
  windows: StudioWindows
  getZoomFactor: () => number
  getUpdateStatus: UpdateControls['getStatus']
}

export type AppState = ReturnType<typeof createAppState>

/** What the desktop settings of the application show. */
export function createAppState({ runtime, windows, getZoomFactor, getUpdateStatus }: StateSources) {
  // Only `fullScreen` depends on the page; it is false if the page has no studio window.
  const desktopAppState = (page: Page): DesktopAppState => ({
    version: runtime.app.getVersion(),
    platform: runtime.platform as DesktopPlatform,
    zoomFactor: getZoomFactor(),
    minZoomFactor: MIN_ZOOM_FACTOR,
    maxZoomFactor: MAX_ZOOM_FACTOR,
    fullScreen: windows.findStudioWindow(page)?.win.isFullScreen() ?? false,
    update: getUpdateStatus(),
  })
  function sendDesktopAppState(page: Page): void {
    // A page can be gone by the time a change is told, and sending to it would throw.
    if (!page.isDestroyed()) page.send(DESKTOP_CHANNELS.appState, desktopAppState(page))
  }
  function broadcastDesktopAppState(): void {
    for (const { contents } of windows.allStudioWindows()) sendDesktopAppState(contents)
  }
  return { desktopAppState, sendDesktopAppState, broadcastDesktopAppState }
}
