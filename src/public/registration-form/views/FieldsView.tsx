/*
 * Draws the registration form in its three looks: editorial, card and embedded. `FieldsView` reads
 * the shown form once and lays out the heading, the notices, the fields and the submit button,
 * while the smaller components read the same state for themselves. Typing goes into the shared
 * values through `flow.type`, and submitting calls `flow.submit`, which takes no arguments from
 * here. Most of the code settles which of several conditions has the first word when more than one
 * holds.
 */
import { firstText } from '@protocol/fields'
import { Spinner } from '@/components/ui/Spinner'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { useBrandAppName } from '@/lib/branding/WhiteLabelBrandingProvider'
import { readTypeLabel } from '../../model/landing/landingContent'
import { readQuestions } from '../../model/page/registrationQuestions'
import { type ShownForm, useShownForm } from '../formContext'
import { isFreeForAll } from '../formFacts'
import { BackToAccess, FormTitle, VerifyLink, WideButton } from '../pieces/controls'
import { StartCountdown } from '../pieces/CountdownBoxes'
import { QuestionField, SmsReminderConsentBox, RegistrationTextField } from '../pieces/fields'
import { LiveNotice, Notice, ProblemNotice, WaitingRegistrationNotice } from '../pieces/notices'
import { EVENT_IS_FULL } from '../RegistrationFlow'

/**
 * The first condition that holds wins, so the order is the rule. An ended event says "Get replay
 * access" even if `joinsWaitlist` is also true, and a request under way hides both.
 */
function chooseSubmitLabel(form: ShownForm): string {
  const { t, event, look } = form
  if (form.unavailableLabel) return t(form.unavailableLabel)
  if (form.isRegistering) return t('Registering...')
  if (form.eventState.is_ended) return t('Get replay access')
  if (form.joinsWaitlist) return t('Join the waitlist')
  // From here on it is a matter of wording: the label given to the form, then the host's own text,
  // then the default of the look. An empty text falls through to the next.
  return (
    form.submitLabel ||
    t(firstText(event, 'cta_text')) ||
    (look === 'editorial' ? t('Confirm my seat') : t('Register'))
  )
}

function EditorialHeading() {
  const { t, event, eventState, unavailableLabel, joinsWaitlist, isBlocked } = useShownForm()
  // These three lines build the status from the weakest reason to the strongest: open, blocked,
  // waitlist, unavailable, ended. If `isBlocked` and `joinsWaitlist` are both true, and nothing
  // stronger holds, the result is "Join the waitlist".
  const registration = isBlocked ? t('Registration unavailable') : t('Registration open')
  const open = joinsWaitlist ? t('Join the waitlist') : registration
  const status = eventState.is_ended ? t(eventState.label) : t(unavailableLabel) || open
  return (
    <header className="flex flex-col gap-1 border-b pb-5">
      <p className="editorial-caps flex justify-between gap-4 text-muted-foreground">
        <span>{eventState.is_ended ? t('Watch the replay') : t('Reserve seat')}</span>
        <span>{t(readTypeLabel(event))}</span>
      </p>
      <h2 className="editorial-serif text-3xl">
        {isFreeForAll({ event }) && `${t('Free')} · `}
        {status}
      </h2>
    </header>
  )
}

function Heading() {
  const { t, event, eventState, look, isOptionalOpen, isBlocked, joinsWaitlist } = useShownForm()
  // Built from the inside out, so the last line has the first word: ended, then cancelled, then
  // blocked, then full with a waitlist, then the host's title. An empty result leaves the choice
  // to the default of the look below. The editorial look uses none of this and has its own
  // heading, and the embedded one has a title only while optional registration is open.
  const welcome = joinsWaitlist ? t('All spots are taken') : t(firstText(event, 'form_title'))
  const closed = eventState.is_called_off ? t('This webinar was cancelled') : ''
  const invitation = closed || (isBlocked ? t('Registration unavailable') : welcome)
  const title = eventState.is_ended ? t('Watch the replay') : invitation
  if (look === 'editorial') return <EditorialHeading />
  if (look === 'card') return <FormTitle>{title || t('Save Your Spot')}</FormTitle>
  return isOptionalOpen && <FormTitle>{title || t('Optional registration')}</FormTitle>
}

