/*
 * Turns the alert in a phone form's state into a message box, or into nothing when there is none.
 */
import { Alert } from '@/components/ui/Alert'
import { useTranslation } from '@/lib/language/translate'
import { describePhoneAlert } from './describePhoneAlert'
import type { PhoneFormProps } from './PhoneFormProps'

/** What went wrong with the last text or code. */
export function PhoneAlertBox({ state, props, nowMs }: Pick<PhoneFormProps, 'state' | 'props' | 'nowMs'>) {
  const t = useTranslation()
  const { alert } = state
  if (!alert) return null
  // A missing `sendAfter` counts as 0, and the `sendAfter > 0` test below then keeps the flag
  // false whatever the time.
  const { sendAfter = 0 } = props
  const isDoubt = alert === 'sendUnconfirmed' || alert === 'resendUnconfirmed'
  return (
    <Alert
      severity={isDoubt ? 'warning' : 'error'}
      tabIndex={-1}
      data-pv-focus="alert"
      className="outline-none"
    >
      {describePhoneAlert(alert, sendAfter > 0 && nowMs >= sendAfter, t)}
    </Alert>
  )
}
