import type { PhoneVerificationPanelProps } from './PhoneFormProps'
import { PhoneVerificationPanel } from './PhoneVerificationPanel'

const LONGEST_MASKED_PHONE = 32

export interface PhoneVerificationProps extends Partial<PhoneVerificationPanelProps> {
  readonly enabled: boolean
  /** Identifies the verification. The panel starts again when it changes. */
  readonly scopeKey: string
}

/** Shows the phone panel if it has all it needs. It starts again for another phone or purpose. */
export function PhoneVerification({
  enabled,
  scopeKey,
  mode = 'enroll',
  maskedPhone = '',
  ...props
}: PhoneVerificationProps) {
  const phone = maskedPhone.trim()
  const isPhoneKnown = phone !== '' && phone.length <= LONGEST_MASKED_PHONE
  if (!enabled || !scopeKey.trim() || (mode === 'challenge' && !isPhoneKnown)) return null
  const key = JSON.stringify([scopeKey, mode, phone])
  return <PhoneVerificationPanel key={key} {...props} mode={mode} maskedPhone={phone} />
}
