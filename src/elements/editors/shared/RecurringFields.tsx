/*
 * Shows the switch for a recurring price and, while it is on, the choice of its interval. Both
 * values belong to the parent, which gets each change as a partial record to merge.
 */
import { useTranslation } from '@/lib/language/translate'
import type { RecurringInterval } from '../../records/selling/commerce'
import { INTERVAL_OPTIONS } from '../../selling/productLabels'
import { usePaymentAvailability } from '../../selling/usePaymentAvailability'
import { SelectField, SettingToggleRow } from './controls'
import { translateLabels } from './translateLabels'

interface Terms {
  isRecurring: boolean
  recurringInterval: RecurringInterval
}

/** Whether a product is a subscription, and for how long its price is. */
export function RecurringFields({
  terms: { isRecurring, recurringInterval },
  patch,
}: {
  terms: Terms
  /**
   * Carries only the field that changed. Switching off leaves `recurringInterval` alone, so the
   * earlier choice can show again when the switch goes back on.
   */
  patch: (changes: Partial<Terms>) => void
}) {
  const t = useTranslation()
  // Undefined while `available` is missing; the switch then appears without a description.
  const notice = usePaymentAvailability().available?.subscriptionNotice
  return (
    <>
      <SettingToggleRow
        label={t('Recurring')}
        description={notice && t(notice)}
        checked={isRecurring}
        onCheckedChange={(isOn) => patch({ isRecurring: isOn })}
      />
      {isRecurring && (
        <SelectField
          label={t('Billing interval')}
          options={translateLabels(t, INTERVAL_OPTIONS)}
          value={recurringInterval}
          onChange={(interval) => patch({ recurringInterval: interval })}
        />
      )}
    </>
  )
}
