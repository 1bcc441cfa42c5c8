/*
 * Draws the card that asks a signed-in person to verify a phone, and shows how that attempt went.
 * The `enrollment` object holds the state and the actions; only the typed password is kept here.
 * The state picks the texts, the icon and the buttons, and submitting the form hands the password
 * to `start`, whose outcome comes back as a new state.
 */
import { ShieldCheck, TriangleAlert } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ENROLLMENT_TEXTS } from '../../doorTexts'
import { PasswordField } from '../../form/PasswordField'
import { SubmitButton } from '../../form/SubmitButton'
import { DoorCard } from '../../frame/DoorCard'
import { mayTryAgain } from './enrollmentState'
import type { Enrollment } from './useEnrollment'

/** Asks for the password: else whoever finds an open session could lock its owner out. */
function StartForm({ enrollment: { state, isPasswordWrong, isSigningOut, start } }: EnrollmentBoxProps) {
  const t = useTranslation()
  const [password, setPassword] = useState('')
  const isStarting = state === 'starting'
  // The form shows before the first try, during it, and in states that allow another. The hooks
  // stand above this return because React needs them in the same order on each render. The typed
  // password therefore outlasts a failed try while the box stays mounted.
  if (state !== 'intro' && !isStarting && !mayTryAgain(state)) return null
  const firstLabel = isStarting ? t('Starting...') : t('Verify my phone')
  return (
    <form
      className="flex flex-col gap-4 text-left"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself, reloading the page and putting
        // the password field into its address.
        event.preventDefault()
        start(password)
      }}
    >
      <PasswordField
        name="password"
        label={t('Password')}
        autoComplete="current-password"
        required
        value={password}
        error={isPasswordWrong ? t('This is not your password. Please try again.') : undefined}
        onChange={({ target }) => setPassword(target.value)}
      />
      <SubmitButton isBusy={isStarting} disabled={isSigningOut}>
        {mayTryAgain(state) ? t('Try again') : firstLabel}
      </SubmitButton>
    </form>
  )
}

export interface EnrollmentBoxProps {
  enrollment: Enrollment
  /**
   * Changes the text of the `intro` state only; once `start` is under way, both kinds of visitor
   * read the same words.
   */
  isGrace: boolean
}

/** Why a phone is asked for, or what became of it, and what can be done. */
export function EnrollmentBox({ enrollment, isGrace }: EnrollmentBoxProps) {
  const t = useTranslation()
  const heading = useRef<HTMLHeadingElement>(null)
  // `postpone` may be absent, and then there is no "Not now" button.
  const { state, notice, isSigningOut, signOut, postpone } = enrollment
  // Moves the focus to the heading at first and after each change of state, so that keyboard and
  // screen reader users meet the new text. The heading needs its `tabIndex` of -1 to accept this.
  // A new `notice` or a wrong password moves nothing unless the state changes as well.
  useEffect(() => heading.current?.focus({ preventScroll: true }), [state])

  // Every state but these two is shown as a warning and announced as an alert. The sign-out button
  // becomes the prominent one only when the state is neither calm nor open to another try, which
  // is just when the form above it is gone.
  const isCalm = state === 'intro' || state === 'starting'
  // Each state needs an entry of its own in `ENROLLMENT_TEXTS`, or taking `title` and `body` from
  // it would throw. For example, `intro` with `isGrace` reads `graceIntro`, but `starting` with
  // `isGrace` reads `starting`.
  const { title, body } = ENROLLMENT_TEXTS[isGrace && state === 'intro' ? 'graceIntro' : state]
  const Icon = isCalm ? ShieldCheck : TriangleAlert
  return (
    <DoorCard role={isCalm ? undefined : 'alert'} aria-busy={state === 'starting'}>
      <div className="flex flex-col items-center gap-5 text-center">
        <span
          className={cn(
            'grid size-12 place-items-center rounded-2xl border',
            isCalm
              ? 'border-primary/25 bg-primary/8 text-primary'
              : 'border-warning/30 bg-warning/8 text-warning',
          )}
        >
          <Icon aria-hidden className="size-5.5" />
        </span>
        <div className="flex flex-col gap-2">
          <h2 ref={heading} tabIndex={-1} className="text-xl font-semibold text-balance outline-none">
            {t(title)}
          </h2>
          <p className="text-pretty text-muted-foreground">{t(body)}</p>
        </div>
        {notice && (
          <Alert severity="warning" className="w-full text-left">
            {t(notice)}
          </Alert>
        )}
        <div className="flex w-full flex-col gap-2">
          <StartForm enrollment={enrollment} isGrace={isGrace} />
          {postpone && (
            <Button
              size="lg"
              variant="outline"
              className="text-sm"
              disabled={isSigningOut}
              onClick={postpone}
            >
              {t('Not now')}
            </Button>
          )}
          <Button
            size="lg"
            variant={isCalm || mayTryAgain(state) ? 'ghost' : 'default'}
            className="text-sm"
            disabled={isSigningOut}
            onClick={signOut}
          >
            {t('Sign out / use another account')}
          </Button>
        </div>
      </div>
    </DoorCard>
  )
}
