/*
 * Draws what a visitor sees after registering: one card for somebody with a seat, another for
 * somebody who waits. The first chooses between mailing the personal link, joining a live event
 * and waiting for the start, and the smaller components here are those ways on. The mail's
 * progress lives in the shared `linkMail`, so it outlasts a switch between them. The second card
 * lets the visitor ask again and tells them when nothing has changed. Both end with a way to start
 * over with another email.
 */
import { ArrowRight, CalendarPlus, Mail } from 'lucide-react'
import { useState } from 'react'
import { firstText } from '@protocol/fields'
import { Spinner } from '@/components/ui/Spinner'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { NEVER_STARTED, wasNeverStarted } from '../../model/event-state/eventQuestions'
import { buildCalendarTemplateLink } from '../calendarLink'
import { useShownForm } from '../formContext'
import { TextButton, WideButton, WideLink } from '../pieces/controls'
import { StartCountdown } from '../pieces/CountdownBoxes'
import { describeNoSeatYet, LiveNotice, Notice, ProblemNotice } from '../pieces/notices'
import { Outcome, WithEmail } from '../pieces/Outcome'
import { describeRegistered, describeRegisteredEditorially, ONE_PERSON } from './describeRegistered'

/** The page never holds a personal link: whoever needs theirs has it mailed. */
function EmailMyLink() {
  // `linkMail` drives everything here. While it is "sending", the button is disabled, so a second
  // click cannot ask for another mail. After "sent" or "error" a notice appears and the button
  // works again; once sent, it steps back to the outline style.
  const { t, flow, linkMail, values } = useShownForm()
  return (
    <>
      {linkMail === 'sent' && (
        <Notice tone="info">
          <WithEmail
            sentence={t('Your personal join link is on its way to {email}. Open it to come right in.')}
            email={values.email}
          />
        </Notice>
      )}
      {linkMail === 'error' && (
        <Notice tone="warning">
          {t("We couldn't confirm that the email went out. Wait a moment and try again.")}
        </Notice>
      )}
      <WideButton
        variant={linkMail === 'sent' ? 'outline' : 'default'}
        disabled={linkMail === 'sending'}
        onClick={() => void flow.emailJoinLink()}
      >
        {linkMail === 'sending' ? <Spinner /> : <Mail aria-hidden />}
        {linkMail === 'sent' ? t('Send it again') : t('Email me my join link')}
      </WideButton>
    </>
  )
}

function JoinNow() {
  const { t, event, look } = useShownForm()
  const address = firstText(event, 'live_join_url')
  // Only an address that begins with a slash gets a button. An empty one, or one that begins with
  // a scheme, draws nothing at all, not even the hint below.
  if (!address.startsWith('/')) return null
  return (
    <>
      <WideLink href={address}>
        {t('Join Webinar Now')}
        <ArrowRight aria-hidden />
      </WideLink>
      {look !== 'editorial' && (
        <p className="text-center text-muted-foreground">
          {t('The webinar is live  -  click above to join.')}
        </p>
      )}
    </>
  )
}

function UntilTheStart() {
  const { t, event, eventState, emails, linkMail } = useShownForm()
  const calendarLink = buildCalendarTemplateLink(event)
  // When the event cannot be joined, its message replaces the countdown, the calendar button and
  // all the rest.
  if (!eventState.can_join) return <Notice tone="warning">{t(eventState.registration_message)}</Notice>
  // `RegisteredCard` gets here only when no personal link is needed, so the mail button appears
  // just while a mail is on its way or has failed. Once it is sent, the card's own text can say
  // so, through `isLinkSent`.
  return (
    <>
      {(linkMail === 'error' || linkMail === 'sending') && <EmailMyLink />}
      <StartCountdown
        event={event}
        eventState={eventState}
        label={event.waiting_room_enabled ? t('Webinar goes live in') : t('Webinar starts in')}
      />
      {calendarLink && (
        <WideButton asChild variant="outline">
          <a
            href={calendarLink}
            target="_blank"
            rel="noopener noreferrer"
            onClick={(click) => {
              // The `href` stays so that the link can still be copied or opened from the browser's
              // menu. A plain click is handled by the helper alone; without this line the calendar
              // would open twice.
              click.preventDefault()
              openLinkInNewWindow(calendarLink)
            }}
          >
            <CalendarPlus aria-hidden />
            {t('Add to Calendar')}
          </a>
        </WideButton>
      )}
      {event.waiting_room_enabled && emails !== 'off' && (
        <p className="text-center text-muted-foreground">
          {t('When the host starts, this page will show you how to join.')}
        </p>
      )}
    </>
  )
}

