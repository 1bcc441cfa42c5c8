import type { ElementWorkspace, LibraryDialog } from '@/elements/studio/ElementWorkspace'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { createLive } from '@/lib/live/Live'
import { studioPart } from '../state/studioPart'

/** What is open of the element library. It is light, so that any feature can open something without loading it. */
export const librarySurfaceOf = studioPart(() => ({
  isSidebarOpen: createLive(false),
  dialog: createLive<LibraryDialog | null>(null),
  view: createLive<ReturnType<ElementWorkspace['view']['get']>>({ expanded: [], selectedId: null }),
  withheldKinds: createLive<readonly ElementKind[]>([]),
}))
