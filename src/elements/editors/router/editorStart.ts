import { idText, recordOf, textOf, trimmedTextOf, type AnyRecord } from '@protocol/fields'
import { elementRecordId, lookupElementFolder, pickElementFolder } from '@/lib/elements/elementFolders'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { SOUND_EFFECT_PLAYBACK_DEFAULTS } from '../../records/common/elementFromFile'
import {
  elementFolderIdOrNull,
  elementRecordIdOrNull,
  type ElementFolder,
  type LibraryElement,
} from '../../records/common/elementRecord'
import { isLiveElementType } from '../../records/designed/liveElementCatalog'
import { isDesignerElement } from '../../records/designed/liveElementDesign'

/** The designer opens designed elements and blank new ones. Any other content it would overwrite. */
export function shouldOpenTemplateDesigner(kind: string, element: LibraryElement | null): boolean {
  if (!isBuildFeatureEnabled('ELEMENT_DESIGN_V2') || !isLiveElementType(kind)) return false
  return isDesignerElement(element) || (!elementRecordIdOrNull(element) && !element?.data)
}

/** The folder that an editor starts in. A stored element that lies in no known folder starts in none. */
export function startingFolderOf(
  element: LibraryElement | null,
  folders: readonly ElementFolder[],
): ElementFolder | null {
  if (elementRecordIdOrNull(element)) return lookupElementFolder(element, folders)
  return pickElementFolder(folders, elementFolderIdOrNull(element))
}

interface EditorStart {
  kind: string
  element: LibraryElement | null
  folder: ElementFolder | null
  brandKitId: string | null
}

/** The flat record that a classic editor starts from; null for a blank new element. */
export function startingValueOf({ kind, element, folder, brandKitId }: EditorStart): AnyRecord | null {
  if (!element || !(elementRecordIdOrNull(element) || element.data || element.name)) return null
  const data = recordOf(element.data)
  const value = {
    ...data,
    name: trimmedTextOf(element.name) ? element.name : textOf(data.name),
    pollId: idText(element.pollId) || idText(data.pollId) || null,
    folder_id: elementRecordId(folder) || null,
    brand_kit_id: idText(data.brand_kit_id) || idText(element.brand_kit_id) || brandKitId,
  }
  if (kind !== 'sound_effect') return value
  const playback = { ...SOUND_EFFECT_PLAYBACK_DEFAULTS, ...recordOf(data.playback) }
  return { ...value, category: 'sound_effect', sound_type: 'trigger', playback }
}
