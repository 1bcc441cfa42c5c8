/*
 * Draws the card for opting in to text messages: a form with a phone number and the consent
 * wording, then a confirmation once the number is saved. useTextSignup holds the state, and the
 * card chooses between the two views by its isDone. The form passes each keystroke to it and, on
 * submit, the website field and the consent text as it stands on the screen. Kept here are only
 * the open topic and whether the visitor came back from the confirmation.
 */
import { Bell, Check, ListChecks, MessageCircle, Smile } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { SmsConsentLine } from '@/components/consent/SmsConsentLine'
import { Form } from '@/components/forms/Form'
import { Button } from '@/components/ui/Button'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { cn } from '@/lib/look/classNames'
import { SignupConfetti } from './decorations'
import { formatSavedPhone, PHONE_EXAMPLE } from './signupRequests'
import { useTextSignup } from './useTextSignup'

/**
 * Goes to both the submit button and the consent line, so the two can't drift apart.
 */
const BUTTON_TEXT = 'Text Me Updates'

const TEXT_UPDATE_TOPICS = [
  {
    Icon: Bell,
    label: 'Reminders',
    blurb: 'A friendly nudge before your session starts, so you never miss it.',
  },
  { Icon: ListChecks, label: 'Next steps', blurb: 'A short note on what to do next, sent when it helps.' },
  {
    Icon: MessageCircle,
    label: 'Reply STOP anytime',
    blurb: 'Not for you? Text STOP and it all goes quiet. No hard feelings.',
  },
]

/**
 * Lives at module level so that its identity is stable. React calls a ref callback again whenever
 * it gets a new function, so an inline one would pull the focus back on each render. It is also
 * called with null on unmount, hence the optional call.
 */
const takeFocus = (element: HTMLElement | null) => element?.focus({ preventScroll: true })

function Topics() {
  // Holds the blurb of the open topic, which also tells the topics apart, so blurbs must differ.
  // Pressing the open topic closes it, and pressing another one switches over.
  const [open, setOpen] = useState('')
  // The paragraph stays in place while it is empty, because screen readers announce changes inside
  // an existing live region more reliably than a region inserted with its text. The chips sit
  // inside the form, and type="button" keeps them from submitting it.
  return (
    <div className="flex flex-wrap justify-center gap-2">
      {TEXT_UPDATE_TOPICS.map(({ Icon, label, blurb }, index) => (
        <Button
          key={label}
          type="button"
          size="sm"
          variant="outline"
          aria-pressed={open === blurb}
          style={{ animationDelay: `${index * 0.45}s` }}
          className="texts-chip rounded-full aria-pressed:border-primary aria-pressed:bg-primary/20"
          onClick={() => setOpen(open === blurb ? '' : blurb)}
        >
          <Icon aria-hidden />
          {label}
        </Button>
      ))}
      <p aria-live="polite" className="w-full text-center text-muted-foreground">
        {open}
      </p>
    </div>
  )
}

