/*
 * Lets an invited person join a team, either through a link to the sign-up or with the password of
 * the account they have. The invite's details decide which of the two appears, and whether consent
 * is asked for. Form state, human check and the sending itself come from `acceptance`; kept here
 * are the consent and whether the password is long enough, which together enable the button. Below
 * the form stands the way to a password reset, or the reason why there is none.
 */
import { useState } from 'react'
import { Link } from 'react-router'
import { Form } from '@/components/forms/Form'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { appParams } from '@/lib/settings/appParams'
import { DoorCheckbox } from '../form/DoorCheckbox'
import { SHORTEST_PASSWORD } from '../form/doorChecks'
import { PasswordField } from '../form/PasswordField'
import { SubmitButton } from '../form/SubmitButton'
import { HumanVerificationWidget } from '../human-verification/HumanVerificationWidget'
import { doorLink } from '../session/signInContext'
import { ConsentLinks } from '../sign-up/ConsentLinks'
import type { TeamInviteDetails } from './fetchInvite'
import { invitePath } from './invitePath'
import type { InviteAcceptance } from './useInviteAcceptance'

/**
 * Names the two values that rule a reset out, so a missing `resetDelivery` counts as possible, and
 * so does 'catcher'.
 */
const canReset = ({ resetDelivery }: TeamInviteDetails) =>
  resetDelivery !== 'testers_only' && resetDelivery !== 'unavailable'

/** How somebody who does not know their password gets on. */
function ResetHelp({ invite, token }: { invite: TeamInviteDetails; token: string }) {
  const t = useTranslation()
  const { resetDelivery, email = '' } = invite
  if (!canReset(invite)) {
    return (
      <p className="text-center text-sm text-muted-foreground">
        {resetDelivery === 'testers_only'
          ? t(
              'Password reset emails are limited to approved testers right now. Ask your inviter to confirm that your email is on the tester list.',
            )
          : t('Password reset email is temporarily unavailable. Contact your inviter for help.')}
      </p>
    )
  }
  // The link carries the invite's path as `returnTo`, so that the person can come back here with
  // the new password.
  return (
    <div className="flex flex-col gap-2 text-center text-sm text-muted-foreground">
      <Button asChild variant="ghost" size="lg">
        <Link to={doorLink('ForgotPassword', { email, returnTo: invitePath(token) })}>
          {t('Reset your Studio password')}
        </Link>
      </Button>
      {resetDelivery === 'catcher' &&
        t('Your reset code goes to the test mailbox. Ask your test coordinator for help retrieving it.')}
    </div>
  )
}

export interface AcceptInviteFormProps {
  acceptance: InviteAcceptance
  invite: TeamInviteDetails
  token: string
}

/** Accepts with the password of the invited person's account, or leads to the sign-up where there is none yet. */
export function AcceptInviteForm({ acceptance, invite, token }: AcceptInviteFormProps) {
  const t = useTranslation()
  const { form, verification, accept } = acceptance
  const [hasConsent, setHasConsent] = useState(false)
  // Holds the answer, not the password. It starts false, so the button is disabled until a change
  // brings at least `SHORTEST_PASSWORD` characters.
  const [isLongEnough, setIsLongEnough] = useState(false)

  // Both conditions must hold: where sign-up is switched off, somebody who could create an account
  // gets the password form too. `URLSearchParams` escapes the token for the address.
  if (invite.canCreateAccount && !appParams.studioSignupDisabled) {
    return (
      <Button asChild size="lg" className="w-full font-semibold">
        <Link to={`${createPageUrl('SignUp')}?${new URLSearchParams({ invite: token })}`}>
          {t('Accept & Create Account')}
        </Link>
      </Button>
    )
  }
  // The hidden email field tells password managers which account the password belongs to.
  // `needsConsent` may be missing: then no checkbox appears, the button depends on the length
  // alone, and `accept` receives false. Where it is true, a long enough password still leaves the
  // button disabled until the box is ticked. The hint about a first password shows only if consent
  // is needed and a reset is possible, since it points to the reset link below.
  return (
    <Form form={form} onSubmit={() => accept(hasConsent)}>
      <input hidden readOnly type="email" name="email" autoComplete="username" value={invite.email ?? ''} />
      <PasswordField
        name="password"
        label={t('Halvo password')}
        placeholder={t('Enter your password')}
        autoComplete="current-password"
        required
        hint={
          invite.needsConsent &&
          canReset(invite) &&
          t(
            'New here? Choose “Reset your Studio password” below to set your first password, and you’ll come back to this invite.',
          )
        }
        onChange={(event) => setIsLongEnough(event.target.value.length >= SHORTEST_PASSWORD)}
      />
      {invite.needsConsent && (
        <DoorCheckbox isChecked={hasConsent} isDisabled={form.isBusy} onChange={setHasConsent}>
          <span>
            <ConsentLinks sentence={t('I am 18 or older and accept the {terms} and {privacy}.')} />
          </span>
        </DoorCheckbox>
      )}
      <div>
        <HumanVerificationWidget turnstile={verification} className="mb-4" />
        <SubmitButton
          isBusy={form.isBusy}
          disabled={!isLongEnough || (invite.needsConsent === true && !hasConsent)}
        >
          {form.isBusy ? t('Accepting...') : t('Accept & Sign In')}
        </SubmitButton>
      </div>
      <ResetHelp invite={invite} token={token} />
    </Form>
  )
}
