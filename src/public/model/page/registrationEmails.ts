import { recordOf } from '@protocol/fields'

/** Whether the host sends mails to those who register. Pages promise none unless they know it. */
export type EmailSetting = 'on' | 'off' | 'unknown'

/** Reads the setting from all places that may hold it. One "off" is enough; null for none. */
export function registrationEmailsEnabled(webinar: unknown): boolean | null {
  const record = recordOf(webinar)
  const automations = [record.email_automation, record.emailAutomation].map(recordOf)
  const switches = [
    record.confirmation_email,
    record.confirmationEmail,
    ...automations.map((one) => one.confirmation),
  ]
  const flags = [
    record.registration_emails_enabled,
    record.registrationEmailsEnabled,
    ...[record, ...automations].flatMap((one) => [
      one.confirmation_email_enabled,
      one.confirmationEmailEnabled,
    ]),
    ...switches.map((one) => recordOf(one).enabled),
  ]
  if (flags.includes(false)) return false
  return flags.includes(true) ? true : null
}

/** A flag that may be unknown, in words. */
export function formatOnOffUnknown(flag: unknown): EmailSetting {
  if (typeof flag !== 'boolean') return 'unknown'
  return flag ? 'on' : 'off'
}
