/*
 * Tells somebody why they are out of a room and offers at most one button back. Everything comes
 * from the query: the reason picks the headline, and findWayBack turns reason, room, invite and
 * webinar into a label and a path. Seat tokens are not read from the query but put back into the
 * path by restoreExitRegistrationToken.
 */
import { useLocation, useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { useOwnerBrandTitle } from '@/lib/branding/ownerBrand'
import { validateRoomLink } from '@/lib/links/roomLink'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'
import { beginRegistrationSwitchBack } from '@/realtime/room/credentials/registration/registrationSwitchBack'
import { resolveRejoinUrl } from '../links/exit/resolveRejoinUrl'
import {
  isRegistrationLinkScreen,
  parseDoorRefusalReason,
  registerPageUrl,
} from '../links/refusals/refusalScreens'
import { restoreExitRegistrationToken } from '../links/registration/exitRegistrationToken'

/**
 * A path that is null or empty leaves the page without a button.
 */
interface WayBack {
  label: string
  path: string | null
  onPress?: (path: string) => void
}

/** With the seat that the address must not show. */
function seatPath(room: string, inviteUrl: string): string | null {
  const path = restoreExitRegistrationToken(room, validateRoomLink(inviteUrl).path)
  // The device id joins whatever query there is: "/Viewer?room=r1" goes on with "&switch=",
  // "/my-room" with "?switch=".
  return path && `${path}${path.includes('?') ? '&' : '?'}switch=${getRegistrationDeviceId()}`
}

function findWayBack(exit: URLSearchParams): WayBack {
  const [reason = '', room = '', inviteUrl = '', webinar = ''] = [
    'reason',
    'room',
    'inviteUrl',
    'webinar',
  ].map((name) => exit.get(name) ?? '')
  // Has to come before the general case, because resolveRejoinUrl doesn't count this reason as
  // rejoinable and would answer null.
  if (reason === 'seat-in-use') return { label: 'Use it here', path: seatPath(room, inviteUrl) }
  // "door-link-invalid" ends here. "door-banned" goes on to resolveRejoinUrl, which gives null for
  // it. Without a webinar the register path is empty, so no button shows.
  if (isRegistrationLinkScreen(parseDoorRefusalReason(reason))) {
    return { label: 'Register', path: registerPageUrl(webinar) }
  }
  // The room fills in an invite that names none: "/Studio" with room "r1" leads to
  // "/Studio?roomId=r1".
  const path = restoreExitRegistrationToken(room, resolveRejoinUrl({ reason, inviteUrl, roomId: room }))
  return reason === 'opened-elsewhere'
    ? { label: 'Switch back', path, onPress: beginRegistrationSwitchBack }
    : { label: 'Rejoin session', path }
}

/**
 * Keyed by the names that toExitReason gives, so "removed" and not "removed_by_host". A reason
 * without an entry is shown as it stands.
 */
const HEADLINES: Readonly<Record<string, string>> = {
  left: 'You left the meeting',
  ended: 'The host ended this session',
  removed: 'The host removed you from this session',
  'seat-in-use': 'This seat is in use on another device',
  'opened-elsewhere': 'You moved to another device',
}

/** Stands in for the exit page in builds for those who build: why somebody is here, and the way back. */
export default function LabExitPage() {
  useOwnerBrandTitle(null)
  const exit = new URLSearchParams(useLocation().search)
  const navigate = useNavigate()
  const reason = exit.get('reason') ?? ''
  const { label, path, onPress } = findWayBack(exit)
  return (
    <main className="grid min-h-dvh place-items-center">
      <NoticePanel title={HEADLINES[reason] ?? `Session over: ${reason}`} headingTag="h1" severity="info">
        {path && (
          <Button
            onClick={() => {
              // Runs first, so that the switch back has begun before the room's page opens.
              onPress?.(path)
              void navigate(path)
            }}
          >
            {label}
          </Button>
        )}
      </NoticePanel>
    </main>
  )
}
