import type { ElementWorkspace, LibraryDialog } from '@/elements/studio/ElementWorkspace'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { createLive } from '@/lib/live/Live'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'

/** Whether the person may change the room's library. A co-host from another workspace only shows what is in it. */
export const mayChangeLibrary = ({ role }: Studio): boolean => role.get().isOfTeam

/**
 * Which parts of the element library are open. Any feature can open one through this without
 * loading the library.
 */
export const librarySurfaceOf = studioPart(() => ({
  isSidebarOpen: createLive(false),
  dialog: createLive<LibraryDialog | null>(null),
  view: createLive<ReturnType<ElementWorkspace['view']['get']>>({ expanded: [], selectedId: null }),
  withheldKinds: createLive<readonly ElementKind[]>([]),
}))
