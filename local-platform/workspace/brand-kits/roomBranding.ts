import { idText, isRecord } from '@protocol/fields'
import { toSnakeCase } from '@protocol/recordKeys'
import { brandKitToLiveBranding, type LiveBranding } from '@/stage/rules/branding/liveBranding'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'
import { ROOMS } from '../rooms/roomRecord'

/** The store keeps keys in camelCase; a kit's readers know them in snake_case. */
const inSnakeCase = (value: unknown): unknown =>
  isRecord(value)
    ? Object.fromEntries(Object.entries(value).map(([key, own]) => [toSnakeCase(key), inSnakeCase(own)]))
    : value

/** The brand that a room's session starts in: the room's own kit, else its workspace's default. */
export function startingBrandOf(
  { records }: Pick<Platform, 'records'>,
  roomId: string,
): LiveBranding | undefined {
  const room = records.of(ROOMS).get(roomId)
  if (!room) return undefined
  const kits = records.of(entityKind('brand-kit'))
  const { ownerId } = room
  const kit =
    kits.find({ ownerId, id: idText(room.defaultBrandKitId) }) ??
    kits.find({ ownerId, isGlobalDefault: true })
  return kit ? brandKitToLiveBranding(inSnakeCase(kit)) : undefined
}
