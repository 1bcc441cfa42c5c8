/** Sent with every consent, so that it stays known which wording somebody agreed to. */
export const SMS_REMINDER_CONSENT_VERSION = 'sms-reminder-v1'

/** Never translated: the version above stands for exactly these words. */
export const SMS_REMINDER_CONSENT_TEXT =
  'Text me reminders about this webinar at the mobile number I enter. Message frequency varies. Message and data rates may apply. Reply STOP to opt out or HELP for help. Consent is not a condition of registration.'

/** Whether hosts' forms save their choice to offer text reminders. */
export const SMS_REMINDERS_SETTING_ENABLED: boolean = false
