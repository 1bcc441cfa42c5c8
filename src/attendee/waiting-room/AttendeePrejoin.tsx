/*
 * Decides what an attendee sees before joining: the page of an ended webinar, a loader, a refusal
 * or the form for their name. The registration link and the webinar's status are looked up by
 * separate hooks, and the loader stays while either is null. Once the form is sent, the name goes
 * to the caller through onJoin.
 */
import { type ReactNode, useEffect } from 'react'
import { Navigate } from 'react-router'
import { useWebinarViewerStatus } from '@/entry/event-gate/useWebinarViewerStatus'
import { getRejoinName } from '@/entry/links/exit/rejoinMemory'
import {
  useRegistrationLinkName,
  useRegistrationLinkRefusal,
} from '@/entry/links/registration/useRegistrationLink'
import { PreJoinScreen } from '@/entry/prejoin/PreJoinScreen'
import { translate } from '@/lib/language/translate'
import { takeWebinarOnNow } from '@/lib/rooms/roomLookup'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { toast } from '@/lib/toasts/toast'
import { readRememberedRegistration } from '@/public/model/page/registrationMemory'
import type { ViewerAddress } from '../identity/viewerAddress'
import { webinarEndedUrl } from '../join/exitAddresses'
import { RefusalCard } from './RefusalCard'
import type { EventBrand } from './usePublicWebinar'

export interface AttendeePrejoinProps {
  address: ViewerAddress
  roomId: string
  webinarId: string
  isWebinar: boolean
  title: string
  brand: EventBrand
  loader: ReactNode
  onJoin: (name: string) => void
  preload?: () => Promise<unknown>
}

/** For people who came by a room's plain link: says which webinar they are joining. */
function tellWebinarOnNow() {
  const title = takeWebinarOnNow()
  if (title) toast.info(translate('“{title}” is on in this room now.', { title }))
}

/** Asks an attendee for their name, unless their link is refused or the webinar has ended. */
export default function AttendeePrejoin(props: AttendeePrejoinProps) {
  const { address, roomId, webinarId, isWebinar, title } = props
  // The link is checked with the room as the address gives it, whereas the status below is asked
  // for by roomId.
  const link = { apiBase: API_BASE_URL, roomId: address.room, webinarId, token: address.registrationToken }
  const { refusal, registrationEmailsEnabled } = useRegistrationLinkRefusal(link)
  const registeredName = useRegistrationLinkName(link)
  const { status } = useWebinarViewerStatus({ apiBase: API_BASE_URL, roomId, webinarId, enabled: isWebinar })
  // The empty list keeps a redraw from repeating the toast.
  useEffect(tellWebinarOnNow, [])

  // This stands before the loader and the refusal, so an ended webinar wins even over a link that
  // is refused or not yet checked. With replace, the Back button does not return here only to be
  // redirected again.
  if (status === 'ended')
    return (
      <Navigate to={webinarEndedUrl({ roomId, webinarId, eventName: title, name: address.name })} replace />
    )
  // Null has to be told from other falsy values: a null refusal holds the loader, while an empty
  // one lets the form through.
  if (status === null || refusal === null) return props.loader
  if (refusal)
    return <RefusalCard screen={refusal} webinarId={webinarId} emailsEnabled={registrationEmailsEnabled} />
  // The name offered is the first that is not empty: from the rejoin, from the address, from the
  // registration link, then from what this browser remembers. With no rejoin name, 'Ana' in the
  // address therefore wins over a registered 'Ana Lee'.
  const rejoinName = getRejoinName({ pathname: location.pathname, search: location.search, isGuest: true })
  // An open webinar has one link for all; this browser may have registered for it.
  const ownName = registeredName || readRememberedRegistration(webinarId)?.name
  return (
    <PreJoinScreen
      sessionType="viewer"
      isViewerOnly
      showRoomIdInput={false}
      ownerBrand={props.brand.owner}
      roomName={roomId}
      roomDisplayName={title}
      initialName={rejoinName || address.name || ownName}
      isSessionLive={status === 'live'}
      preload={props.preload}
      onJoin={({ name }) => props.onJoin(name)}
    />
  )
}
