import { type AnyRecord, firstField, recordOf } from '@protocol/fields'
import { toCamelCase, toSnakeCase } from '@protocol/recordKeys'
import {
  MIRRORED_BLOCKS,
  type Setting,
  SETTING_NAMES,
  type SettingName,
  type SettingValues,
  WEBINAR_SETTINGS,
} from './settingsTable'

const spellings = new Map<string, string[]>()

/**
 * A key in snake_case and camelCase. Digits can make a third spelling: "reminder_email_24h" is
 * converted to camelCase and back into "reminder_email24h".
 */
function spellingsOf(key: string): string[] {
  const known = spellings.get(key) ?? [...new Set([key, toCamelCase(key), toSnakeCase(toCamelCase(key))])]
  spellings.set(key, known)
  return known
}

const fieldOf = (record: unknown, key: string) => firstField(recordOf(record), ...spellingsOf(key))
const holds = (record: AnyRecord, key: string) => spellingsOf(key).some((name) => record[name] !== undefined)

function put(record: AnyRecord, key: string, value: unknown) {
  for (const name of spellingsOf(key)) record[name] = value
}

/** The values in one place. Older records hold a block twice, with different members. */
function valuesAt(record: AnyRecord, place: string): unknown[] {
  const [first = '', member] = place.split('.')
  return spellingsOf(first)
    .map((name) => record[name])
    .flatMap((value) => (member ? spellingsOf(member).map((name) => recordOf(value)[name]) : [value]))
    .filter((value) => value !== undefined && value !== null)
}

const entryOf = (name: SettingName) => WEBINAR_SETTINGS[name] as Setting<unknown>

function placesOf(name: SettingName): string[] {
  const { copies, legacy = [] } = entryOf(name)
  return [name, ...copies, ...legacy]
}

/** One setting of a record, from whichever copy it has; its default when it has none. */
export function readWebinarSetting<Name extends SettingName>(
  record: unknown,
  name: Name,
): SettingValues[Name] {
  const found = placesOf(name).flatMap((place) => valuesAt(recordOf(record), place))
  return entryOf(name).read(found) as SettingValues[Name]
}

/** Whether the record says anything about a setting. */
export const hasWebinarSetting = (record: unknown, name: SettingName): boolean =>
  placesOf(name).some((place) => valuesAt(recordOf(record), place).length > 0)

/** Every setting of a record. */
export const readWebinarSettings = (record: unknown): SettingValues =>
  Object.fromEntries(SETTING_NAMES.map((name) => [name, readWebinarSetting(record, name)])) as SettingValues

/**
 * The settings that an update holds in fields of their own. Its blocks are ignored, because they
 * may be copies of the stored ones.
 */
export function readNamedSettings(update: AnyRecord): Partial<SettingValues> {
  const named = SETTING_NAMES.flatMap((name) => {
    const fields = placesOf(name).filter((place) => !place.includes('.') && holds(update, place))
    return fields.length > 0
      ? [[name, entryOf(name).read(fields.flatMap((field) => valuesAt(update, field)))]]
      : []
  })
  return Object.fromEntries(named) as Partial<SettingValues>
}

/** Writes members into a block of an update. Members that only the stored block has are kept. */
export function layOverBlock(update: AnyRecord, stored: AnyRecord, block: string, members: AnyRecord): void {
  const merged = { ...recordOf(fieldOf(stored, block)), ...recordOf(fieldOf(update, block)) }
  for (const [member, value] of Object.entries(members)) put(merged, member, value)
  put(update, block, merged)
}

/**
 * Writes settings into an update, in all their places. With `blocks` "stale", a member of a block
 * is written only if it would otherwise contradict the new value.
 */
export function writeWebinarSettings(
  update: AnyRecord,
  values: Partial<SettingValues>,
  stored: AnyRecord = {},
  { blocks = 'all' }: { blocks?: 'all' | 'stale' } = {},
): AnyRecord {
  const write = (place: string, value: unknown, isOnlyMended: boolean) => {
    const [field = '', member] = place.split('.')
    if (isOnlyMended) {
      const held = [...valuesAt(update, place), ...valuesAt(stored, place)]
      if (held.every((old) => JSON.stringify(old) === JSON.stringify(value))) return
    }
    if (member) layOverBlock(update, stored, field, { [member]: value })
    else put(update, field, value)
  }
  for (const name of SETTING_NAMES) {
    const value = values[name]
    if (value === undefined) continue
    const { copies, legacy = [], echoes } = entryOf(name)
    const places = {
      ...Object.fromEntries([name, ...copies].map((place) => [place, value])),
      ...echoes?.(value),
    }
    for (const [place, copy] of Object.entries(places))
      write(place, copy, blocks === 'stale' && place.includes('.'))
    for (const place of legacy) write(place, value, true)
  }
  for (const [block, host, nameThere] of MIRRORED_BLOCKS) {
    if (holds(update, block)) layOverBlock(update, stored, host, { [nameThere]: fieldOf(update, block) })
  }
  return update
}
