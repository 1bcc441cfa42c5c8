import type { PhoneVerificationPanelProps } from './PhoneFormProps'
import { PhoneVerificationPanel } from './PhoneVerificationPanel'

const LONGEST_MASKED_PHONE = 32

export interface PhoneVerificationProps extends Partial<PhoneVerificationPanelProps> {
  readonly enabled: boolean
  /** Names the verification; another one starts the panel afresh. */
  readonly scopeKey: string
}

/** Shows the phone panel where it has all it needs; whenever it is about something else, it starts afresh. */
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
