/*
 * Joins the parts of the text-message step of a login: useHumanVerification supplies the fetch,
 * useSmsCalls makes the requests, and PhoneVerification draws the panel that starts them. What
 * useSmsCalls learns comes back as times for the panel, decides whether the remember box is shown,
 * and makes the whole step inert while the sign-in runs.
 */
import { useEffect, useRef, useState } from 'react'
import { focusWithoutKeyboard } from '@/components/forms/focusWithoutKeyboard'
import { getAuthSessionCredentials } from '@/lib/session/authSessionRequests'
import { HumanVerificationWidget } from '../../human-verification/HumanVerificationWidget'
import { useHumanVerification } from '../../human-verification/useHumanVerification'
import type { MfaStepProps } from '../shared/MfaStepProps'
import { PhoneVerification } from './PhoneVerification'
import { RememberBox } from './RememberBox'
import { useSmsCalls } from './useSmsCalls'

/** Proves a phone by text message, or adds one. */
export function SmsMfaStep(props: MfaStepProps) {
  const { challenge, authSessionOptions, onDismiss, onRecovery } = props
  const step = useRef<HTMLDivElement>(null)
  const [remember, setRemember] = useState(false)
  // Remembering counts only if session requests carry credentials. Otherwise the box is hidden and
  // rememberDevice is false, whatever the remember state holds.
  const canRemember = getAuthSessionCredentials(authSessionOptions) === 'include'
  const verification = useHumanVerification('mfa_send', 'light')
  const calls = useSmsCalls(props, {
    fetchImpl: verification.fetch,
    rememberDevice: remember && canRemember,
  })
  const isSigningIn = calls.busyWith === 'signing-in'

  // Runs on mount only and takes the first marked element in document order. Later steps move the
  // focus inside the panel.
  useEffect(() => {
    const first = step.current?.querySelector<HTMLElement>('[data-pv-focus]')
    if (first) focusWithoutKeyboard(first)
  }, [])

  // Resets before telling the page, so a step that stays mounted after onDismiss has the box
  // hidden and unticked again.
  const handleCancel = () => {
    calls.forgetSent()
    setRemember(false)
    onDismiss?.()
  }
  /** Lets the panel close itself, because it also has to end its request. */
  const pressEscapeOnPanel = () =>
    step.current
      ?.querySelector('[data-pv-panel]')
      ?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))

  return (
    <div
      ref={step}
      inert={isSigningIn}
      aria-busy={isSigningIn || undefined}
      className="flex w-full flex-col items-center gap-3"
    >
      <PhoneVerification
        enabled
        scopeKey={`login-${challenge.id}`}
        mode={challenge.mode}
        maskedPhone={challenge.method === undefined ? challenge.maskedPhone : ''}
        {...calls.times}
        onRequestCode={calls.onRequestCode}
        onVerifyCode={calls.onVerifyCode}
        onCancel={handleCancel}
        onRecovery={onRecovery}
        renderSecurityCheck={(mainRef) => (
          <HumanVerificationWidget turnstile={verification} className="my-3" retryFocusRef={mainRef} />
        )}
      />
      {calls.isSent && canRemember && (
        <RememberBox
          isChecked={remember}
          isDisabled={calls.busyWith !== null}
          onChange={setRemember}
          onEscape={pressEscapeOnPanel}
        />
      )}
    </div>
  )
}
