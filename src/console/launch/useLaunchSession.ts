/*
 * Carries out a launch: it gathers the current facts, asks decide for a step and then acts on it.
 * The step may show a notice, switch the tab, open a path or create a quick room first. Callers
 * can pass another rule, as the phone's sheet does, and keep the same handling of overlays,
 * messages and stored Studio choices.
 */
import { useNavigate } from 'react-router'
import { describeFailure } from '@/components/actions/useAction'
import { createQuickRoomLaunchUrl, QUICK_LIVE_STREAM_NAME } from '@/dashboard/rooms/quickRoom'
import { text } from '@/lib/language/translate'
import { removeStorageItem } from '@/lib/platform/storage'
import { isOfOwnWorkspace } from '@/lib/rooms/isOfOwnWorkspace'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { getUserId } from '@/lib/session/user'
import { useWorkspace } from '../access/WorkspaceProvider'
import { STUDIO_ROOMS_KEY } from '../data/rooms'
import { useAgenda } from '../data/sessions'
import { closeOverlay, showConsoleToast } from '../frame/frameState'
import { useConsoleAddress } from '../navigation/useConsoleAddress'
import { decideLaunch, type LaunchMode } from './decideLaunch'

/** Without these the Studio asks for camera and microphone again, instead of going on air as last time. */
const PREJOIN_KEYS = ['complete', 'completion', 'name', 'camera-on', 'mic-on', 'mic-intent-settled'].map(
  (name) => `halvo-prejoin-${name}`,
)

const LAUNCHING = {
  meeting: text('Meeting room · launching…'),
  webinar: text('Webinar room · launching…'),
  livestream: text('Live stream · launching…'),
}

/**
 * The options are passed on to createQuickRoomLaunchUrl, and the failure text is translated only
 * when it is needed.
 */
const QUICK_MEETING = { options: {}, failed: text('Quick Meeting could not be created. Please try again.') }
const QUICK_STREAM = {
  options: {
    sessionType: 'livestream',
    roomName: QUICK_LIVE_STREAM_NAME,
    extraParams: { configureStreaming: '1' },
  },
  failed: text('Live stream could not be created. Please try again.'),
}

/** The console's only way into a live room. */
export function useLaunchSession(decide = decideLaunch): (mode: LaunchMode) => void {
  const t = useRoomTranslation()
  const navigate = useNavigate()
  const { setConsoleTab } = useConsoleAddress()
  const { access, user, client } = useWorkspace()
  const agenda = useAgenda()

  // By now the overlay is closed and the launching message shown, so a failure must be reported
  // here. The user then stays on the current page, because navigation waits for the new room's
  // address.
  async function openQuickRoom({ options, failed }: { options: object; failed: string }) {
    try {
      const create = () => createQuickRoomLaunchUrl({ ...options, ownerUserId: getUserId(user) })
      await navigate(await client.change(STUDIO_ROOMS_KEY, create))
    } catch (failure) {
      showConsoleToast(describeFailure(t, failure, t(failed)), 'error')
    }
  }

  return (mode) => {
    // Rooms of other workspaces are removed before the decision. An owner who has only such rooms,
    // with no live meeting, therefore gets a quick room instead of the Studio's entry page.
    const rooms = agenda.rooms.filter((room) => isOfOwnWorkspace(room, user))
    const step = decide(mode, { ...agenda, rooms, access })
    if (!step) return
    if (step.do === 'stay') return showConsoleToast(t(step.notice), step.kind)
    // This comes after the "stay" return on purpose: the phone's sheet must remain open when its
    // notice asks the user to pick a room above.
    closeOverlay()
    if (step.do === 'turnAway') {
      if (step.notice) showConsoleToast(t(step.notice), 'info')
      if (step.tab) setConsoleTab(step.tab)
      return
    }
    showConsoleToast(t(LAUNCHING[mode]))
    // The keys must be gone before the navigation below, or the Studio could still find them. A
    // webinar keeps them.
    if (mode !== 'webinar') for (const key of PREJOIN_KEYS) removeStorageItem('sessionStorage', key)
    if (step.do === 'open') void navigate(step.path)
    else void openQuickRoom(mode === 'meeting' ? QUICK_MEETING : QUICK_STREAM)
  }
}
