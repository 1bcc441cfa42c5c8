import { Alert } from '@/components/ui/Alert'
import { useTranslation } from '@/lib/language/translate'
import { describePhoneAlert } from './describePhoneAlert'
import type { PhoneAlert } from './PhoneCheck'
import type { PhoneFormProps } from './PhoneFormProps'

/** These alerts aren't errors: the code may have arrived all the same. */
const NO_FAILURES: readonly PhoneAlert[] = ['sendUnconfirmed', 'resendUnconfirmed', 'tooEarly']

/** What went wrong with the last text or code. */
export function PhoneAlertBox({ state, props, nowMs }: Pick<PhoneFormProps, 'state' | 'props' | 'nowMs'>) {
  const t = useTranslation()
  const { alert } = state
  if (!alert) return null
  const { sendAfter = 0 } = props
  return (
    <Alert
      severity={NO_FAILURES.includes(alert) ? 'warning' : 'error'}
      tabIndex={-1}
      data-pv-focus="alert"
      className="outline-none"
    >
      {describePhoneAlert(alert, sendAfter > 0 && nowMs >= sendAfter, t)}
    </Alert>
  )
}