/** The editorial look asks for company and phone itself, unless the host's questions do. */
function IdentityFields({ askedByHost }: { askedByHost: readonly string[] }) {
  const { t, look } = useShownForm()
  // Shared by both branches, which differ only in label and placeholder. `as const` keeps `name`
  // as the literal "email"; as a plain string it would not fit the names a text field accepts.
  const email = {
    name: 'email',
    type: 'email',
    autoComplete: 'email',
    required: true,
    maxLength: 254,
  } as const
  // These looks fill `firstName` and `lastName`, while the editorial one fills `name`. Whoever
  // reads the typed values has to allow for both.
  if (look !== 'editorial') {
    return (
      <>
        <div className="grid gap-4 @sm:grid-cols-2">
          <RegistrationTextField
            name="firstName"
            label={t('First Name')}
            placeholder="Alex"
            autoComplete="given-name"
            required
          />
          <RegistrationTextField
            name="lastName"
            label={t('Last Name')}
            placeholder="Rivera"
            autoComplete="family-name"
            required
          />
        </div>
        <RegistrationTextField {...email} label={t('Email Address')} placeholder="alex@example.com" />
      </>
    )
  }
  // A host's question with the id "company" or "phone" replaces the field of that name, so nobody
  // is asked twice. If both are replaced, the grid around them is empty, and `empty:hidden` takes
  // it away along with the extra gap it would leave. Neither field is required.
  return (
    <>
      <RegistrationTextField
        name="name"
        label={t('Full name')}
        placeholder="Alex Rivera"
        autoComplete="name"
        required
      />
      <RegistrationTextField {...email} label={t('Work email')} placeholder="alex@acme.example" />
      <div className="grid gap-4 empty:hidden @sm:auto-cols-fr @sm:grid-flow-col">
        {!askedByHost.includes('company') && (
          <RegistrationTextField
            name="company"
            label={t('Company')}
            placeholder="Acme"
            autoComplete="organization"
          />
        )}
        {!askedByHost.includes('phone') && (
          <RegistrationTextField
            name="phone"
            type="tel"
            label={t('Phone')}
            placeholder="(555) 123-4567"
            autoComplete="tel"
          />
        )}
      </div>
    </>
  )
}

function Fields() {
  const { t, flow, event, values, unavailableMessage } = useShownForm()
  // One list serves two ends: its ids tell `IdentityFields` what to leave out, and the questions
  // themselves are drawn further down.
  const questions = readQuestions(event.custom_registration_fields)
  // Disabling the fieldset disables every control within it, so the fields need no flag of their
  // own. A blocked form without an unavailable message keeps its fields usable; there, only the
  // submit button is off.
  return (
    <fieldset disabled={unavailableMessage !== ''} className="@container flex min-w-0 flex-col gap-4">
      <IdentityFields askedByHost={questions.map(({ id }) => id)} />
      {event.require_passcode && (
        <RegistrationTextField
          name="passcode"
          label={t('Passcode')}
          placeholder={t('4-digit passcode')}
          inputMode="numeric"
          autoComplete="off"
          required
        />
      )}
      {questions.map((question) => (
        <QuestionField key={question.id} question={question} />
      ))}
      {event.sms_reminders_offered && (
        <SmsReminderConsentBox
          checked={values.smsReminderConsent}
          phone={values.smsReminderPhone}
          onCheckedChange={(smsReminderConsent) => flow.type({ smsReminderConsent })}
          onPhoneChange={(smsReminderPhone) => flow.type({ smsReminderPhone })}
        />
      )}
    </fieldset>
  )
}

/**
 * A component of its own, so that its brand hook runs only in the look that shows this line,
 * without calling a hook inside a condition.
 */
function PoweredBy() {
  const { t, event } = useShownForm()
  const name = useBrandAppName({ whiteLabel: { appName: event.brand_name } })
  return name === PRODUCT_NAME ? t('Powered by Halvo') : t('Powered by {name}', { name })
}

/** The form itself, in all three looks. */
export function FieldsView() {
  const form = useShownForm()
  const { t, flow, look, event, eventState, unavailableMessage, isBlocked, isRegistering } = form
  // Being full is said only once: the notice about it is left out when an unavailable message
  // stands there, or when the last request failed for that very reason and `ProblemNotice` reports
  // it. The live sign and the countdown belong to the embedded look. A cancelled event or a draft
  // offers no email check.
  return (
    <form
      className="flex flex-col gap-5"
      onSubmit={(submission) => {
        // Without this the browser would send the form itself and load a new page. The browser
        // checks required fields before this handler runs, and while the submit button is
        // disabled, the Enter key does not submit either.
        submission.preventDefault()
        // The promise is not awaited; progress and failure come back through the shown form, as
        // `isRegistering` and `problem`.
        void flow.submit()
      }}
    >
      <BackToAccess />
      <Heading />
      <ProblemNotice />
      {unavailableMessage && <Notice tone="warning">{t(unavailableMessage)}</Notice>}
      <WaitingRegistrationNotice />
      {isBlocked && !unavailableMessage && form.problem?.kind !== 'full' && (
        <Notice tone="warning">{t(EVENT_IS_FULL)}</Notice>
      )}
      {look === 'embedded' && <LiveNotice />}
      {look === 'embedded' && <StartCountdown event={event} eventState={eventState} />}
      <Fields />
      <WideButton
        type="submit"
        aria-busy={isRegistering}
        disabled={isRegistering || isBlocked || unavailableMessage !== ''}
      >
        {isRegistering && <Spinner />}
        {chooseSubmitLabel(form)}
      </WideButton>
      {form.hasLookupFailed && (
        <p role="status" className="text-center text-muted-foreground">
          {t(
            "We couldn't confirm your registration automatically. Verify your email below before registering again.",
          )}
        </p>
      )}
      {!eventState.is_cancelled && !eventState.is_draft && <VerifyLink />}
      {look !== 'card' && (
        <p className="text-center text-xs text-muted-foreground">
          {look === 'embedded' ? <PoweredBy /> : t('The host gets what you enter here, and can email you.')}
        </p>
      )}
    </form>
  )
}
