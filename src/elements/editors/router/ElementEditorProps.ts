import type { AnyRecord } from '@protocol/fields'
import type { ElementKind } from '@/lib/elements/elementKinds'
import type { ElementFolder, LibraryElement } from '../../records/common/elementRecord'

/** Makes a folder. Returns null when that failed and the person has been told. */
export type CreateFolder = (fields: { name: string }) => Promise<ElementFolder | null | undefined>

/** Stores an editor's flat payload. It rejects when that failed; the person has then been told. */
type SaveElementPayload = (payload: object) => Promise<void>

/** What every classic editor is given. It is mounted while it is open, and anew for each element. */
export interface ElementEditorProps {
  kind: ElementKind
  /** The element's data with `name`, `pollId`, `folder_id` and `brand_kit_id`; null for a blank new one. */
  value: AnyRecord | null
  /** The id of the stored element; null for a new one, also for a draft that has a `value`. */
  elementId: string | null
  isSaving: boolean
  folders: readonly ElementFolder[]
  currentFolder: ElementFolder | null
  initialBrandKitId: string | null
  onSave: SaveElementPayload
  onClose: () => void
  onCreateFolder?: CreateFolder
}

/** What the template designer is given. Its save finds or makes a folder by itself. */
export interface ElementDesignerProps {
  type: ElementKind
  element: LibraryElement | null
  isSaving: boolean
  initialBrandKitId: string | null
  onSave: SaveElementPayload
  onClose: () => void
  /** Missing for a designed element, and for a kind without a classic editor. */
  onUseClassic?: () => void
}
