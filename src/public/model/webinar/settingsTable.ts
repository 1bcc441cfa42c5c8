import { idText, numberOf, textOf, firstFilled } from '@protocol/fields'
import { customRegistrationFields, normalizeRegistrationFields } from './registrationFields'
import { normalizeCapacity, normalizeEmailList, readDay, readFlag, readHostAlerts } from './settingReaders'

/**
 * The server, the live room and the public pages each read their own copy of a webinar's settings.
 * This table lists all copies, so that each can be read and all are written. A place is a field
 * ("allowChat") or a member of a block ("webinar_settings.passcode"), in all spellings.
 */
export interface Setting<Value> {
  /**
   * Turns the values found in the places into the setting's value. They come in the order of the
   * places; empty places are left out.
   */
  read: (found: readonly unknown[]) => Value
  /** Read in this order after the setting's own name, and all written. */
  copies: readonly string[]
  /** Places of older records: read last, and written only where a record has them. */
  legacy?: readonly string[]
  /** Places that are only written, or that hold the value in another form. */
  echoes?(this: void, value: Value): Readonly<Record<string, unknown>>
}

const ROOM = 'webinar_settings'
const LANDING = 'event_landing_page_settings'
const CONTENT = 'registration_page_content'
const BRANDING = 'registration_page_branding'
const ATTENDEES = 'attendee_settings'
const MAILS = 'email_automation'
const CONFIRMATION = 'confirmation_email'

/** Blocks stored inside another block, too, inner ones first: block, outer block, name there. */
export const MIRRORED_BLOCKS = [
  [CONTENT, LANDING, CONTENT],
  [LANDING, ROOM, 'event_landing_page'],
  [MAILS, ROOM, MAILS],
] as const

export const DEFAULT_CTA_TEXT = 'Register'

const setting = <Value>(entry: Setting<Value>) => entry
const firstSet = <Value>(convert: (value: unknown) => Value, ...copies: string[]) =>
  setting({ read: ([first]) => convert(first), copies })
const flag = (fallback: boolean, ...copies: string[]) =>
  firstSet((value) => readFlag(value, fallback), ...copies)
const words = (...copies: string[]) => setting({ read: (found) => firstFilled(...found), copies })
const instant = () => setting({ read: (found) => firstFilled(...found) || null, copies: [] })
const sameAt = (value: unknown, ...places: string[]) =>
  Object.fromEntries(places.map((place) => [place, value]))

