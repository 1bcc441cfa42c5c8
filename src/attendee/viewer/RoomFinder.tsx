/*
 * Turns a viewer's address into a room and shows what follows from the search. `useRoomLookup`
 * runs the search and keeps its latest news, and `RoomFinder` maps each outcome to a screen or a
 * redirect. Choosing a session or following a forward changes the address, which can start the
 * search again with new values. The click on a co-host's link is counted beside this, from the
 * same lookup, and does not hold up the screen.
 */
import { DoorOpen, SearchX } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Link, Navigate, useSearchParams } from 'react-router'
import { type AnyRecord, firstText } from '@protocol/fields'
import { StateCardPage } from '@/components/chrome/StateCardPage'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { restoreViewerReturnSnapshot } from '../identity/returnSnapshot'
import type { ViewerAddress } from '../identity/viewerAddress'
import { findRoom, ROOM_NOT_FOUND, type RoomSearch } from '../join/findRoom'
import { usePublicWebinar } from '../waiting-room/usePublicWebinar'
import { meetingRoomUrl } from '../waiting-room/waitingRoomLink'
import { SignInRequired, ViewerGates } from './ViewerGates'

function useRoomLookup({ room, webinarId, pick }: ViewerAddress): RoomSearch {
  const [lookup, setLookup] = useState<RoomSearch>({ at: 'finding' })
  // Runs again when one of the three values changes, and aborts the former search. The last news
  // stays in `lookup` until the new search reports.
  useEffect(() => {
    const finding = new AbortController()
    if (!room && !webinarId) return undefined
    findRoom({ room, webinarId, pick }, finding.signal, (news) => {
      // Comes before `setLookup`, so the snapshot is restored by the time the gates for this room
      // render.
      if (news.at === 'found') restoreViewerReturnSnapshot(news.roomId)
      setLookup(news)
    })
    return () => finding.abort()
  }, [room, webinarId, pick])
  // With neither a room nor a webinar the effect asks nothing, so the failure is given here;
  // otherwise the loader would stay for good.
  return room || webinarId ? lookup : { at: 'failed', error: ROOM_NOT_FOUND }
}

/** Counts the click on a co-host's link, also before a registration, where the link is lost. */
function useLinkAttribution(lookup: RoomSearch): void {
  const shortCode = useSearchParams()[0].get('ref')
  // `/Register?webinar_id=w1` counts now. Other forwards don't, since the lookup at their target
  // can still find the room and count the click there.
  const isRegistrationFirst = lookup.at === 'forward' && lookup.to.startsWith('/Register?')
  const meetingId = lookup.at === 'found' || isRegistrationFirst ? firstText(lookup.meeting, 'id', '_id') : ''
  // Depends on two strings, so fresh news about the same meeting doesn't count the click twice.
  // There is no cleanup: the count goes on when a redirect removes this component.
  useEffect(() => {
    if (!shortCode || !meetingId) return
    void import('../identity/linkAttribution').then(
      ({ trackLinkAttribution }) => trackLinkAttribution(meetingId, shortCode),
      () => undefined,
    )
  }, [meetingId, shortCode])
}

function LinkChoices({ choices }: { choices: AnyRecord[] }) {
  const t = useTranslation()
  const addressOf = (choice: AnyRecord) => {
    // Starts from the present query, so a registration or a co-host's code survives the choice.
    const query = new URLSearchParams(window.location.search)
    // The first of these fields with a text wins. The resulting address is also the React key, so
    // choices must differ in this value.
    query.set('pick', firstText(choice, 'pick', 'webinarId', 'id', 'roomId'))
    return `?${query}`
  }
  return (
    <StateCardPage
      Icon={DoorOpen}
      title={t('Which session are you here for?')}
      body={t('This link leads to more than one session.')}
    >
      {choices.map((choice) => (
        <Button key={addressOf(choice)} asChild variant="outline" size="lg" wrap>
          <Link to={addressOf(choice)}>{firstText(choice, 'title', 'name', 'roomId')}</Link>
        </Button>
      ))}
    </StateCardPage>
  )
}

/** Finds the room that the address names, and says so where there is none. */
export function RoomFinder({ address }: { address: ViewerAddress }) {
  const t = useTranslation()
  const lookup = useRoomLookup(address)
  // Loaded apart from the lookup. Until the webinar is there, `isMeetingNow` is false and a found
  // room shows its gates; the redirect follows once the type is known.
  const { webinar } = usePublicWebinar(address.webinarId)
  useLinkAttribution(lookup)
  // Registered people keep the link that they got while it was a webinar. In a meeting they take part.
  const isMeetingNow =
    address.type === 'webinar' && address.registrationToken !== '' && webinar?.session_type === 'meeting'

  switch (lookup.at) {
    case 'found':
      return isMeetingNow ? (
        <Navigate to={meetingRoomUrl(lookup.roomId)} replace />
      ) : (
        <ViewerGates address={address} roomId={lookup.roomId} meeting={lookup.meeting} webinar={webinar} />
      )
    case 'forward':
      // `replace` keeps the forwarding address out of the history, where the Back button would
      // lead straight into the forward again.
      return <Navigate to={lookup.to} replace />
    case 'choose':
      return <LinkChoices choices={lookup.choices} />
    case 'sign-in':
      return <SignInRequired />
    case 'failed':
      return <StateCardPage Icon={SearchX} title={t('We could not let you in')} body={t(lookup.error)} />
    case 'finding':
      return (
        <LoaderScene variant="screen" brand="neutral" label={lookup.isDelayed ? t('Reconnecting…') : ''} />
      )
  }
}
