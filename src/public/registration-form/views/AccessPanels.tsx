/*
 * Draws the panels that stand in place of the form's fields: open access before the start,
 * registration closed, event over, and event cancelled. Each takes what it needs from
 * `useShownForm` and has no state of its own. The ways out of them lead back through `flow`: one
 * opens the optional registration, another the email check for somebody already registered.
 */
import { firstText } from '@protocol/fields'
import { NEVER_STARTED, wasNeverStarted } from '../../model/event-state/eventQuestions'
import { noReplayText } from '../../model/replay/replayNotice'
import { useShownForm } from '../formContext'
import { BackToAccess, FormTitle, TextButton, VerifyLink, WideLink } from '../pieces/controls'
import { CountdownBoxes, useStartCountdown } from '../pieces/CountdownBoxes'

/** For a webinar that anybody may join, before it starts. */
export function OpenAccessPanel() {
  const { t, flow, look, event, eventState, unavailableMessage } = useShownForm()
  // Read here and not through `StartCountdown`, because the looks other than the embedded one put
  // the numbers into a sentence. It is null when no countdown is to be shown, and then both forms
  // of it disappear.
  const countdown = useStartCountdown({ event, eventState })
  // With a waiting room there is a link to follow; without one the visitor is told to keep the
  // page open. Optional registration is offered only while nothing makes it unavailable, and
  // `BackToAccess` undoes that step.
  return (
    <section className="flex flex-col gap-5 text-center">
      <FormTitle>{t('No registration required')}</FormTitle>
      <p className="-mt-3 text-pretty text-muted-foreground">
        {event.waiting_room_enabled
          ? t('Enter the waiting room and the host will let you in when it’s time.')
          : t('Keep this page open. We’ll take you to the webinar when it goes live.')}
      </p>
      {look === 'embedded' ? (
        <CountdownBoxes label={t('Webinar starts in')} value={countdown} />
      ) : (
        countdown && (
          <p className="text-base font-semibold tabular-nums">
            {t('Starts in: {days}d {hours}h {minutes}m {seconds}s', countdown)}
          </p>
        )
      )}
      {event.waiting_room_enabled && (
        <WideLink href={firstText(event, 'waiting_room_url')}>{t('Enter waiting room')}</WideLink>
      )}
      {!unavailableMessage && (
        <TextButton onClick={() => flow.setOptionalOpen(true)}>{t('Optional registration')}</TextButton>
      )}
    </section>
  )
}

export function ClosedCard() {
  const { t, event, eventState } = useShownForm()
  // Nobody had to register for an open webinar, so if it never started, "Registration closed"
  // would be the wrong explanation. The state's own label and the reason are shown instead.
  if (event.open_access && wasNeverStarted(event))
    return (
      <div role="status" className="flex flex-col gap-2 text-center">
        <FormTitle>{t(eventState.label)}</FormTitle>
        <p className="text-pretty text-muted-foreground">{t(NEVER_STARTED)}</p>
      </div>
    )
  // `BackToAccess` shows up only for somebody who came here through optional registration. The
  // email check stays on offer, because closing registration does not shut out those who
  // registered earlier.
  return (
    <div role="status" className="flex flex-col gap-5 text-center">
      <BackToAccess />
      <FormTitle>{t('Registration closed')}</FormTitle>
      <p className="-mt-3 text-muted-foreground">{t('Registration for this event has closed.')}</p>
      <VerifyLink />
    </div>
  )
}

/** For an event that nobody can watch any more. */
export function OverCard() {
  const { t, look, eventState } = useShownForm()
  return (
    <div role="status" className="flex flex-col gap-2 text-center">
      {look !== 'embedded' && <FormTitle>{t('This webinar has ended')}</FormTitle>}
      <p className="text-muted-foreground">{t(noReplayText(eventState))}</p>
    </div>
  )
}

/** For somebody who had registered before the host called the event off. */
export function CancelledCard() {
  const { t } = useShownForm()
  return (
    <div role="status" className="flex flex-col gap-2 text-center">
      <FormTitle>{t('This webinar was cancelled')}</FormTitle>
      <p className="text-muted-foreground">{t('The host called it off. There is nothing you need to do.')}</p>
    </div>
  )
}