function SignupForm({
  signup,
  wantsFocus,
}: {
  /**
   * Owned by the card and not by the form, so the number outlasts the form when the confirmation
   * takes its place.
   */
  signup: ReturnType<typeof useTextSignup>
  /**
   * False on a first visit, so the field doesn't take the focus when the page opens.
   */
  wantsFocus: boolean
}) {
  const { form, phone, notice, consent } = signup
  const { isBusy: isSaving } = form
  const phoneError = form.errorOf('phone')
  // The submission reads this element's textContent, so the consent sent is the wording on
  // display. Any text added inside it is sent too.
  const consentArea = useRef<HTMLDivElement>(null)
  // consent is a status string, 'loading' or 'failed', until the wording arrives as an object.
  // Before that the submit button is merely dimmed and can be pressed, so signup.submit can be
  // called without the wording on screen.
  const hasWording = typeof consent === 'object'
  // The website input is moved off screen, left out of the tab order and hidden from screen
  // readers, so a visitor normally leaves it alone. It has no state and is read only on submit.
  return (
    <div lang="en">
      <Form
        form={form}
        className="gap-4"
        onSubmit={() =>
          signup.submit({
            website: form.read('website'),
            consentText: consentArea.current?.textContent ?? '',
          })
        }
      >
        <header className="text-center">
          <h1 className="text-3xl font-bold">Get Text Updates</h1>
          <p className="mt-1 text-base text-muted-foreground">
            Enter your number to receive reminders and next steps.
          </p>
        </header>
        <Topics />
        <div className="flex flex-col gap-1.5">
          <label htmlFor="text-phone" className="font-medium">
            Mobile number{' '}
            <span aria-hidden className="text-destructive">
              *
            </span>
          </label>
          <Input
            ref={wantsFocus ? takeFocus : undefined}
            id="text-phone"
            name="phone"
            type="tel"
            autoComplete="tel"
            required
            maxLength={20}
            placeholder={PHONE_EXAMPLE}
            className="h-12 rounded-xl"
            disabled={isSaving}
            aria-invalid={phoneError !== ''}
            aria-describedby="text-phone-error"
            value={phone}
            onChange={({ target }) => signup.type(target.value)}
          />
          <input
            name="website"
            aria-label="Website"
            aria-hidden
            tabIndex={-1}
            autoComplete="off"
            className="absolute -left-[200vw]"
          />
          <FieldErrorText id="text-phone-error" role="alert">
            {phoneError}
          </FieldErrorText>
        </div>
        <div ref={consentArea} aria-busy={consent === 'loading'} className="text-muted-foreground">
          {hasWording && <SmsConsentLine buttonText={BUTTON_TEXT} consent={consent} />}
          {consent === 'loading' && 'Loading the sign-up wording...'}
          {consent === 'failed' && (
            <>
              We couldn’t load the sign-up wording.{' '}
              <Button type="button" size="sm" variant="outline" onClick={() => void signup.reloadConsent()}>
                Try again
              </Button>
            </>
          )}
        </div>
        {notice && <p role="status">{notice}</p>}
        <Button
          type="submit"
          size="lg"
          disabled={isSaving}
          className={cn('h-12 rounded-xl', hasWording ? 'texts-button' : 'opacity-60')}
        >
          {isSaving ? <Spinner /> : <MessageCircle aria-hidden />}
          {isSaving ? 'Saving your spot...' : BUTTON_TEXT}
        </Button>
      </Form>
    </div>
  )
}

/** The form, and the panel that takes its place once the number is saved. */
export function TextUpdatesSignupCard({ brandHeader }: { brandHeader?: ReactNode }) {
  const signup = useTextSignup()
  // Stays true after the first restart; the form is mounted anew each time and then takes the
  // focus.
  const [cameBack, setCameBack] = useState(false)
  // Relies on signup.type to leave the done state as well, since nothing else here does. React
  // batches the two updates, so the form already mounts with wantsFocus set.
  const startOver = () => {
    signup.type('')
    setCameBack(true)
  }
  // Saving removes the form along with the focused button, so the heading takes the focus to keep
  // keyboard and screen reader users in place. A heading can be focused by script only with a
  // tabIndex. The brand header stands outside the switch and stays mounted through it.
  return (
    <div className="texts-card relative flex w-full max-w-md flex-col gap-6 rounded-3xl border bg-card/90 p-6 shadow-float sm:p-8">
      {brandHeader}
      {signup.isDone ? (
        <div lang="en" role="status" className="flex flex-col items-center gap-4 text-center">
          <span className="texts-card relative grid size-20 place-items-center rounded-full bg-success/15 text-success">
            <SignupConfetti />
            <Check aria-hidden className="size-9" />
          </span>
          <h1
            ref={takeFocus}
            tabIndex={-1}
            className="flex items-center gap-2 text-3xl font-bold outline-none"
          >
            You’re in! <Smile aria-hidden className="text-warning" />
          </h1>
          <p className="text-base">
            We saved <strong>{formatSavedPhone(signup.phone)}</strong> for Halvo reminder texts.
          </p>
          <p className="text-xs text-muted-foreground">
            Message frequency varies. Message and data rates may apply. Reply STOP to opt out or HELP for
            help. Consent is not a condition of purchase.
          </p>
          <Button variant="outline" onClick={startOver}>
            Use a different number
          </Button>
        </div>
      ) : (
        <SignupForm signup={signup} wantsFocus={cameBack} />
      )}
    </div>
  )
}
