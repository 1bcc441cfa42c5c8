/*
 * Lays out the live session and keeps the page fit for watching while it is mounted. From the
 * viewer it derives a meeting state, and it provides both through context, so the header, stage,
 * toolbar and side panel can read them without props. The choice of panel and the audio-only wish
 * live here because several of those parts share them. Hooks tie the page and the socket to the
 * session and undo their work on unmount.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import { OxaLiveProvider } from '@/assistant/live/session/oxaPresence'
import { useOxaLiveSession } from '@/assistant/live/session/useOxaLiveSession'
import { buildLoaderBrand } from '@/components/loading/loaderBrand'
import { LeavingSessionOverlay } from '@/entry/status-screens/LeavingSessionOverlay'
import { markLiveSession } from '@/lib/live/liveSession'
import { useLive } from '@/lib/live/useLive'
import { followVisibleHeight } from '@/lib/look/followVisibleHeight'
import { setAudioSessionMeetingActive } from '@/lib/platform/audioSession'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { holdMeetingWakeLock, releaseMeetingWakeLock } from '@/lib/platform/wakeLock'
import { toast } from '@/lib/toasts/toast'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { AUDIO_ONLY_KEY } from '../identity/viewerKeys'
import type { OpenViewerSession } from '../join/OpenViewerSession'
import { viewerMeetingState } from '../room/state/viewerMeetingState'
import type { EventBrand } from '../waiting-room/usePublicWebinar'
import { usePrivateAnswers, usePrivateNotices } from './chat/privateMessages'
import { type PanelName, SidePanel } from './SidePanel'
import { ViewerStage } from './stage/ViewerStage'
import { ViewerSessionContext } from './useViewerSession'
import { ViewerHeader, ViewerToolbar } from './widgets/ViewerBars'

const ANNOUNCEMENT_MS = 12_000

interface WatchingProps {
  viewer: OpenViewerSession
  brand: EventBrand
  title: string
  firstPanel: PanelName
}

/** While somebody watches, the screen stays on, nothing reloads the page, and the host's announcements reach them. */
function useLivePage({ room: { socket } }: OpenViewerSession): void {
  useEffect(() => {
    // `followVisibleHeight` is given this signal to stop by, whereas the other holds each have a
    // release of their own in the cleanup.
    const page = new AbortController()
    followVisibleHeight(page.signal)
    const unmark = markLiveSession()
    holdMeetingWakeLock()
    void setAudioSessionMeetingActive(true)
    // Every hold taken above needs its counterpart here. The empty dependency list means they are
    // taken on mount and released on unmount, not with each change of session.
    return () => {
      page.abort()
      unmark()
      releaseMeetingWakeLock()
      void setAudioSessionMeetingActive(false)
    }
  }, [])
  useEffect(() => {
    // The same function object must go to `on` and `off`, or the listener would stay behind and an
    // announcement could show twice after a change of socket.
    const announce = ({ senderName, message }: { senderName: string; message: string }) =>
      void toast(senderName, { description: message, duration: ANNOUNCEMENT_MS })
    socket.on('meeting-state:broadcast-message', announce)
    return () => void socket.off('meeting-state:broadcast-message', announce)
  }, [socket])
}

function useAudioOnly() {
  // Storage is read only for the first render, and only the exact text 'true' turns the mode on. A
  // missing entry means off.
  const [isOn, setIsOn] = useState(() => readStorageItem('localStorage', AUDIO_ONLY_KEY) === 'true')
  // Writes the wish to storage as well as to state, so the next mount starts with it.
  const set = (wish: boolean) => {
    setIsOn(wish)
    writeStorageItem('localStorage', AUDIO_ONLY_KEY, String(wish))
  }
  return { isOn, set }
}

/** The session itself: the stage, with chat and questions beside it, or under it on an upright phone. */
export default function Watching({ viewer, brand, title, firstPanel }: WatchingProps) {
  // Rebuilt only for another viewer, as after a renewed identity. A new object on each render
  // would make all readers of the context render again.
  const meetingState = useMemo(() => viewerMeetingState(viewer.room, viewer.attendee), [viewer])
  const oxa = useOxaLiveSession({ room: meetingState, audience: true })
  const isLeaving = useLive(viewer.state, (state) => state.isLeaving)
  // `firstPanel` is only the starting value. Later choices, including null for closed, are kept
  // here.
  const [panel, setPanel] = useState<PanelName | null>(firstPanel)
  // Keeps one identity across renders, as it is handed both to the private notices and to the
  // stage.
  const openChat = useCallback(() => setPanel('chat'), [])
  const audioOnly = useAudioOnly()
  const loaderBrand = buildLoaderBrand({ ownerBrand: brand.owner, brandKit: brand })
  useLivePage(viewer)
  usePrivateAnswers(viewer)
  // Told whether the chat is the chosen panel, and given the means to open it.
  usePrivateNotices(viewer.room.socket, panel === 'chat', openChat)

  // While leaving, the whole layout is hidden and the overlay stands beside it, not inside it,
  // where it would be hidden too. The overlay's retry reloads the page.
  return (
    <ViewerSessionContext value={viewer}>
      <MeetingStateContext value={meetingState}>
        {/* It stays mounted while the attendee leaves: the stage has yet to leave the media channel. */}
        <div
          hidden={isLeaving}
          data-viewer
          className="dark relative top-(--studio-viewport-top) flex h-[var(--studio-viewport-height,100dvh)] flex-col bg-background text-foreground"
        >
          <ViewerHeader owner={brand.owner} title={title} />
          <div className="flex min-h-0 flex-1 upright:flex-col">
            <main className="flex min-h-0 min-w-0 flex-1 flex-col md:px-3">
              <OxaLiveProvider value={oxa}>
                <ViewerStage audioOnly={audioOnly} loaderBrand={loaderBrand} onOpenChat={openChat} />
              </OxaLiveProvider>
              <ViewerToolbar audioOnly={audioOnly} panel={panel} onPanel={setPanel} />
            </main>
            <SidePanel panel={panel} onPanel={setPanel} />
          </div>
        </div>
        {isLeaving && (
          <LeavingSessionOverlay loaderBrand={loaderBrand} onRetryNavigation={() => location.reload()} />
        )}
      </MeetingStateContext>
    </ViewerSessionContext>
  )
}
