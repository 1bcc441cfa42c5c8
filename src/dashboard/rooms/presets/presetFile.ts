/*
 * Writes a room preset to a JSON file for download and reads such a file back. The preset sits in
 * an envelope beside a format version, which the reader checks before it looks at the preset
 * itself. Both directions pass the preset through `presetContentOf`, and a failed check throws an
 * already translated message.
 */
import { isRecord, textOf, trimmedTextOf } from '@protocol/fields'
import { PRESET_CATEGORIES, presetContentOf, type RoomPreset } from '@protocol/presets/roomPreset'
import { utcDayOf } from '@protocol/utcDays'
import { translate } from '@/lib/language/translate'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { slugifyRoomName } from '@/lib/rooms/roomNames'

/**
 * Written on export and compared exactly on import, so raising it makes files of lower versions
 * unreadable unless the reader learns to accept them.
 */
const FORMAT_VERSION = 1

/** Downloads a preset as a file. Throws an error whose message is meant for the user. */
export function exportRoomPreset(preset: unknown): void {
  if (!isRecord(preset)) throw new Error(translate('Nothing to export.'))
  const content = presetContentOf(preset)
  if (!content.name) throw new Error(translate('Preset is missing a name and cannot be exported.'))
  const json = JSON.stringify({ halvoPresetVersion: FORMAT_VERSION, preset: content }, null, 2)
  const day = utcDayOf()
  // If the name leaves an empty slug, "untitled" takes its place in the file name.
  downloadBlob(
    new Blob([json], { type: 'application/json' }),
    `halvo-preset-${slugifyRoomName(content.name) || 'untitled'}-${day}.json`,
  )
}

async function readJson(file: File | undefined): Promise<unknown> {
  if (!file) throw new Error(translate('No file selected.'))
  // The ending is matched without regard to case, so "PRESET.JSON" passes.
  if (!/\.json$/i.test(file.name)) throw new Error(translate('Please select a .json file.'))
  const json = await file.text().catch(() => {
    throw new Error(translate("Couldn't read that file. Try again."))
  })
  try {
    return JSON.parse(json)
  } catch {
    throw new Error(translate('That file is not valid JSON.'))
  }
}

/** The preset in a file, ready to be created. Rejects with an error whose message is meant for the user. */
export async function readRoomPresetFile(file: File | undefined): Promise<RoomPreset> {
  const content = await readJson(file)
  // Made up front because two checks share it: one for the envelope, one for the preset inside.
  const noPresetFile = new Error(translate("This doesn't look like an Halvo preset file."))
  if (!isRecord(content)) throw noPresetFile
  const { halvoPresetVersion: version, preset } = content
  if (version !== FORMAT_VERSION) {
    // A version that is not text is shown as JSON, so 2 reads "2". For a missing version
    // `JSON.stringify` returns undefined, hence the last fallback.
    const found = textOf(version) || (JSON.stringify(version) ?? '')
    throw new Error(
      translate('Unsupported preset version "{found}". This Halvo Studio expects version {expected}.', {
        found,
        expected: FORMAT_VERSION,
      }),
    )
  }
  if (!isRecord(preset)) throw noPresetFile
  if (!trimmedTextOf(preset.name)) throw new Error(translate('Preset is missing a name.'))
  // Checked on the raw record, so that the message can quote the category as the file has it.
  if (!PRESET_CATEGORIES.some((category) => category === preset.category))
    throw new Error(
      translate('Preset has an unknown room type "{category}".', { category: textOf(preset.category) }),
    )
  return presetContentOf(preset)
}
