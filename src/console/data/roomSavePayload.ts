import { isRecord, recordOf, type AnyRecord } from '@protocol/fields'
import type { User } from '@/lib/session/user'

/** What a room form hands over: fields in camel case, and perhaps a `settings` record as `ConsoleRoom` has it. */
export type RoomFormValues = Readonly<AnyRecord>

type Row = readonly [field: string, setting: string, fallback: boolean | string]

/** Taken from the form's own field, else from its settings. */
const SWITCHES: readonly Row[] = [
  ['requirePassword', 'password_protected', false],
  ['privacyMode', 'privacy_mode', false],
  ['allowChat', 'allow_chat', true],
  ['allowScreenSharing', 'allow_screen_sharing', true],
  ['allowReactions', 'allow_reactions', true],
  ['allowRaiseHand', 'allow_raise_hand', true],
]

/** Taken from the settings alone. */
const APPEARANCE: readonly Row[] = [
  ['exitUrlEnabled', 'exit_url_enabled', false],
  ['exitUrl', 'exit_url', ''],
  ['waitingRoomTextEnabled', 'waiting_room_text_enabled', false],
  ['waitingRoomTitle', 'waiting_room_title', ''],
  ['waitingRoomMessage', 'waiting_room_message', ''],
  ['waitingRoomSubText', 'waiting_room_sub_text', ''],
  ['customBackgroundEnabled', 'custom_background_enabled', false],
  ['backgroundType', 'meeting_background_type', 'solid'],
  ['backgroundColor', 'meeting_background_solid', '#020817'],
  ['meetingBackgroundImage', 'meeting_background_image', ''],
]

/** An update sends these only when its settings name them. */
const CUSTOM_BUTTON: readonly Row[] = [
  ['customButtonEnabled', 'custom_button_enabled', false],
  ['customButtonText', 'custom_button_text', ''],
  ['customButtonUrl', 'custom_button_url', ''],
]

function describeRoom(values: RoomFormValues): AnyRecord {
  const body: AnyRecord = {}
  for (const field of ['roomName', 'roomType']) if (field in values) body[field] = values[field]
  for (const field of ['default_template_id', 'default_brand_kit_id'])
    if (field in values) body[field] = values[field] || null
  if ('description' in values) body.description = values.description || ''
  if (values.roomPermalink) body.roomPermalink = values.roomPermalink
  if ('is_active' in values) body.isActive = values.is_active !== false
  return body
}

/**
 * The body of a room's creation or update. With a `settings` record it writes the default for every setting that the
 * record lacks, so an update must pass `withStoredSettings` first.
 */
export function buildRoomSavePayload(
  values: RoomFormValues,
  { isUpdate, user }: { isUpdate: boolean; user?: User | null },
): AnyRecord {
  const settings = recordOf(values.settings)
  const isNew = !isUpdate
  const isWhole = isNew || isRecord(values.settings)
  const body = describeRoom(values)
  const write = (isDue: boolean, [field, setting, fallback]: Row) => {
    if (isDue || field in values) body[field] = values[field] ?? settings[setting] ?? fallback
  }

  if (isNew || 'yourName' in values)
    body.yourName = values.yourName || user?.name || user?.full_name || user?.username || 'Host'
  if (isNew) Object.assign(body, { emails: '[]', speakers: '[]' })
  for (const row of SWITCHES) write(isWhole, row)
  write(isNew || 'waiting_room_enabled' in settings, ['waitingRoom', 'waiting_room_enabled', false])
  write(isNew || Boolean(settings.password), ['password', 'password', ''])
  write('guest_can_unmute' in settings, ['guestCanUnmute', 'guest_can_unmute', true])
  write(isWhole, [
    isNew ? 'muteParticipants' : 'muteParticipantsOnEntry',
    'mute_participants_on_entry',
    false,
  ])
  write(isWhole || 'autoRecordWebinar' in values, ['allowRecording', 'allow_recording', true])
  const autoRecord = body.allowRecording && (values.autoRecordWebinar ?? settings.auto_record_webinar)
  if (typeof autoRecord === 'boolean') body.autoRecordWebinar = autoRecord

  const buttonRows = CUSTOM_BUTTON.filter(([, setting]) => isNew || setting in settings)
  for (const [field, setting, fallback] of isWhole ? [...APPEARANCE, ...buttonRows] : [])
    body[field] = settings[setting] || fallback
  return body
}

/** Lays a form's settings over the room's stored ones, so that an update never resets what the form does not show. */
export function withStoredSettings(values: RoomFormValues, stored: object): RoomFormValues {
  if (!isRecord(values.settings)) return values
  const kept = Object.entries(stored).filter(
    ([name]) => !CUSTOM_BUTTON.some(([, setting]) => setting === name),
  )
  return { ...values, settings: { ...Object.fromEntries(kept), ...values.settings } }
}
