import { useMemo } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { resolveRejoinUrl } from '@/entry/links/exit/resolveRejoinUrl'
import {
  isRegistrationLinkScreen,
  parseDoorRefusalReason,
  registerPageUrl,
} from '@/entry/links/refusals/refusalScreens'
import { restoreExitRegistrationToken } from '@/entry/links/registration/exitRegistrationToken'
import { SignInPrompt } from '@/entry/status-screens/SignInPrompt'
import { useTranslation } from '@/lib/language/translate'
import { parseUrl } from '@/lib/links/parseUrl'
import { useAuth } from '@/lib/session/AuthProvider'
import { beginRegistrationSwitchBack } from '@/realtime/room/credentials/registration/registrationSwitchBack'
import { firstParam } from '../identity/viewerAddress'
import { readExitParams, type ExitParams } from './exitParams'
import { ownRoomPath, parseInvitePath, rejoinOrWaitingRoomPath } from './rejoin/invitePaths'
import { useRemovalHold } from './rejoin/useRemovalHold'
import { ExitRefusalScreen } from './screens/ExitRefusalScreen'
import { SeatInUseScreen, SwitchedDeviceScreen } from './screens/SeatScreens'
import { ExitSessionView } from './session/ExitSessionView'

/** Refusals that may be over at the next try. */
const EXIT_REGISTRATION_REASONS = [
  'full',
  'not-approved',
  'registration-cancelled',
  'registration-pending',
  'registration-waitlisted',
  'link-invalid',
]

/** The path back to the door, with the registration that this page's address leaves out. */
const retryPathOf = ({ roomId, inviteUrl }: ExitParams) =>
  restoreExitRegistrationToken(roomId, rejoinOrWaitingRoomPath(inviteUrl))

/** Where every live page sends somebody whose part in a session is over, or never began. */
export default function ExitPage() {
  const { search } = useLocation()
  const params = useMemo(() => readExitParams(search), [search])
  const { reason } = params
  const doorKind = reason === 'banned' ? reason : parseDoorRefusalReason(reason)

  if (reason === 'seat-in-use') return <SeatInUseScreen rejoinPath={retryPathOf(params)} />
  if (reason === 'opened-elsewhere' || reason === 'seat-moved') return <SwitchedDevice params={params} />
  if (doorKind === 'recently-removed') return <RecentlyRemoved params={params} />
  if (doorKind) return <Refusal params={params} kind={doorKind} />
  if (EXIT_REGISTRATION_REASONS.includes(reason))
    return <Refusal params={params} kind={reason} retryHref={retryPathOf(params) ?? ''} />
  return <ExitSessionView key={search} params={params} />
}

function SwitchedDevice({ params }: { params: ExitParams }) {
  const navigate = useNavigate()
  const { reason, roomId, inviteUrl } = params
  const isSeat = reason === 'seat-moved'
  const switchBack = (pressed: string) => {
    const joined = isSeat ? pressed : resolveRejoinUrl({ reason, inviteUrl: pressed, roomId })
    const path = restoreExitRegistrationToken(roomId, joined)
    if (!path) return
    beginRegistrationSwitchBack(path)
    void navigate(path)
  }
  const path = isSeat ? rejoinOrWaitingRoomPath(inviteUrl) : ownRoomPath(params)
  return <SwitchedDeviceScreen switchBackPath={path} onSwitchBack={switchBack} />
}

/**
 * For somebody whom the host has just removed. After some time the door lets them in again, and
 * only then there is a link to it.
 */
function RecentlyRemoved({ params }: { params: ExitParams }) {
  const t = useTranslation()
  const hold = useRemovalHold(params.roomId)
  const isHeld = hold?.isOver === false
  const says = isHeld ? t('You can rejoin at {time}.', { time: hold.endsAt }) : t('You can rejoin now.')
  return (
    <Refusal
      params={params}
      kind="recently-removed"
      message={hold ? says : ''}
      retryHref={isHeld ? '' : (retryPathOf(params) ?? '')}
    />
  )
}

interface RefusalProps {
  params: ExitParams
  kind: string
  message?: string
  retryHref?: string
}

function Refusal({ params, kind, message, retryHref }: RefusalProps) {
  const { user, isLoadingAuth } = useAuth()
  const invite = parseUrl(params.inviteUrl, window.location.origin)?.searchParams
  const webinarId = params.webinarId || (invite ? firstParam(invite, 'webinarId', 'webinar_id') : '')
  // If no webinar is known, the room's own link leads to the registration of the event there.
  const invitePath = rejoinOrWaitingRoomPath(params.inviteUrl) ?? ''
  const registerHref = registerPageUrl(webinarId) || invitePath
  // A host or co-host who isn't signed in is taken for somebody who comes to watch.
  const mayRunIt = kind === 'registration-required' && parseInvitePath(invitePath).route === 'studio'
  return (
    <ExitRefusalScreen
      kind={kind}
      webinarLookupId={webinarId || params.roomId}
      isWebinar={params.isWebinar}
      message={message}
      retryHref={retryHref}
      registerHref={isRegistrationLinkScreen(kind) ? registerHref : ''}
      keepsChecking={false}
    >
      {mayRunIt && !user && !isLoadingAuth && <SignInPrompt returnTo={invitePath} className="py-2" />}
    </ExitRefusalScreen>
  )
}
