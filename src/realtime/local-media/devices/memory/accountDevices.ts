import { firstField, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { authApi } from '@/lib/api/authApi'
import { getUserId, type User } from '@/lib/session/user'
import { isConcreteDevice, micSourceDeviceId, type DeviceEntry } from '../deviceEntries'

/** What this page saved since the profile was loaded: by user and field, with the number of the request. */
const saved = new Map<string, Map<string, { value: unknown; request: number }>>()
let requestCount = 0

/** Without a preference, the picture is mirrored. */
const readMirrorPreference = (preferences: AnyRecord): boolean =>
  !([false, 'false', 0, '0'] as unknown[]).includes(firstField(preferences, 'mirrorVideo', 'mirror_video'))

/** The devices and the room that an account prefers; empty texts for a guest. */
export function readAccountDevices(user: User | null | undefined) {
  const preferences = { ...recordOf(firstField(recordOf(user), 'devicePreferences', 'device_preferences')) }
  for (const [field, { value }] of saved.get(getUserId(user)) ?? []) preferences[field] = value
  return {
    microphoneId: textOf(preferences.microphoneId),
    cameraId: textOf(preferences.cameraId),
    defaultRoomId: textOf(preferences.defaultRoomId),
    mirrorVideo: readMirrorPreference(preferences),
  }
}

interface ChosenDevices {
  microphone?: DeviceEntry | undefined
  camera?: DeviceEntry | undefined
}

/** The account's fields for these devices, without aliases and placeholders: those do not last. */
function buildDevicePreferencesPayload(devices: ChosenDevices): AnyRecord {
  const payload: AnyRecord = {}
  for (const kind of ['microphone', 'camera'] as const) {
    const entry = devices[kind]
    if (!entry || !isConcreteDevice(entry)) continue
    const deviceId = micSourceDeviceId(entry)
    payload[`${kind}Id`] = deviceId
    payload[`${kind}Device`] = { deviceId, label: entry.label, groupId: entry.groupId ?? '' }
  }
  return payload
}

/** Stores the devices on the account of a signed-in user. The newest request wins, whichever is answered last. */
export async function saveAccountDevices(
  user: User | null | undefined,
  devices: ChosenDevices,
): Promise<void> {
  const userId = getUserId(user)
  const payload = buildDevicePreferencesPayload(devices)
  if (!userId || Object.keys(payload).length === 0) return
  const request = ++requestCount
  await authApi.updateDevicePreferences(payload)
  const fields = saved.get(userId) ?? new Map<string, { value: unknown; request: number }>()
  saved.set(userId, fields)
  for (const [field, value] of Object.entries(payload))
    if ((fields.get(field)?.request ?? 0) < request) fields.set(field, { value, request })
}
