import { firstField, idText, isRecord, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import type { BackgroundChoice } from './backgroundChoice'
import { BACKGROUND_SWATCHES, findCatalogItem } from './catalog'

/** A record of a room's library as a choice; null without an address. */
export function normalizeBackgroundItem(value: unknown): BackgroundChoice | null {
  const record = recordOf(value)
  const [url, thumb] = [textOf(record.url), textOf(record.thumb)]
  if (!url) return null
  return {
    mode: 'image',
    type: record.type === 'video' ? 'video' : 'image',
    id: idText(firstField(record, 'id', '_id')),
    name: textOf(record.name) || textOf(record.originalName),
    url,
    ...(thumb ? { thumb } : {}),
  }
}

function readChoice(value: unknown): BackgroundChoice | null {
  const record = recordOf(value)
  if (record.mode !== 'color') return findCatalogItem(record) ?? normalizeBackgroundItem(record)
  const color = textOf(record.color)
  return color ? { mode: 'color', color, name: textOf(record.name) } : null
}

/** The background that a room's host offers to everybody in it; takes the room or its settings. */
export function getRoomOfferedBackground(room: unknown): BackgroundChoice | null {
  const settings = { ...recordOf(room), ...recordOf(recordOf(room).settings) }
  const read = (...names: string[]) => textOf(firstField(settings, ...names))
  if (!settings.custom_background_enabled && !settings.customBackgroundEnabled) return null
  if (read('meeting_background_type', 'meetingBackgroundType') === 'solid') {
    const color = read('meeting_background_solid', 'meetingBackgroundSolid') || BACKGROUND_SWATCHES[0].color
    return { mode: 'color', color, name: text('Room color') }
  }
  const url = read('meeting_background_image', 'meetingBackgroundImage')
  return url ? readChoice({ url, name: text('Room background') }) : null
}

/**
 * An account's saved background. An upload has to be looked up in the room's library, because it
 * counts only in rooms that have it.
 */
export type AccountBackground = { choice: BackgroundChoice | null } | { upload: { id: string; url: string } }

export function readAccountBackground(user: unknown): AccountBackground {
  const settings = recordOf(firstField(recordOf(user), 'studioSettings', 'studio_settings'))
  const saved = settings.virtualBackground
  if (settings.greenScreen === false || !isRecord(saved)) return { choice: null }
  if (saved.mode === 'color' || findCatalogItem(saved)) return { choice: readChoice(saved) }
  const upload = { id: idText(saved.id), url: textOf(saved.url) }
  return upload.id || upload.url ? { upload } : { choice: null }
}

/** A choice as fields of an account's studio settings. */
export const toAccountBackground = (choice: BackgroundChoice | null) => ({
  greenScreen: choice !== null,
  virtualBackground: choice,
})

const keyOf = (userKey: string, roomId: string) => `halvo-desktop-background:${userKey}:${roomId}`

/** What a user chose in a room on this device, "None" too; null when they never did. */
export function readRememberedBackground(userKey: string, roomId: string) {
  const { choice: stored } = readStoredRecord('localStorage', keyOf(userKey, roomId))
  const choice = readChoice(stored)
  return choice || stored === null ? { choice } : null
}

export function rememberBackground(userKey: string, roomId: string, choice: BackgroundChoice | null): void {
  writeStorageItem('localStorage', keyOf(userKey, roomId), JSON.stringify({ choice }))
}
