import type { ElementWorkspace, LibraryDialog } from '@/elements/studio/ElementWorkspace'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { createLive } from '@/lib/live/Live'
import { studioPart } from '../state/studioPart'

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
