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

/** The kit that was chosen for a room or an event, else its workspace's default. */
export function findBrandKit({ records }: Pick<Platform, 'records'>, ownerId: string | null, id: unknown) {
  const kits = records.of(entityKind('brand-kit'))
  return kits.find({ ownerId, id: idText(id) }) ?? kits.find({ ownerId, isGlobalDefault: true })
}

/** The brand that a room's session starts in. */
export function startingBrandOf(
  platform: Pick<Platform, 'records'>,
  roomId: string,
): LiveBranding | undefined {
  const room = platform.records.of(ROOMS).get(roomId)
  const kit = room && findBrandKit(platform, room.ownerId, room.defaultBrandKitId)
  return kit ? brandKitToLiveBranding(inSnakeCase(kit)) : undefined
}
