/*
 * Keeps an attendee waiting until the room's door lets them in. One hook runs the asking and puts
 * the answers in a live record, from which the page draws the loader, a refusal or the waiting
 * card. When the attendee is held, the card also mounts PlaceOnHostList, whose word flows back
 * into the hook: a denial stops the asking, an admission hurries it.
 */
import { type ReactNode, Suspense, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { type AnyRecord, firstText } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { registerPageUrl, registrationRefusalScreen } from '@/entry/links/refusals/refusalScreens'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { isWaitingRoomEnabled } from '@/public/model/join/joinPaths'
import { sessionNounOf } from '@/public/model/page/sessionNoun'
import type { ViewerAddress } from '../identity/viewerAddress'
import type { HostWord } from './PlaceOnHostList'
import { RefusalCard } from './RefusalCard'
import type { EventBrand } from './usePublicWebinar'
import { NOT_ASKED, waitForAdmission } from './waitForAdmission'
import { WaitingCard } from './WaitingCard'
import { buildWaitingRoomViewerUrl, getWaitingRoomViewerSessionId } from './waitingRoomLink'

/**
 * It is drawn inside a Suspense of its own, so that loading it does not take the waiting card off
 * the screen.
 */
const PlaceOnHostList = lazyExtra(() => import('./PlaceOnHostList'))

export interface QueueProps {
  address: ViewerAddress
  roomId: string
  webinarId: string
  /** Null for a webinar that was never scheduled. */
  webinar: AnyRecord | null
  name: string
  brand: EventBrand
  loader: ReactNode
  onLeave: () => void
}

/** Asks the room's door for as long as the attendee waits and the host has not said no. */
function useDoor({ address, roomId, webinarId, webinar, name }: QueueProps, word: HostWord | null) {
  const navigate = useNavigate()
  // The initialisers run once, so the session id and the record stay the same through all redraws.
  // Made anew each time, they would present another guest and lose the answers so far.
  const [viewerSessionId] = useState(getWaitingRoomViewerSessionId)
  const [state] = useState(() => createLiveRecord(NOT_ASKED))
  const waiting = useLive(state)
  const { email, registrationToken } = address
  const isDenied = word?.status === 'denied'

  // Does nothing until the first asking begins. The ref hands the ask-again function from one
  // effect to the other without a redraw.
  const askNow = useRef(() => {})
  // As an effect event it reads the props of the moment the asking begins, so a new name or
  // webinar object does not start the asking over.
  const begin = useEffectEvent((signal: AbortSignal) =>
    waitForAdmission({
      guest: { roomId, webinarId, viewerSessionId, name, email, registrationToken },
      eventName: firstText(webinar ?? {}, 'name', 'title'),
      viewerUrl: () => buildWaitingRoomViewerUrl(webinar),
      goTo: (to, options) => void navigate(to, options),
      state,
      signal,
    }),
  )
  // The asking starts on mount. A denial runs the cleanup, which aborts it, and no other is begun;
  // leaving the page aborts it too.
  useEffect(() => {
    const asking = new AbortController()
    if (!isDenied) askNow.current = begin(asking.signal)
    return () => asking.abort()
  }, [isDenied])

  // Only the door lets people in. The host's word only tells this page to ask again at once.
  const isLetIn = word?.status === 'admitted'
  // Depends on isLetIn alone, so a change to 'admitted' asks once and later redraws do not ask
  // again.
  useEffect(() => {
    if (isLetIn) askNow.current()
  }, [isLetIn])

  return { ...waiting, viewerSessionId }
}

/** An attendee's wait for the webinar, from the first question at its door to the hand-over. */
export default function Queue(props: QueueProps) {
  const { address, webinarId } = props
  const t = useTranslation()
  const navigate = useNavigate()
  const [word, setWord] = useState<HostWord | null>(null)
  // This roomId comes from the door's record, not from the props, and is what the host's list gets
  // as its meetingId.
  const { obstacle, roomId, viewerSessionId, ...door } = useDoor(props, word)
  // Either the door's answer or the webinar's own setting is enough, so the door can hold someone
  // even where webinar is null.
  const isHeld = door.isHeld || isWaitingRoomEnabled(props.webinar)

  const noun = sessionNounOf(props.webinar)
  // This comes before the obstacle, which is only left over from the last answer now that the
  // asking has stopped. That is also why keepsChecking is false.
  if (word?.status === 'denied') {
    const screen = registrationRefusalScreen(word.deniedCode) ?? 'denied'
    // Screens about the registration or the link go without the host's reason; any other, such as
    // 'denied', gets it, or an empty text if there is none.
    const hasOwnWords = screen.startsWith('registration-') || screen === 'link-invalid'
    return (
      <RefusalCard
        screen={screen}
        webinarId={webinarId}
        message={hasOwnWords ? '' : (word.deniedReason ?? '')}
        emailsEnabled={word.registrationEmailsEnabled}
        noun={noun}
        keepsChecking={false}
      />
    )
  }
  if (!obstacle) return props.loader
  // The address's webinarId wins, and the obstacle's fills in only when that is empty.
  if (obstacle.is === 'refused')
    return <RefusalCard {...obstacle} webinarId={webinarId || obstacle.webinarId} noun={noun} />

  const leave = () => {
    // The caller is told first, since navigating may unmount this page. Without a registration
    // page to go to, the attendee lands on '/'.
    props.onLeave()
    void navigate(registerPageUrl(address.webinarId) || '/')
  }
  return (
    <WaitingCard
      state={obstacle.reason}
      brand={props.brand}
      event={props.webinar}
      isHeld={isHeld}
      isServiceDown={word?.roomServiceUnavailable}
    >
      <Button variant="outline" size="lg" onClick={leave}>
        {t('Leave Queue')}
      </Button>
      {isHeld && (
        <Suspense>
          <PlaceOnHostList
            meetingId={roomId}
            odId={address.email || viewerSessionId}
            odName={props.name || 'Viewer'}
            odEmail={address.email}
            webinarId={webinarId}
            registrationToken={address.registrationToken}
            onWord={setWord}
          />
        </Suspense>
      )}
    </WaitingCard>
  )
}
