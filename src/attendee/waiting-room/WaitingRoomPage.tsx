/*
 * Decides what an attendee sees between opening a webinar link and entering the Viewer. The query
 * string is parsed into an address, the webinar is looked up by it, and a chain of early returns
 * handles events that cannot be joined, loading, meetings, trouble and unknown sessions. Whoever
 * passes that chain sees the prejoin screen until a name is known and the queue afterwards. The
 * name is held in component state and mirrored to session storage, so a reload skips the prejoin
 * screen.
 */
import { SearchX } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { firstText } from '@protocol/fields'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { buildLoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { EventStatusScreen } from '@/entry/event-gate/EventStatusScreen'
import { useRegistrationLinkRefusal } from '@/entry/links/registration/useRegistrationLink'
import { useOwnerBrandTitle } from '@/lib/branding/ownerBrand'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage, preloadablePage } from '@/lib/lazy/lazyPage'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import {
  readHandedOver,
  readViewerAddress,
  removeHashParams,
  type ViewerAddress,
} from '../identity/viewerAddress'
import { RefusalCard } from './RefusalCard'
import { readEventBrand, usePublicWebinar } from './usePublicWebinar'
import { WaitingCard } from './WaitingCard'
import {
  buildWaitingRoomViewerUrl,
  beginWaiting,
  forgetPassedPrejoin,
  meetingRoomUrl,
  readPrejoinName,
  notePassedPrejoin,
} from './waitingRoomLink'

// Two files, because people who come from the Viewer or reload have given their name already.
const AttendeePrejoin = lazyPage(() => import('./AttendeePrejoin'))
const queue = preloadablePage(() => import('./Queue'))

/**
 * For a link to an unknown webinar. The registration in it may say why. A room's name may belong to
 * a webinar without a schedule, which the Viewer finds.
 */
function MissingSession({ address: { room, webinarId, registrationToken } }: { address: ViewerAddress }) {
  const t = useTranslation()
  const link = { apiBase: API_BASE_URL, roomId: room, webinarId, token: registrationToken }
  const { refusal, registrationEmailsEnabled } = useRegistrationLinkRefusal(link)
  // Null means that the reason is still being looked up. Another falsy value means that none was
  // found, and the checks below go on.
  if (refusal === null) return <LoaderScene variant="screen" brand="neutral" />
  if (refusal)
    return <RefusalCard screen={refusal} webinarId={webinarId} emailsEnabled={registrationEmailsEnabled} />
  // With only room=demo this leads to the Viewer with room=demo&type=webinar. With a webinar id as
  // well, the card below is shown instead.
  if (room && !webinarId) return <Navigate to={buildWaitingRoomViewerUrl(null)} replace />
  return (
    <StateCardPage
      Icon={SearchX}
      title={t('Session Not Found')}
      body={t(
        'This session link is no longer valid. It may have ended or been removed — please ask the host for an updated link.',
      )}
    />
  )
}

/** The attendee's name, once they have given it here or on the Viewer. */
function usePrejoinName(lookupKey: string, registrationToken: string) {
  // Runs during the first render, before the effect below removes the name from the address.
  const [name, setName] = useState(() => {
    const handedName = readHandedOver('viewerName')
    // Must come before the new name is stored, because beginWaiting compares it with the former
    // name still in session storage.
    if (handedName) beginWaiting(handedName)
    return handedName || readPrejoinName(lookupKey, registrationToken)
  })
  useEffect(() => removeHashParams('viewerName'), [])
  useEffect(() => {
    // Compares with null and not for emptiness: an empty name still means that the prejoin screen
    // was passed.
    if (name !== null) notePassedPrejoin(lookupKey, registrationToken, name)
  }, [lookupKey, registrationToken, name])
  const join = (given: string) => {
    beginWaiting(given)
    setName(given)
  }
  return [name, join] as const
}

function WaitingRoom({ address }: { address: ViewerAddress }) {
  const t = useTranslation()
  // The webinar id wins over the room name. The same key serves the lookup and the prejoin entry,
  // so leaving the queue forgets exactly the entry that was written here.
  const lookupKey = address.webinarId || address.room
  const { webinar, isLoading, isInTrouble } = usePublicWebinar(lookupKey, { isKeptFresh: true })
  const [name, join] = usePrejoinName(lookupKey, address.registrationToken)
  const brand = readEventBrand(webinar)
  useOwnerBrandTitle(brand.owner, { pending: isLoading })

  const loaderBrand = buildLoaderBrand({ ownerBrand: brand.owner, brandKit: brand, pending: isLoading })
  const loader = <LoaderScene variant="screen" brand={loaderBrand} label={t('Joining waiting room...')} />
  const record = webinar ?? {}
  const ownRoom = firstText(record, 'room_id', 'roomId')
  // A webinar that was started without a schedule has no record; the Viewer sends its attendees here by name.
  const isUnscheduled = !address.webinarId && address.room !== '' && name !== null

  // Stands before the meeting redirect, so a meeting that can no longer be joined shows its status
  // and does not send people to its room.
  if (webinar && !computeEventPageState(webinar).can_join)
    return <EventStatusScreen event={webinar} eventId={lookupKey} />
  // While the lookup runs, the webinar is null too. Without this line, an unanswered lookup would
  // pass for an unknown session.
  if (isLoading) return loader
  if (record.session_type === 'meeting' && ownRoom) return <Navigate to={meetingRoomUrl(ownRoom)} replace />
  // A failed lookup does not prove that the webinar is missing, so this has to come before the
  // "not found" branch.
  if (!webinar && isInTrouble) return <WaitingCard state="reconnecting" brand={brand} event={null} />
  if (!webinar && !isUnscheduled) return <MissingSession address={address} />

  const webinarId = address.webinarId || firstText(record, 'id', '_id')
  // The room falls back in steps: the address, then the record, then the webinar id. For webinar
  // "w" without any room, the room id is "w".
  const shared = { address, roomId: address.room || ownRoom || webinarId, webinarId, brand, loader }
  return (
    <LoadBoundary pending={loader}>
      {name === null ? (
        <AttendeePrejoin
          {...shared}
          isWebinar
          title={firstText(record, 'title', 'name')}
          preload={queue.preload}
          onJoin={join}
        />
      ) : (
        <queue.Page
          {...shared}
          webinar={webinar}
          name={name || address.name}
          onLeave={() => forgetPassedPrejoin(lookupKey)}
        />
      )}
    </LoadBoundary>
  )
}

/** Where a webinar's attendees wait until it starts, a seat is free, or the host lets them in. */
export default function WaitingRoomPage() {
  const { search } = useLocation()
  // The key remounts everything when the query changes. The name is read only on mounting, so
  // without the key a second link would keep the name from the first.
  return <WaitingRoom key={search} address={readViewerAddress(search)} />
}
