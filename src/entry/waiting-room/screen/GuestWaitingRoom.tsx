import { Suspense, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { HOUR_MS } from '@protocol/durations'
import type { OwnerBrand } from '@/lib/branding/ownerBrand'
import { useOwnerBrandTitle } from '@/lib/branding/ownerBrand'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { cn } from '@/lib/look/classNames'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import {
  isEventEnded,
  isEventLive,
  NEVER_STARTED,
  wasNeverStarted,
} from '@/public/model/event-state/eventQuestions'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import { type EventLike, toInstant } from '@/public/model/eventFields'
import { preloadMediaEngine } from '@/realtime/media/loadMediaEngine'
import {
  isRegistrationLinkScreen,
  registerPageUrl,
  registrationRefusalScreen,
} from '../../links/refusals/refusalScreens'
import { SignInPrompt } from '../../status-screens/SignInPrompt'
import { StudioGateScreen } from '../../status-screens/StudioGateScreen'
import { useStartLabel } from '../../status-screens/useStartLabel'
import { useWaitingRoomGuest } from '../guest/useWaitingRoomGuest'
import { describeWaiting } from './describeWaiting'
import { DeviceSummary } from './DeviceSummary'
import { HostChat } from './HostChat'
import { ClosedDoor, HostLight, HostLink } from './HostLink'
import { RetryButton } from './RetryButton'
import { useCalmView } from './useCalmView'
import { WaitingRoomHeader } from './WaitingRoomHeader'
import { WaitingStatus } from './WaitingStatus'
import { CoverImage, HostNote, Welcome } from './Welcome'

const RegistrationStatePage = lazyPage(() => import('@/public/register/RegistrationStatePage'))

export interface GuestWaitingRoomProps {
  /** The live room's key. */
  meetingId: string
  /** The participant id under which the guest waits and comes in. */
  odId: string
  odName: string
  odEmail?: string | null
  cameraOn: boolean
  micOn: boolean
  webinarId?: string | null
  registrationToken?: string | null
  sessionTitle?: string | null
  warmHandoff?: { handoffId: string; claimSecret: string } | null
  clinicVisit?: boolean
  /** What the host wrote for those who wait. */
  welcomeMessage?: string | null
  subText?: string | null
  title?: string | null
  coverImage?: string | null
  ownerBrand?: OwnerBrand | null
  /** The room was looked up before its session had started. */
  isNotStarted?: boolean
  /** The scheduled event that the guest comes for. */
  event?: EventLike
  /** It was looked up before anybody was in the room: a session that runs since may be the guest's, though it is early. */
  isPlanOfEmptyRoom?: boolean
  /**
   * This may be the host, who came signed out or by a link for guests and would wait for herself.
   */
  isGuest?: boolean
  onAdmitted: () => void
  /** The room is no longer known by its key. */
  onRoomUnknown?: () => void
  /** Another person has waited or been inside under this participant id, in the same tab. */
  onIdInUse?: () => void
}

/**
 * The screen of a guest who waits until the host lets them in. It always says where things stand.
 */
export function GuestWaitingRoom(props: GuestWaitingRoomProps) {
  const { meetingId, odId, odName, odEmail, webinarId, registrationToken, warmHandoff } = props
  const { ownerBrand = null, clinicVisit = false, cameraOn, micOn } = props
  const t = useTranslation()
  const startMs = toInstant(readEventStart(props.event)) ?? 0
  const now = useMinuteBoundaryClock().getTime()
  const isLater = !props.isPlanOfEmptyRoom && startMs > now + HOUR_MS && !isEventLive(props.event)
  const person = { odName, odEmail, warmHandoff, isGuest: props.isGuest, isLater }
  const guest = useWaitingRoomGuest({ meetingId, odId, webinarId, registrationToken, ...person })
  useOwnerBrandTitle(ownerBrand)

  // Loads the media engine now, so that the guest sees the others right after being let in.
  useEffect(preloadMediaEngine, [])

  const enter = useEffectEvent(props.onAdmitted)
  const isAdmitted = guest.status === 'admitted'
  // Before the next paint: otherwise another screen would flash by on the way from the gate into the room.
  useLayoutEffect(() => {
    if (isAdmitted) enter()
  }, [isAdmitted])

  const lookAgain = useEffectEvent(() => props.onRoomUnknown?.())
  useEffect(() => {
    if (guest.isRoomUnknown) lookAgain()
  }, [guest.isRoomUnknown])

  const beginAsAnother = useEffectEvent(() => props.onIdInUse?.())
  useEffect(() => {
    if (guest.isIdInUse) beginAsAnother()
  }, [guest.isIdInUse])

  // The draft is kept here, so that it survives when the chat disappears for a while.
  const [draft, setDraft] = useState('')
  const calm = useCalmView(guest, props.isNotStarted ? 'waiting-for-session' : 'idle')
  const { settled, isHostHere } = calm
  // Nobody is expected to start an event again that has ended: there is nothing left to wait for.
  const isOverForGood = calm.status === 'waiting-for-session' && !clinicVisit && isEventEnded(props.event)
  const status = isOverForGood ? 'closed' : calm.status
  const startLabel = useStartLabel(props.event)
  const notice = describeWaiting({ ...guest, status, clinicVisit, isLater, isSpecialist: !!warmHandoff })
  const refusal = status === 'denied' ? registrationRefusalScreen(guest.deniedCode) : null
  if (refusal) {
    const registerHref = isRegistrationLinkScreen(refusal) ? registerPageUrl(webinarId) : ''
    return (
      <Suspense>
        <RegistrationStatePage kind={refusal} isWebinar={!!webinarId} registerHref={registerHref}>
          {refusal === 'registration-required' && props.isGuest && <SignInPrompt className="py-2" />}
        </RegistrationStatePage>
      </Suspense>
    )
  }
  // A guest who has begun to chat with the host keeps the chat in view, even while no session runs.
  const hasTalked = draft !== '' || guest.messages.length > 0
  if (status === 'waiting-for-session' && notice.mood === 'waiting' && !clinicVisit && !hasTalked) {
    return (
      <StudioGateScreen
        ownerBrand={ownerBrand}
        roomName={props.title || props.sessionTitle || ''}
        startLabel={startLabel}
        reason={notice.reason}
        {...(wasNeverStarted(props.event) && { reason: NEVER_STARTED, next: null })}
        footer={
          <div className="flex flex-col items-center gap-6">
            <HostNote {...props} />
            <DeviceSummary cameraOn={cameraOn} micOn={micOn} />
            {props.isGuest && <SignInPrompt />}
          </div>
        }
      />
    )
  }
  const isOver = notice.mood === 'over'
  const hasChat = !isOver || guest.messages.length > 0
  return (
    <div className="flex min-h-dvh flex-col bg-[radial-gradient(ellipse_90%_62%_at_50%_0,hsl(var(--primary)/0.16),transparent_72%)] pt-[env(safe-area-inset-top)] pr-[env(safe-area-inset-right)] pl-[env(safe-area-inset-left)]">
      <WaitingRoomHeader ownerBrand={ownerBrand} />
      <main className="flex flex-1 flex-col lg:justify-center lg:px-8 lg:pb-20">
        <div
          className={cn(
            'flex flex-1 flex-col lg:mx-auto lg:w-full lg:flex-none lg:overflow-hidden lg:rounded-2xl lg:border lg:bg-card/60 lg:shadow-float',
            hasChat ? 'lg:grid lg:max-w-[68rem] lg:grid-cols-[minmax(0,1fr)_23rem]' : 'lg:max-w-reading',
          )}
        >
          <div className={cn('relative flex min-w-0 flex-col', !hasChat && 'flex-1')}>
            <HostLight isOn={isHostHere && !isOver} />
            <CoverImage address={props.coverImage} />
            <div className="flex w-full flex-1 flex-col gap-6 px-4 pt-4 pb-7 sm:px-8 lg:justify-center lg:gap-8 lg:p-12">
              {/* A warm welcome above a refusal would mock the guest. */}
              <Welcome {...props} {...(isOver ? { welcomeMessage: null, subText: null } : {})} />
              {isOver ? (
                <ClosedDoor />
              ) : (
                <HostLink name={odName} isHostHere={isHostHere} mood={notice.mood} />
              )}
              <div className="flex flex-col items-start gap-4">
                <WaitingStatus notice={notice} />
                {(status === 'waiting-for-session' || isLater) && startLabel && (
                  <p className="text-sm text-muted-foreground tabular-nums">
                    {t('Scheduled start')}: {startLabel}
                  </p>
                )}
                {isOver ? <RetryButton guest={guest} /> : <DeviceSummary cameraOn={cameraOn} micOn={micOn} />}
              </div>
            </div>
          </div>
          {hasChat && (
            <HostChat
              messages={guest.messages}
              draft={draft}
              onDraftChange={setDraft}
              // The chat stays open while the connection is lost: a message that fails can be sent
              // again, but a field that vanishes while the guest types is worse.
              send={!isOver && settled === 'waiting' ? guest.sendMessage : undefined}
              className="relative shrink-0 grow basis-80 rounded-t-2xl border-t bg-card pb-[env(safe-area-inset-bottom)] lg:min-h-[min(36rem,calc(100dvh-11rem))] lg:contain-size lg:rounded-none lg:border-t-0 lg:border-l lg:pb-0"
            />
          )}
        </div>
      </main>
    </div>
  )
}
