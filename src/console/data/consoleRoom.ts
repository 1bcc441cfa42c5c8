import { type AnyRecord, firstField, firstText, isRecord, recordOf, trimmedTextOf } from '@protocol/fields'
import { isRoomActive, type Room } from '@/dashboard/rooms/room'

/** Each setting of a room: its default, then the flat fields in which the API may answer it instead. */
const SETTINGS = {
  require_registration: [false, 'requireRegistration'],
  allow_chat: [true, 'allowChat'],
  allow_screen_sharing: [true, 'allowScreenSharing'],
  mute_participants_on_entry: [false, 'muteParticipantsOnEntry', 'muteParticipants'],
  allow_reactions: [true, 'allowReactions'],
  allow_raise_hand: [true, 'allowRaiseHand'],
  waiting_room_enabled: [false, 'waitingRoom'],
  password_protected: [false, 'requirePassword'],
  has_password: [false, 'has_password', 'hasPassword'],
  privacy_mode: [false, 'privacyMode', 'privacy_mode'],
  max_participants: [100],
  allow_recording: [true, 'allowRecording'],
  exit_url_enabled: [false, 'exitUrlEnabled'],
  exit_url: ['', 'exitUrl'],
  custom_button_enabled: [false, 'customButtonEnabled'],
  custom_button_text: ['', 'customButtonText'],
  custom_button_url: ['', 'customButtonUrl'],
  waiting_room_text_enabled: [false, 'waitingRoomTextEnabled'],
  waiting_room_title: ['', 'waitingRoomTitle'],
  waiting_room_message: ['', 'waitingRoomMessage'],
  waiting_room_sub_text: ['', 'waitingRoomSubText'],
  custom_background_enabled: [false, 'customBackgroundEnabled'],
  meeting_background_type: ['', 'meetingBackgroundType'],
  meeting_background_image: ['', 'meetingBackgroundImage'],
  meeting_background_solid: ['#020817', 'meetingBackgroundSolid'],
} satisfies Record<string, [fallback: boolean | number | string, ...flatFields: string[]]>

type Widened<Value> = Value extends boolean ? boolean : Value

type RoomSettings = { [Name in keyof typeof SETTINGS]: Widened<(typeof SETTINGS)[Name][0]> } & {
  /** Always empty when read: a stored password never enters a form. */
  password: string
}

/** A room as the console hands it to its screens: every field of the API's record, and these for certain. */
export interface ConsoleRoom extends Room {
  id: string
  name: string
  slug: string
  description: string
  default_template_id: string
  default_brand_kit_id: string
  is_active: boolean
  settings: RoomSettings
}

/** Older clients stored "undefined" and the like where a text was missing. */
function cleanOptionalText(value: unknown): string {
  const cleaned = trimmedTextOf(value)
  return /^(?:false|true|null|undefined)$/i.test(cleaned) ? '' : cleaned
}

function readSettings(room: AnyRecord): RoomSettings {
  const given = recordOf(room.settings)
  const settings = Object.fromEntries(
    Object.entries(SETTINGS).map(([name, [fallback, ...flatFields]]) => [
      name,
      given[name] ?? firstField(room, ...flatFields) ?? fallback,
    ]),
  ) as RoomSettings
  return {
    ...settings,
    password: '',
    exit_url: cleanOptionalText(settings.exit_url),
    custom_button_url: cleanOptionalText(settings.custom_button_url),
  }
}

/** The API's records as console rooms; those without an id and repeats are dropped. */
export function toConsoleRooms(records: readonly unknown[]): ConsoleRoom[] {
  const rooms = new Map<string, ConsoleRoom>()
  for (const room of records.filter(isRecord)) {
    const id = firstText(room, 'id', '_id')
    if (!id || rooms.has(id)) continue
    rooms.set(id, {
      ...room,
      id,
      name: firstText(room, 'name', 'roomName'),
      slug: firstText(room, 'slug', 'roomPermalink', 'roomId'),
      description: firstText(room, 'description'),
      default_template_id: firstText(room, 'default_template_id', 'defaultTemplateId'),
      default_brand_kit_id: firstText(room, 'default_brand_kit_id', 'defaultBrandKitId'),
      is_active: isRoomActive(room),
      settings: readSettings(room),
    })
  }
  return [...rooms.values()]
}