export const WEBINAR_SETTINGS = {
  title: setting({
    ...words('roomName'),
    echoes: (title) =>
      sameAt(title, `${CONTENT}.title`, `${CONTENT}.headline`, `${LANDING}.title`, `${LANDING}.name`),
  }),
  description: setting({ ...words(), echoes: (value) => sameAt(value, `${CONTENT}.description`) }),
  internalName: words(),
  cta_text: setting({
    ...words(`${CONTENT}.cta_text`, `${LANDING}.cta_text`),
    // The standard words are stored in English, and every page shows them in its reader's language.
    read: (found) => firstFilled(...found.filter((value) => value !== DEFAULT_CTA_TEXT)),
    echoes: (value) => sameAt(value || DEFAULT_CTA_TEXT, `${CONTENT}.cta_text`, `${LANDING}.cta_text`),
  }),
  room_id: setting({
    ...words('associatedRoomId'),
    echoes: (id) => sameAt(id, `${LANDING}.linked_meeting_id`),
  }),
  duration_minutes: setting({
    read: (found) => found.map((value) => numberOf(value)).find((minutes) => minutes > 0) ?? 60,
    copies: ['duration', 'WebinarDuration'],
  }),
  host_name: words('yourName'),
  host_email: words(),

  access_type: setting({ read: (found) => firstFilled(...found) || 'registration', copies: [] }),
  require_registration: setting({
    read: (found) => found.some((value) => readFlag(value, false)),
    copies: [],
    legacy: [`${ROOM}.require_registration`],
    echoes: (isOn) => sameAt(isOn, `${ATTENDEES}.require_registration`, `${LANDING}.registration_enabled`),
  }),
  approval_mode: setting<'auto' | 'manual'>({
    read: (found) => (firstFilled(...found) === 'manual' ? 'manual' : 'auto'),
    copies: ['registrationApprovalMode', `${ATTENDEES}.approval_mode`, `${LANDING}.approval_mode`],
    echoes: (mode) => sameAt(mode === 'manual', `${ROOM}.require_approval`),
  }),
  registration_fields: setting({
    ...firstSet(
      normalizeRegistrationFields,
      ...[ATTENDEES, ROOM, LANDING].map((block) => `${block}.registration_fields`),
    ),
    echoes: (fields) =>
      sameAt(
        customRegistrationFields(fields),
        `${ROOM}.custom_registration_fields`,
        `${ATTENDEES}.custom_registration_fields`,
      ),
  }),
  registration_opens_at: instant(),
  registration_closes_at: instant(),
  capacity_limit: firstSet(normalizeCapacity, `${ROOM}.capacity_limit`),
  enable_waitlist: setting({
    ...flag(false, 'waitlist_enabled', `${ROOM}.enable_waitlist`),
    legacy: [`${ROOM}.waitlist_enabled`],
  }),
  require_registration_for_replay: flag(
    true,
    ...[ROOM, ATTENDEES, LANDING].map((block) => `${block}.require_registration_for_replay`),
  ),
  require_passcode: flag(false, ...[ROOM, ATTENDEES, LANDING].map((block) => `${block}.require_passcode`)),
  passcode: firstSet(idText, `${ROOM}.passcode`),

  waiting_room_enabled: setting({
    ...flag(false, 'waitingRoom'),
    legacy: [`${ROOM}.waiting_room_enabled`, `${ROOM}.waitingRoom`],
  }),
  allow_stage_access: flag(true),
  co_host_manage_stage: flag(true, 'allowCoHostsManage'),
  allow_co_hosts_start: flag(true),
  auto_spotlight: flag(true),
  co_host_emails: setting({
    ...firstSet(normalizeEmailList, 'coHostInviteEmails', 'coHostInvites'),
    legacy: ['coHosts'],
  }),
  presenter_emails: firstSet(normalizeEmailList, 'preAssignPresenters'),
  show_attendee_list: flag(true),
  show_attendee_count: flag(true),
  chat_enabled: flag(true, 'allowChat'),
  reactions_enabled: flag(true, 'allowReactions'),
  allow_q_and_a: flag(true, `${ROOM}.allow_q_and_a`),
  allow_polls: flag(true, `${ROOM}.allow_polls`),
  allow_custom_background: flag(true, 'customBackgroundEnabled'),
  custom_background_url: setting({
    ...words('meetingBackgroundImage'),
    echoes: (url) => ({ meetingBackgroundImage: url || null }),
  }),
  auto_record: flag(false, 'autoRecordWebinar', 'recording_enabled'),
  host_alerts: firstSet(readHostAlerts),

  layout_type: words(),
  registration_hero_image_url: setting({
    ...words(
      'registrationHeroImage',
      `${BRANDING}.hero_background_url`,
      `${BRANDING}.hero_image_url`,
      `${LANDING}.hero_image_url`,
    ),
    echoes: (url) => ({ registration_hero_image_url: url || null }),
  }),
  brand_kit_id: setting({
    ...words(`${BRANDING}.brand_kit_id`),
    echoes: (id) => sameAt(!id, `${BRANDING}.use_account_default`),
  }),

  emailFromName: words(`${MAILS}.from_name`),
  emailReplyTo: words(`${MAILS}.reply_to`),
  confirmationEmailEnabled: flag(true, `${CONFIRMATION}.enabled`, `${MAILS}.confirmation_email_enabled`),
  confirmationEmailAdditionalCopy: firstSet(
    textOf,
    `${CONFIRMATION}.additional_copy`,
    `${MAILS}.confirmation_email_additional_copy`,
  ),
  confirmationEmailSubject: words(`${CONFIRMATION}.subject`),
  confirmationEmailBody: words(`${CONFIRMATION}.body`),
  includeCalendarFile: flag(true, `${CONFIRMATION}.include_calendar`, `${CONFIRMATION}.includeCalendarFile`),
  reminderEmail24h: flag(true, `${MAILS}.reminder_email_24h`),
  reminderEmail1h: flag(true, `${MAILS}.reminder_email_1h`),
  reminderEmailAdditionalCopy: firstSet(textOf, `${MAILS}.reminder_email_additional_copy`),
  smsReminders: firstSet((value) => value === true),
  replayEmailEnabled: flag(true, `${MAILS}.replay_email_enabled`, `${ROOM}.replay_email_enabled`),
  replayExpirationDate: firstSet(
    readDay,
    `${MAILS}.replay_expiration_date`,
    `${ROOM}.replay_expiration_date`,
  ),
}

export type SettingName = keyof typeof WEBINAR_SETTINGS

/** Every setting of a webinar under its one name. */
export type SettingValues = { [Name in SettingName]: ReturnType<(typeof WEBINAR_SETTINGS)[Name]['read']> }

export const SETTING_NAMES = Object.keys(WEBINAR_SETTINGS) as SettingName[]
