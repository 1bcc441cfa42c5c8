import { type AnyRecord, firstText, idText, recordOf, textOf } from '@protocol/fields'
import { changedFields } from '@/components/forms/changedFields'
import type { FormFault } from '@/components/forms/useForm'
import { normalizeWebAddress } from '@/lib/forms/fieldChecks'
import { text } from '@/lib/language/translate'
import { isReservedPathSegment } from '@/lib/links/isReservedPathSegment'
import { ROOM_TYPE_LABELS, roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import type { Room } from '../room'
import { ROOM_TYPE_DEFAULT_SETTINGS } from '../roomTypeDefaults'

export const ROOM_URL_TAKEN_MESSAGE = text('That room URL is already in use. Try another one.')

const PASSWORD_MIN_LENGTH = 10
const PASSWORD_MAX_LENGTH = 64
const STRONG_PASSWORD_PATTERN = /^(?=.*[a-z])(?=.*[A-Z])(?=.*\d)(?=.*[^a-zA-Z\d])/
const WEAK_PASSWORD_FRAGMENTS =
  'password passw0rd letmein welcome qwerty asdfgh 123456 abcdef halvo halvostudio'.split(' ')

/** For settings that the room's record lacks. */
export const BLANK_SETTINGS = {
  password_protected: false,
  exit_url_enabled: false,
  exit_url: '',
  custom_button_enabled: false,
  custom_button_text: '',
  custom_button_url: '',
  custom_background_enabled: false,
  meeting_background_type: 'solid',
  meeting_background_solid: '#020817',
  meeting_background_image: '',
}

/** Whether the room has a waiting room, under any of the names and spellings that say so. */
export function isWaitingRoomEnabled(room: Room): boolean {
  const webinar = recordOf(room.webinar_settings)
  const flat = [
    room.waitingRoom,
    room.hostApprovalRequired,
    room.waitingRoomEnabled,
    room.waiting_room_enabled,
  ]
  return [
    recordOf(room.settings).waiting_room_enabled,
    ...flat,
    webinar.waiting_room_enabled,
    webinar.waitingRoom,
  ].some((value) => value === true || /^(?:true|1|yes|on)$/i.test(textOf(value).trim()))
}

/** The form of a room, or of a new one. It carries all of the room's settings, also those that it does not show. */
export function roomFormOf(room: Room | null) {
  const roomType = roomTypeOfRecord(room)
  const stored = recordOf(room?.settings)
  return {
    name: firstText(room ?? {}, 'name', 'roomName'),
    slug: firstText(room ?? {}, 'slug', 'roomPermalink'),
    roomType,
    description: idText(room?.description),
    default_template_id: idText(room?.default_template_id),
    default_brand_kit_id: idText(room?.default_brand_kit_id),
    settings: {
      ...BLANK_SETTINGS,
      ...ROOM_TYPE_DEFAULT_SETTINGS[roomType],
      ...stored,
      ...(room && { waiting_room_enabled: isWaitingRoomEnabled(room) }),
      password: '',
      has_password: [stored.has_password, room?.has_password, room?.hasPassword].includes(true),
    },
  }
}

export type RoomForm = ReturnType<typeof roomFormOf>
export type RoomFormSettings = RoomForm['settings']

/** What is wrong with a room's password, to be translated; empty when nothing is. */
export function validateRoomPassword(required: boolean, password: string): string {
  if (!required) return ''
  if (!password) return text('Password is required for protected rooms')
  if (password.length < PASSWORD_MIN_LENGTH) return text('At least 10 characters')
  if (password.length > PASSWORD_MAX_LENGTH) return text('Max 64 characters')
  const bare = password.toLowerCase().replaceAll(/\s/g, '')
  if (WEAK_PASSWORD_FRAGMENTS.some((fragment) => bare.includes(fragment)))
    return text('Avoid common passwords and keyboard sequences')
  return STRONG_PASSWORD_PATTERN.test(password) ? '' : text('Use uppercase, lowercase, number, and symbol')
}

/** A typed address without the dashes at its ends. */
export const trimSlug = (slug: string): string => slug.replaceAll(/^-+|-+$/g, '')

/** What is wrong with an address, as far as the page knows. For a new room, it may be empty. */
export function findSlugFault(slug: string, ownSlug: string, existingSlugs: readonly string[]): string {
  if (slug === ownSlug.toLowerCase()) return ''
  if (!slug) return text('Enter a room URL.')
  if (isReservedPathSegment(slug)) return text('That room URL is reserved. Try another one.')
  return existingSlugs.some((taken) => taken.toLowerCase() === slug) ? ROOM_URL_TAKEN_MESSAGE : ''
}

/** The first thing that keeps the settings from being saved; null when nothing does. */
export function findSettingsFault(settings: RoomFormSettings): FormFault | null {
  const { password, custom_button_enabled: hasButton } = settings
  const message = validateRoomPassword(
    settings.password_protected && (!settings.has_password || password !== ''),
    password,
  )
  if (message) return { field: 'password', message }
  if (settings.exit_url_enabled && !normalizeWebAddress(settings.exit_url).ok)
    return { field: 'exit_url', message: text('Exit URL must be a full web address.') }
  if (hasButton && !normalizeWebAddress(settings.custom_button_url).ok)
    return { field: 'custom_button_url', message: text('Custom button URL must be a full web address.') }
  if (hasButton && !settings.custom_button_text.trim())
    return { field: 'custom_button_text', message: text('Custom button text is required') }
  return null
}

function withScheme(typed: string): string {
  const address = normalizeWebAddress(typed)
  return address.ok && !/^https?:/i.test(typed) ? address.url : typed
}

function payloadOf({ settings, ...form }: RoomForm) {
  const { password_protected, has_password, meeting_background_image } = settings
  // A password that was typed and then switched off was never checked.
  const password = password_protected ? settings.password : ''
  const fields: AnyRecord = {
    roomName: form.name.trim(),
    roomType: ROOM_TYPE_LABELS[form.roomType],
    description: form.description,
    default_template_id: form.default_template_id,
    default_brand_kit_id: form.default_brand_kit_id,
    requirePassword: password_protected,
    allowRecording: settings.allow_recording,
    ...((password !== '' || !has_password) && { password }),
    roomPermalink: trimSlug(form.slug),
  }
  return {
    fields,
    settings: {
      ...settings,
      password,
      exit_url: withScheme(settings.exit_url),
      ...(!meeting_background_image && { meeting_background_type: 'solid' }),
      custom_button_url: withScheme(settings.custom_button_url),
    } as AnyRecord,
  }
}

/**
 * What the editor hands over for saving; `initial` is null for a new room. Of an existing one only
 * the changes are sent: a colleague may have set a password or opened the waiting room meanwhile.
 */
export function buildRoomPayload(form: RoomForm, initial: RoomForm | null): AnyRecord {
  const { fields, settings } = payloadOf(form)
  if (!initial) return { ...fields, settings }
  const opened = payloadOf(initial)
  return {
    ...changedFields(fields, opened.fields),
    settings: changedFields(settings, opened.settings),
  }
}
