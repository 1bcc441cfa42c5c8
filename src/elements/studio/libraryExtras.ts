import type { ComponentType } from 'react'
import type { LibraryElement } from '../records/common/elementRecord'

/** A dialog about one element. It is open while it is mounted, and reads the rest with `useElementWorkspace`. */
export type ElementDialog = ComponentType<{ element: LibraryElement; onClose: () => void }>

/** The kinds that are previewed in a dialog. All others are previewed on the host's own stage. */
export const PREVIEW_DIALOGS: Partial<Record<string, ElementDialog>> = {}

/** The kinds that can be shared by a link. */
export const SHARE_DIALOGS: Partial<Record<string, ElementDialog>> = {}

/** The shelf of element packs. */
export const MARKETPLACE: ComponentType<{ folderId: string | null; onClose: () => void }> | null = null
