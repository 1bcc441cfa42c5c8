/*
 * Puts together the exit page of a participant from three lookups that run side by side: the
 * session's recap, the check for a way back, and the owner's branding. The recap corrects the
 * check once it is ready, and both feed the words of the headline and the buttons below it. The
 * recap also decides whether the numbers can be shown to this viewer. The reason for the exit
 * decides which cards appear at all, and a clinic visit or several guests in turn hold back what
 * the next person should not see.
 */
import { ArrowRight } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { UnfinishedForms } from '@/elements/stage/UnfinishedForms'
import { wasExitOfPatient } from '@/entry/links/exit/exitFeedbackName'
import { toExitReason } from '@/entry/links/exit/exitReasons'
import { restoreExitRegistrationToken } from '@/entry/links/registration/exitRegistrationToken'
import { useTranslation } from '@/lib/language/translate'
import { signUpAddress } from '@/lib/links/signUpAddress'
import { cn } from '@/lib/look/classNames'
import { readStorageItem } from '@/lib/platform/storage'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'
import type { ExitParams } from '../exitParams'
import { NextSessionCard } from '../recap/NextSessionCard'
import { LEFT_RECAP_WAIT_MS, RECAP_WAIT_MS, type SessionRecapState } from '../recap/RecapWatcher'
import { SessionSummaryCard } from '../recap/SessionSummaryCard'
import { useSessionRecapWatcher } from '../recap/useSessionRecapWatcher'
import { parseInvitePath } from '../rejoin/invitePaths'
import { useRejoinCheck, type WayBack } from '../rejoin/useRejoinCheck'
import { describeExit, type ExitFacts, type ExitWords } from './describeExit'
import { ExitFooter } from './ExitFooter'
import { FeedbackCard } from './FeedbackCard'
import { useExitBranding } from './useExitBranding'
import { WayBackActions } from './WayBackActions'
import '../exit.css'

const ENDED_REASONS = ['ended', 'webinar-ended']
/** After these there is a session to sum up. */
const SUMMED_UP_REASONS = [...ENDED_REASONS, 'left']

/** A guest may have ended the meeting, too, if it was handed to them. Only the recap says so. */
function whoEnded(state: SessionRecapState, hasRecap: boolean): ExitFacts['endedBy'] {
  // The order matters: a recap that names this viewer wins over one that says nobody ended it.
  // After that, "unknown" stays only while a recap is expected or open about it. With endedByYou
  // false, or with no recap to wait for, the answer is "host".
  if (state.endedByYou) return 'you'
  if (state.status === 'ready' && state.recap.endedByNobody) return 'unknown'
  const mayStillTell = hasRecap && state.endedByYou === null && state.status !== 'unavailable'
  return mayStillTell ? 'unknown' : 'host'
}

/** The check may say "live" after the session's end, because its hosts are still in the room. */
function wayBackAfterEnd(check: WayBack, hasLeft: boolean, isAudience: boolean): WayBack {
  // A webinar's audience has no room to return to after the end. Replacing the whole result drops
  // the path too, so the button disappears and the explanation says that rejoining is no longer
  // available.
  if (isAudience && 'path' in check) return { at: 'ended' }
  // The path is kept, so the button stays but reads "Return to room" instead of "Rejoin session".
  return hasLeft && check.at === 'live' ? { ...check, at: 'over' } : check
}

