import type { AnyRecord } from '@protocol/fields'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { registerPageUrl, registrationRefusalScreen } from '@/entry/links/refusals/refusalScreens'
import { useWaitingRoomGuest } from '@/entry/waiting-room/guest/useWaitingRoomGuest'
import { useTranslation } from '@/lib/language/translate'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { firstText } from '@/public/model/eventFields'
import { isWaitingRoomEnabled } from '@/public/model/join/joinPaths'
import type { ViewerAddress } from '../identity/viewerAddress'
import { RefusalCard } from './RefusalCard'
import type { EventBrand } from './usePublicWebinar'
import { NOT_ASKED, waitForAdmission } from './waitForAdmission'
import { WaitingCard } from './WaitingCard'
import { buildWaitingRoomViewerUrl, getWaitingRoomViewerSessionId } from './waitingRoomLink'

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

/** The room's door and the host's list, both asked for as long as the attendee waits. */
function useQueue({ address, roomId, webinarId, webinar, name }: QueueProps) {
  const navigate = useNavigate()
  const [viewerSessionId] = useState(getWaitingRoomViewerSessionId)
  const [state] = useState(() => createLiveRecord(NOT_ASKED))
  const waiting = useLive(state)
  const { email, registrationToken } = address
  const isHeld = waiting.isHeld || isWaitingRoomEnabled(webinar)

  const place = useWaitingRoomGuest({
    enabled: isHeld && waiting.obstacle?.is === 'waiting',
    meetingId: waiting.roomId,
    odId: email || viewerSessionId,
    odName: name || 'Viewer',
    odEmail: email,
    webinarId,
    registrationToken,
  })
  const isDenied = place.status === 'denied'

  const askNow = useRef(() => {})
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
  useEffect(() => {
    const asking = new AbortController()
    if (!isDenied) askNow.current = begin(asking.signal)
    return () => asking.abort()
  }, [isDenied])

  // Only the door lets in; the host's word just says when to ask it.
  const isLetIn = place.status === 'admitted'
  useEffect(() => {
    if (isLetIn) askNow.current()
  }, [isLetIn])

  return { obstacle: waiting.obstacle, isHeld, place }
}

/** An attendee's wait for the webinar, from the first question at its door to the hand-over. */
export default function Queue(props: QueueProps) {
  const { address, webinarId } = props
  const t = useTranslation()
  const navigate = useNavigate()
  const { obstacle, isHeld, place } = useQueue(props)

  if (place.status === 'denied') {
    const screen = registrationRefusalScreen(place.deniedCode) ?? 'denied'
    const hasOwnWords = screen.startsWith('registration-') || screen === 'link-invalid'
    return (
      <RefusalCard
        screen={screen}
        webinarId={webinarId}
        message={hasOwnWords ? '' : (place.deniedReason ?? '')}
        emailsEnabled={place.registrationEmailsEnabled}
        keepsChecking={false}
      />
    )
  }
  if (!obstacle) return props.loader
  if (obstacle.is === 'refused') return <RefusalCard {...obstacle} webinarId={webinarId} />

  const leave = () => {
    props.onLeave()
    void navigate(registerPageUrl(address.webinarId) || '/')
  }
  return (
    <WaitingCard
      state={obstacle.reason}
      brand={props.brand}
      event={props.webinar}
      isHeld={isHeld}
      isServiceDown={place.roomServiceUnavailable}
    >
      <Button variant="outline" size="lg" onClick={leave}>
        {t('Leave Queue')}
      </Button>
    </WaitingCard>
  )
}
