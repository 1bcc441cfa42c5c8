import { createContext, use } from 'react'
import type { ElementKind } from '@/lib/elements/elementKinds'
import type { WendroIntent } from '@/lib/elements/wendroCatalog'
import { translate } from '@/lib/language/translate'
import type { Live, LiveRecord, WritableLive } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import type { ShownElement } from '../layer/ElementStage'
import type { ElementLibrary } from '../library/ElementLibrary'
import {
  elementFolderIdOrNull,
  isElementKind,
  UNGROUPED_FOLDER_KEY,
  type ElementFolder,
  type LibraryElement,
} from '../records/common/elementRecord'
import type { WendroSeed } from '../wendro/composer/useWendroDraft'

/** The one dialog that the library has open. */
export type LibraryDialog =
  | { name: 'create'; folderId?: string | null }
  /** `autoLaunch` puts a new element on stage as soon as it is saved. */
  | { name: 'edit'; element: LibraryElement & { type: ElementKind }; autoLaunch?: boolean }
  | { name: 'folder'; folder: ElementFolder | null }
  | { name: 'assets' | 'marketplace'; folderId: string | null }
  | { name: 'copy' | 'preview' | 'share'; element: LibraryElement }

export interface CreationChoices {
  folderId: string | null
  brandKitId: string | null
  tone: WendroIntent | null
  /** The request to Wendro that was not sent, or failed. */
  unsent?: WendroSeed | null
}

/** What the elements panel and its dialogs work with in a live room. */
export interface ElementWorkspace {
  library: ElementLibrary
  stage: Live<readonly ShownElement[]> & {
    activateElement: (element: LibraryElement, options?: { broadcast?: boolean }) => void
    /** Like `activateElement`, but returns whether the element is then shown as asked. */
    activateAndConfirm: (element: LibraryElement, options?: { broadcast?: boolean }) => Promise<boolean>
    deactivateElement: (element: LibraryElement) => Promise<unknown>
  }
  dialog: WritableLive<LibraryDialog | null>
  /** Which folders are unfolded, and which one takes new elements. It outlasts the panel. */
  view: WritableLive<{ expanded: readonly string[]; selectedId: string | null }>
  /** The kinds that can't be created in this session. */
  withheldKinds: Live<readonly ElementKind[]>
  /** The host's last choices when creating an element. The next one starts from them. */
  creationChoices: LiveRecord<CreationChoices>
  /** What the session is about, for Wendro. */
  streamTopic: string
  /** Opens the contract library, where there is one, and returns whether it did. */
  openContracts?: () => boolean
  signIn: () => void
}

export const ElementWorkspaceContext = createContext<ElementWorkspace | null>(null)

export function useElementWorkspace(): ElementWorkspace {
  const workspace = use(ElementWorkspaceContext)
  if (!workspace) throw new Error('The element library needs an ElementWorkspaceContext.')
  return workspace
}

/** Unfolds the folder of an element, so that its card can be seen. */
export function revealElement({ view }: ElementWorkspace, element: LibraryElement): void {
  const key = elementFolderIdOrNull(element) ?? UNGROUPED_FOLDER_KEY
  view.update((held) => (held.expanded.includes(key) ? held : { ...held, expanded: [...held.expanded, key] }))
}

/** Shows an element only on the host's own stage. It never covers a live one of its type. */
export async function previewOnStage(
  stage: Pick<ElementWorkspace['stage'], 'activateAndConfirm'>,
  element: LibraryElement,
): Promise<void> {
  const isShown = await stage.activateAndConfirm(element, { broadcast: false })
  if (!isShown && isElementKind(element.type))
    toast.info(translate('One of this type is live. Take it off stage to preview another.'))
}
