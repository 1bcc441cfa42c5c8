import { useEffect, useEffectEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { type OwnerBrand, useOwnerBrandTitle } from '@/lib/branding/ownerBrand'
import { cn } from '@/lib/classNames'
import { useTranslation } from '@/lib/language/translate'
import { sanitizeImageUrl } from '@/lib/recordImages'
import { useWaitingRoomGuest, type WaitingRoomGuestValue } from '../guest/useWaitingRoomGuest'
import { describeWaiting } from './describeWaiting'
import { DeviceSummary } from './DeviceSummary'
import { HostChat } from './HostChat'
import { HostLink } from './HostLink'
import { useCalmStatus } from './useCalmStatus'
import { WaitingRoomHeader } from './WaitingRoomHeader'
import { WaitingStatus } from './WaitingStatus'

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
  onAdmitted: () => void
}

type Texts = Pick<GuestWaitingRoomProps, 'title' | 'sessionTitle' | 'welcomeMessage' | 'subText'>

function Welcome({ title, sessionTitle, welcomeMessage, subText }: Texts) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-3">
      <h1 className="line-clamp-3 text-2xl font-semibold text-balance wrap-anywhere sm:text-3xl">
        {title || sessionTitle || t('Waiting room')}
      </h1>
      {welcomeMessage && (
        <p className="text-base text-pretty wrap-anywhere whitespace-pre-line">{welcomeMessage}</p>
      )}
      {subText && (
        <p className="text-sm text-pretty wrap-anywhere whitespace-pre-line text-muted-foreground">
          {subText}
        </p>
      )}
    </div>
  )
}

function WayOn({ guest }: { guest: WaitingRoomGuestValue }) {
  const t = useTranslation()
  const { status, canRequestAgain, requestAgain, retryCoolingDown } = guest
  if (status === 'rate_limited') {
    return <Button onClick={() => window.location.reload()}>{t('Reload')}</Button>
  }
  if (!canRequestAgain) return null
  return (
    <Button disabled={retryCoolingDown} onClick={requestAgain}>
      {t('Ask to join again')}
    </Button>
  )
}

/** Where a guest waits until the host lets them in. It keeps the place, and says all the time how it stands. */
export function GuestWaitingRoom(props: GuestWaitingRoomProps) {
  const { meetingId, odId, odName, odEmail, webinarId, registrationToken, warmHandoff } = props
  const { ownerBrand = null, clinicVisit = false, cameraOn, micOn } = props
  const person = { odName, odEmail, warmHandoff }
  const guest = useWaitingRoomGuest({ meetingId, odId, webinarId, registrationToken, ...person })
  useOwnerBrandTitle(ownerBrand)

  const enter = useEffectEvent(props.onAdmitted)
  const isAdmitted = guest.status === 'admitted'
  useEffect(() => {
    if (isAdmitted) enter()
  }, [isAdmitted])

  const status = useCalmStatus(guest.status)
  const notice = describeWaiting({ ...guest, status, clinicVisit })
  const isOver = notice.mood === 'over'
  const mayWrite = status === 'waiting'
  const isTalking = mayWrite || guest.messages.length > 0
  const hasChat = isTalking || !isOver
  const cover = sanitizeImageUrl(props.coverImage)
  return (
    <div className="flex min-h-dvh flex-col">
      <WaitingRoomHeader ownerBrand={ownerBrand} />
      <main className="flex flex-1 flex-col justify-center px-4 pb-4 sm:px-8 sm:pb-16">
        <div
          className={cn(
            'mx-auto grid w-full overflow-hidden rounded-2xl border bg-card',
            hasChat ? 'max-w-[68rem] lg:grid-cols-[minmax(0,1fr)_23rem]' : 'max-w-reading',
          )}
        >
          <div className="flex min-w-0 flex-col">
            {cover && (
              <img
                src={cover}
                alt=""
                referrerPolicy="no-referrer"
                className="aspect-[5/2] max-h-64 w-full border-b object-cover"
              />
            )}
            <div className="flex flex-1 flex-col justify-center gap-6 px-4 py-5 sm:gap-8 sm:p-12">
              {/* A warm welcome above a refusal would mock the guest. */}
              <Welcome {...props} {...(isOver ? { welcomeMessage: null, subText: null } : {})} />
              {!isOver && (
                <HostLink name={odName} isHostHere={guest.hostOnline === true} mood={notice.mood} />
              )}
              <div className="flex flex-col items-start gap-4">
                <WaitingStatus notice={notice} />
                {isOver ? <WayOn guest={guest} /> : <DeviceSummary cameraOn={cameraOn} micOn={micOn} />}
              </div>
            </div>
          </div>
          {hasChat && (
            <HostChat
              messages={guest.messages}
              send={mayWrite ? guest.sendMessage : undefined}
              className={cn(
                'h-80 border-t lg:h-[min(36rem,calc(100dvh-10rem))] lg:border-t-0 lg:border-l',
                !isTalking && 'max-lg:hidden',
              )}
            />
          )}
        </div>
      </main>
    </div>
  )
}