/** For somebody with a seat: how their link reaches them, and what to do until it is time. */
export function RegisteredCard() {
  const form = useShownForm()
  const { t, flow, look, event, standing, values, emails, eventState, needsPersonalLink, linkMail } = form
  // Null when the registration was not submitted through this form, so the describing functions
  // must cope without an outcome.
  const outcome = standing.at === 'submitted' ? standing.outcome : null
  const describe = look === 'editorial' ? describeRegisteredEditorially : describeRegistered
  const isLinkSent = linkMail === 'sent'
  const words = describe({ outcome, emails, isLive: eventState.is_live, needsPersonalLink, isLinkSent })
  // The event could still be joined by its state, but the host never started it. The title stays,
  // the lines give way to that single explanation, and there is no countdown or calendar button.
  const isMissed = eventState.can_join && wasNeverStarted(event)
  const lines = isMissed ? [NEVER_STARTED] : words.lines
  // Being live comes first. For example, not live and missed gives false, which React draws as
  // nothing, so only the button to start over follows the text.
  const wayIn = eventState.is_live ? <JoinNow /> : !isMissed && <UntilTheStart />
  // Needing a personal link outranks `wayIn`, even during a live event: the join button would not
  // serve that visitor. The lines are used as React keys, so no two of them may be the same.
  return (
    <>
      {look !== 'editorial' && <LiveNotice />}
      <Outcome title={t(words.title)}>
        {lines.map((line) =>
          line.includes('{email}') ? (
            <WithEmail key={line} sentence={t(line)} email={values.email} />
          ) : (
            <p key={line}>{t(line)}</p>
          ),
        )}
      </Outcome>
      {needsPersonalLink ? <EmailMyLink /> : wayIn}
      <TextButton onClick={flow.resetRegistrant}>{t('Not you? Register with a different email')}</TextButton>
    </>
  )
}

/** For somebody who waits for the host's approval, or for a seat. */
export function WaitingRegistrationCard() {
  const { t, flow, standing, values, emails, request, problem } = useShownForm()
  // Remembers that a check was made from this card. It is never set back, so the notice below also
  // depends on no check running and no problem being shown.
  const [wasChecked, setWasChecked] = useState(false)
  // Has to come after `useState`, since hooks must run in the same order on every render.
  if (standing.at !== 'submitted') return null
  const isChecking = request === 'verifying'
  // "No news yet" appears only after a check has finished while the visitor still waits. During a
  // second check it disappears, then returns if nothing has changed, so each click has a visible
  // answer. A failed check shows `ProblemNotice` instead.
  return (
    <>
      <Outcome
        isWaiting
        title={
          standing.outcome.waitlisted ? t("You're on the waitlist") : t('Waiting for registration approval')
        }
      >
        <WithEmail sentence={t('Registration saved for {email}')} email={values.email} />
        <p>{t(describeNoSeatYet(standing.outcome, emails))}</p>
        {standing.outcome.registeredBefore && <p>{t(ONE_PERSON)}</p>}
      </Outcome>
      <ProblemNotice />
      {wasChecked && !isChecking && !problem && (
        <Notice tone="info">
          {standing.outcome.waitlisted ? t('No news yet. You keep your place.') : t('No news yet.')}
        </Notice>
      )}
      <WideButton
        variant="outline"
        disabled={isChecking}
        onClick={() => void flow.checkAgain().then(() => setWasChecked(true))}
      >
        {isChecking && <Spinner />}
        {t('Check again')}
      </WideButton>
      <TextButton onClick={flow.resetRegistrant}>{t('Not you? Register with a different email')}</TextButton>
    </>
  )
}
