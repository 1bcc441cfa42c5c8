/*
 * Looks up an earlier registration by email address. State and actions come from useShownForm; the
 * component derives one flag from them, whether the address is enough to ask for the replay, and
 * that flag picks the info notice, the button label and the flow call made on submit. Heading
 * reads the same context by itself.
 */
import { useRef } from 'react'
import { Spinner } from '@/components/ui/Spinner'
import { isReplaySignupClosed } from '../../model/landing/landingState'
import { type ShownForm, useShownForm } from '../formContext'
import { FormTitle, TextButton, WideButton } from '../pieces/controls'
import { RegistrationTextField } from '../pieces/fields'
import { LiveNotice, Notice, ProblemNotice, WaitingRegistrationNotice } from '../pieces/notices'

/**
 * The first match wins, so progress labels go before idle ones: with request at 'verifying' the
 * button says so even if isRegistering is set too. The ended-event wording is reached only when no
 * replay is being asked for.
 */
function chooseSubmitLabel(
  { t, request, isRegistering, eventState }: ShownForm,
  asksForReplay: boolean,
): string {
  if (request === 'verifying') return t('Verifying...')
  if (isRegistering) return t('Registering...')
  if (asksForReplay) return t('Get replay access')
  return eventState.is_ended ? t('Verify & watch the replay') : t('Verify & Join')
}

function Heading() {
  const { t, look, eventState } = useShownForm()
  if (look !== 'embedded') {
    return (
      <FormTitle>
        {eventState.is_ended ? t('Verify your email to watch the replay') : t('Verify your email to join')}
      </FormTitle>
    )
  }
  return (
    <p className="text-base text-muted-foreground">
      {eventState.is_ended
        ? t('Already registered? Enter your email to watch the replay.')
        : t('Already registered? Enter your email to join.')}
    </p>
  )
}

/** Finds an earlier registration by its address. After the event the address alone also asks for the replay. */
export function RegistrationVerifyForm() {
  const form = useShownForm()
  const { t, flow, event, eventState, standing } = form
  const input = useRef<HTMLInputElement>(null)
  // Any pending request counts, not just 'verifying'. The field is then read-only and submit
  // disabled, so the address can't change under a running request.
  const isBusy = form.request !== null || form.isRegistering
  // Where a passcode is required the address alone doesn't do, so the form falls back to plain
  // verification.
  const isReplayRequest = form.isReplayRequest && !event.require_passcode
  // After a lookup ends in 'not-listed', submitting verifies again instead of requesting the
  // replay, and the notice changes with it.
  const asksForReplay = isReplayRequest && standing.at !== 'not-listed'
  const clear = () => {
    // The button that calls this is rendered only while values.email is filled, so focus goes to
    // the field instead of staying on a button that may vanish.
    flow.clearIdentity()
    input.current?.focus()
  }
  return (
    <form
      className="flex flex-col gap-5"
      onSubmit={(submission) => {
        // Without this the browser would submit the form itself and reload the page.
        submission.preventDefault()
        void (asksForReplay ? flow.submit() : flow.verify())
      }}
    >
      {isReplayRequest && standing.at !== 'waiting' ? (
        <Notice tone="info">
          {asksForReplay
            ? t('Your email address is all we need for the replay.')
            : t('Verify your email to request replay access.')}
        </Notice>
      ) : (
        <WaitingRegistrationNotice />
      )}
      <LiveNotice />
      <Heading />
      <ProblemNotice />
      <RegistrationTextField
        ref={input}
        id="verify-email"
        name="email"
        type="email"
        autoComplete="email"
        required
        readOnly={isBusy}
        label={t('Email Address')}
        placeholder="alex@example.com"
      />
      <WideButton type="submit" disabled={isBusy} aria-busy={isBusy}>
        {isBusy && <Spinner />}
        {chooseSubmitLabel(form, asksForReplay)}
      </WideButton>
      <div className="flex flex-wrap justify-center gap-x-6 gap-y-5">
        {!isReplaySignupClosed(eventState) && (
          <TextButton onClick={() => flow.setVerifyOpen(false)}>{t('Back to registration')}</TextButton>
        )}
        {form.values.email && (
          <TextButton disabled={isBusy} onClick={clear}>
            {t('Not you? Use a different email')}
          </TextButton>
        )}
      </div>
    </form>
  )
}
