/*
 * Draws the messages that stand around the form and the cards: failed requests, waiting
 * registrations and the live sign. `Notice` is the common box, and its tone sets the icon, the
 * colours and how screen readers learn of it. The others read the shown form, decide for
 * themselves whether they have anything to say, and return null if not, so callers can place them
 * without repeating those checks. `describeNoSeatYet` is a plain function that the waiting card
 * uses too.
 */
import { CircleAlert, Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { translateErrorMessage } from '@/lib/language/errorText'
import { text } from '@/lib/language/text'
import { cn } from '@/lib/look/classNames'
import { readOutWhenShown } from '@/lib/platform/readOut'
import { isReplaySignupClosed } from '../../model/landing/landingState'
import type { EmailSetting } from '../../model/page/registrationEmails'
import { useShownForm } from '../formContext'
import { SAVING_FAILED } from '../RegistrationFlow'
import type { RegistrationOutcome } from '../registrationTypes'
import { TextButton } from './controls'

const TONES = {
  error: { Icon: CircleAlert, box: 'border-destructive/30 bg-destructive/10', ink: 'text-destructive' },
  warning: { Icon: TriangleAlert, box: 'border-warning/30 bg-warning/10', ink: 'text-warning' },
  info: { Icon: Info, box: 'bg-foreground/5', ink: 'text-muted-foreground' },
}

/**
 * An error has the role "alert", which screen readers announce by themselves, so it goes without
 * the ref that the quieter tones use.
 */
export function Notice({ tone, children }: { tone: keyof typeof TONES; children: ReactNode }) {
  const { Icon, box, ink } = TONES[tone]
  return (
    <div
      ref={tone === 'error' ? undefined : readOutWhenShown}
      role={tone === 'error' ? 'alert' : 'status'}
      className={cn('flex gap-2.5 rounded-xl border p-3 text-left', box)}
    >
      <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', ink)} />
      <div className="flex min-w-0 flex-col gap-2 wrap-anywhere">{children}</div>
    </div>
  )
}

/** Why the last request came to nothing. It comes into sight, for on a phone the button may be far below it. */
export function ProblemNotice() {
  const { t, flow, problem, look, isVerifyOpen } = useShownForm()
  if (!problem) return null
  // The editorial look gets the plain message instead. So does a visitor who already has the email
  // check open, since the button offered here would only open it again.
  const isReplayClosed = problem.kind === 'replay-closed' && look !== 'editorial' && !isVerifyOpen
  return (
    <div ref={bringIntoSight} className="scroll-my-24">
      {isReplayClosed ? (
        <Notice tone="warning">
          {t(
            'This replay is just for people who registered before the event. If that was you, check the email you used. If not, ask your host to add you.',
          )}
          <TextButton
            className="self-start font-medium text-foreground"
            onClick={() => flow.setVerifyOpen(true)}
          >
            {t('I registered. Check my email')}
          </TextButton>
        </Notice>
      ) : (
        <Notice tone={problem.kind === 'full' ? 'warning' : 'error'}>
          {translateErrorMessage(t, problem.message) || t(SAVING_FAILED)}
        </Notice>
      )}
    </div>
  )
}

/**
 * Kept outside the component so that the ref stays the same function: React calls a new ref
 * function after each render, which would scroll the page again while somebody types. It runs when
 * the notice appears, and with null when it goes, hence the `?.`. With "nearest", a notice already
 * in full view does not move the page.
 */
const bringIntoSight = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

/** What happens next for somebody without a seat, and by which way their link comes. */
export function describeNoSeatYet({ waitlisted }: RegistrationOutcome, emails: EmailSetting): string {
  // The waitlist is looked at first, so it wins if both flags are set. Mail is promised only when
  // the setting is exactly "on"; any other setting tells the visitor to check back. The texts come
  // back untranslated, and the caller passes them through `t`.
  if (waitlisted) {
    return emails === 'on'
      ? text("As soon as there is a seat for you, we'll email your personal link.")
      : text('Check back here to see whether there is a seat for you.')
  }
  return emails === 'on'
    ? text(
        "The host approves each registration. We'll email your personal link as soon as yours is approved.",
      )
    : text('The host approves each registration. Check back here to see whether yours is approved.')
}

/** Says that a lookup found a registration that waits. */
export function WaitingRegistrationNotice() {
  const { t, standing, emails, eventState } = useShownForm()
  if (standing.at !== 'waiting') return null
  // After the end, a registration that still waits for approval falls through to the texts below.
  // One that was on the waitlist is told to ask the host, or gets no notice if the replay is open
  // to everybody.
  if (eventState.is_ended && !standing.outcome.pending) {
    // Everybody can watch a replay, unless it is only for people who had a seat at the event.
    if (!isReplaySignupClosed(eventState)) return null
    return (
      <Notice tone="warning">
        {t(
          'You were on the waitlist, and this replay is only for people who had a seat. Ask your host for access.',
        )}
      </Notice>
    )
  }
  const short = standing.outcome.pending
    ? t('Your registration is waiting for host approval.')
    : t('Your registration is on the waitlist.')
  // With mail off, nothing will reach the visitor, so the longer text is used, which says to check
  // back here. Other settings get the short one.
  return (
    <Notice tone="info">{emails === 'off' ? t(describeNoSeatYet(standing.outcome, emails)) : short}</Notice>
  )
}

export function LiveNotice() {
  const { t, eventState } = useShownForm()
  if (!eventState.is_live) return null
  return (
    <p className="flex items-center justify-center gap-2 rounded-xl bg-live/10 px-3 py-2 font-medium">
      <span aria-hidden className="size-2 rounded-full bg-live motion-safe:animate-breathe" />
      {t('This webinar is live now!')}
    </p>
  )
}