/** The exit page of somebody who took part: what happened, the way back, the numbers, and what comes next. */
export function ExitSessionView({ params }: { params: ExitParams }) {
  const { roomId: roomKey, sessionId, runStartMs, kind } = params
  const reason = toExitReason(params.reason)
  const { user, isLoadingAuth } = useAuth()
  // The id stays empty until sign-in is settled, so nobody counts as signed in before that.
  // authReady lets the receivers tell "not known yet" from "a guest".
  const viewer = { authReady: !isLoadingAuth, viewerId: isLoadingAuth ? '' : getUserId(user) }
  const isSignedIn = viewer.viewerId !== ''
  const isClinicVisit = readStorageItem('sessionStorage', `clinic-visit:${roomKey}`) !== null
  const isSummedUp = SUMMED_UP_REASONS.includes(reason)
  // Without both ids there is no session to look up, and the watcher stays disabled.
  const hasRecap = isSummedUp && roomKey !== '' && sessionId !== ''

  const waitMs = reason === 'left' ? LEFT_RECAP_WAIT_MS : RECAP_WAIT_MS
  const recap = useSessionRecapWatcher({
    roomKey,
    sessionId,
    runStartMs,
    ...viewer,
    enabled: hasRecap,
    waitMs,
  })
  // Only those who came by the viewer route are audience. Others in a webinar keep their way back.
  const isAudience = params.isWebinar && parseInvitePath(params.inviteUrl).route === 'viewer'
  const check = useRejoinCheck(params, recap.status === 'ready' || recap.status === 'stale')
  // A stale recap is passed to the check as well, but only a ready one may turn "live" into "over"
  // or "ended".
  const wayBack = recap.status === 'ready' ? wayBackAfterEnd(check, reason === 'left', isAudience) : check
  const branding = useExitBranding(roomKey)

  const facts = { reason, isClinicVisit, kind, endedBy: whoEnded(recap, hasRecap) }
  // Matters only for those who left: their summary card waits until there are numbers. After an
  // end the card shows at once, even while the recap is loading or unavailable.
  const hasNumbers = recap.status !== 'loading' && recap.status !== 'unavailable'
  // Where hosts see one guest after the other, such as patients, the numbers are of all of them.
  const isSummaryTheirs = (!isClinicVisit || isSignedIn) && !recap.isOfSeveral
  // Where guests follow each other, the next one may be at the same tablet.
  const isFollowed = isClinicVisit || wasExitOfPatient(roomKey) || recap.isOfSeveral === true
  // Left out after "left", because the session may go on and the guest may come back to it.
  const mayFinishForms = ENDED_REASONS.includes(reason) && !isFollowed
  // "loading" counts here so that the invitation takes up its space, invisibly, from the start. It
  // goes away if the brand turns out to be an owner's or unknown.
  const invitesToHost =
    !isClinicVisit && !isSignedIn && (branding.at === 'product' || branding.at === 'loading')
  return (
    <div className="exit-glow flex min-h-dvh flex-col gap-8 px-4 pt-12 pb-4 text-center">
      <main className="m-auto flex w-full max-w-xl flex-col items-center gap-4">
        <header className="mb-4 flex w-full flex-col items-center gap-5">
          <Headline {...describeExit({ ...facts, wayBack: wayBack.at })} />
          <WayBackActions params={params} wayBack={wayBack} isSignedIn={isSignedIn} />
        </header>
        {hasRecap && isSummaryTheirs && (reason !== 'left' || hasNumbers) && (
          <SessionSummaryCard state={recap} />
        )}
        <NextSessionCard
          roomKey={roomKey}
          sessionId={sessionId}
          webinarId={params.webinarId || params.meetingId}
          enabled={isSummedUp && !isClinicVisit}
          cameByOwnLink={/[?&]r=/.test(restoreExitRegistrationToken(roomKey, params.inviteUrl))}
          {...viewer}
        />
        {reason !== 'removed' && <FeedbackCard params={params} />}
        {invitesToHost && <HostYourOwn isHidden={isLoadingAuth || branding.at === 'loading'} />}
      </main>
      <ExitFooter branding={branding} />
      <UnfinishedForms isOffered={mayFinishForms} />
    </div>
  )
}

/**
 * The paragraph is rendered even without an explanation. Its minimum height keeps the page from
 * jumping, and the text fades in when the recap or the check supplies it.
 */
function Headline({ badge, heading: [first, second], explanation, isWarning }: ExitWords) {
  const t = useTranslation()
  return (
    <>
      <Badge variant={isWarning ? 'warning' : 'outline'} className="h-7 px-3">
        {t(badge)}
      </Badge>
      <h1 className="text-3xl/tight font-semibold tracking-tight text-balance sm:text-4xl/tight">
        {t(first)} <span className="block text-muted-foreground">{t(second)}</span>
      </h1>
      <p
        aria-hidden={explanation === null}
        className={cn(
          'min-h-6 max-w-md text-balance text-muted-foreground transition-opacity duration-500',
          explanation === null && 'opacity-0',
        )}
      >
        {explanation && t(explanation)}
      </p>
    </>
  )
}

/** Leads guests to the sign-up. The Studio's page would ask them for a room. */
function HostYourOwn({ isHidden }: { isHidden: boolean }) {
  const t = useTranslation()
  // The address can be missing, and then there is no button instead of a dead link.
  const address = signUpAddress('')
  if (!address) return null
  return (
    <Button asChild variant="ghost" size="lg" wrap className={cn(isHidden && 'invisible')}>
      <a href={address}>
        <span className="text-balance">
          {t('Host Your Own Halvo Event')}{' '}
          <ArrowRight aria-hidden className="ml-1 inline align-text-bottom" />
        </span>
      </a>
    </Button>
  )
}
