import type { AnyRecord } from '@protocol/fields'
import { normalizeRegistrationFields } from './registrationFields'
import { readWebinarSetting, readWebinarSettings, writeWebinarSettings } from './settingCopies'
import { MAX_WEBINAR_CAPACITY, normalizeCapacity, normalizeEmailList, passcodeDigits } from './settingReaders'
import type { SettingName, SettingValues } from './settingsTable'

/** A webinar's settings in a form, where numbers may still be the text that is being typed. */
export interface WebinarSettings extends Omit<SettingValues, 'capacity_limit' | 'duration_minutes'> {
  capacity_limit: number | string | null
  duration_minutes: number | string
}

/** If one setting of a group changes, the whole group is written, with its blocks. */
const CHANGE_GROUPS: readonly (readonly SettingName[])[] = [
  ['title', 'description', 'cta_text'],
  [
    'require_registration',
    'approval_mode',
    'registration_fields',
    'enable_waitlist',
    'require_registration_for_replay',
    'require_passcode',
    'passcode',
  ],
  [
    'emailFromName',
    'emailReplyTo',
    'confirmationEmailEnabled',
    'confirmationEmailAdditionalCopy',
    'reminderEmail24h',
    'reminderEmail1h',
    'reminderEmailAdditionalCopy',
    'replayEmailEnabled',
    'replayExpirationDate',
  ],
]

/** Written with their blocks at every save. */
const ALWAYS_WRITTEN: readonly SettingName[] = [
  'internalName',
  'co_host_emails',
  'presenter_emails',
  'waiting_room_enabled',
  'allow_stage_access',
  'co_host_manage_stage',
  'auto_spotlight',
  'show_attendee_list',
  'show_attendee_count',
  'chat_enabled',
  'reactions_enabled',
  'allow_q_and_a',
  'allow_polls',
  'allow_custom_background',
  'custom_background_url',
  'capacity_limit',
  'host_alerts',
  'smsReminders',
]

/** The settings of a stored webinar for its form; without a record, those of a new one. */
export function normalizeWebinarSettings(
  record: AnyRecord | null,
  { maxCapacity = MAX_WEBINAR_CAPACITY } = {},
): WebinarSettings {
  const settings = readWebinarSettings(record)
  return {
    ...settings,
    require_registration: !record || settings.require_registration,
    capacity_limit: normalizeCapacity(settings.capacity_limit, maxCapacity),
    emailFromName: settings.emailFromName || settings.host_name,
    emailReplyTo: settings.emailReplyTo || settings.host_email,
  }
}

/** What a form holds, as it is stored: trimmed, within its limits, and with the host as sender where none is named. */
export function settleWebinarSettings(
  form: WebinarSettings,
  stored: AnyRecord | null,
  maxCapacity = MAX_WEBINAR_CAPACITY,
): SettingValues {
  const host_name = form.host_name.trim() || readWebinarSetting(stored, 'host_name').trim()
  const host_email = (form.host_email.trim() || readWebinarSetting(stored, 'host_email').trim()).toLowerCase()
  return {
    ...form,
    title: form.title.trim(),
    internalName: form.internalName.trim(),
    cta_text: form.cta_text.trim(),
    duration_minutes: Math.trunc(Number.parseFloat(String(form.duration_minutes))) || 60,
    host_name,
    host_email,
    co_host_emails: normalizeEmailList(form.co_host_emails),
    presenter_emails: normalizeEmailList(form.presenter_emails),
    approval_mode: form.approval_mode === 'manual' ? 'manual' : 'auto',
    registration_fields: normalizeRegistrationFields(form.registration_fields),
    passcode: form.require_passcode ? passcodeDigits(form.passcode) : '',
    capacity_limit: normalizeCapacity(form.capacity_limit, maxCapacity),
    emailFromName: form.emailFromName.trim() || host_name,
    emailReplyTo: form.emailReplyTo.trim() || host_email,
    replayExpirationDate: form.replayExpirationDate || null,
  }
}

/** The update for an edited webinar. Blocks of groups that did not change are left as they are stored. */
export function buildWebinarSettingsPatch(
  form: WebinarSettings,
  stored: AnyRecord,
  initial: WebinarSettings,
  { maxCapacity = MAX_WEBINAR_CAPACITY } = {},
): AnyRecord {
  const now = settleWebinarSettings(form, stored, maxCapacity)
  const before = settleWebinarSettings(initial, stored, maxCapacity)
  const pick = (names: readonly SettingName[]) => Object.fromEntries(names.map((name) => [name, now[name]]))
  const isChanged = (name: SettingName) => JSON.stringify(now[name]) !== JSON.stringify(before[name])
  const host = (['host_name', 'host_email'] as const).filter((name) => now[name])
  const changed = CHANGE_GROUPS.filter((group) => group.some(isChanged)).flat()

  const patch = writeWebinarSettings(
    {},
    pick([...ALWAYS_WRITTEN, ...host, 'duration_minutes', ...changed]),
    stored,
  )
  return writeWebinarSettings(patch, pick(CHANGE_GROUPS.flat()), stored, { blocks: 'stale' })
}
