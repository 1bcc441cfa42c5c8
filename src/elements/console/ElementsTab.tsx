/*
 * Puts the element library of the console together: the drafting panel, the folder rail, the
 * elements, the bundles shared by others and the dialogs. One LibraryTab holds the state of them
 * all, and most parts receive it whole and read from it what they need. On mount the library is
 * loaded, and for an owner a folder backfill runs after that.
 */
import { useEffect, useState, type CSSProperties } from 'react'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import type { ElementLibraryStore } from '../library/ElementLibraryStore'
import { useReadOnReturn } from '../library/useReadOnReturn'
import { ELEMENT_THEME_PALETTES } from '../records/common/kindCatalog'
import { ElementFolderRail } from './controls/ElementFolderRail'
import { TabDialogs } from './dialogs/TabDialogs'
import { DraftingPanel } from './drafting/DraftingPanel'
import { LibraryElements } from './LibraryElements'
import { SharedBundlesSection } from './SharedBundlesSection'
import { createDemoFolderBackfill } from './state/backfillDemoFolder'
import { createConsoleLibrary } from './state/consoleLibrary'
import { LibraryTab } from './state/LibraryTab'

/**
 * Created once for the module, so remounting the tab uses the same backfill again.
 */
const backfillDemoFolder = createDemoFolderBackfill()

async function fileLooseElements(store: ElementLibraryStore): Promise<void> {
  // The backfill works on the loaded lists, so it has to wait for them.
  await store.loaded()
  try {
    // Without any change there is nothing to read again.
    if (!(await backfillDemoFolder(store.get()))) return
  } catch (error) {
    // A failure is only logged, and control goes on to the reload, so the lists show what the
    // server holds even if the backfill stopped halfway.
    logger.warn('[ElementsTab] Demo folder backfill failed', error)
  }
  await store.reload()
}

/** The element library of the console. Only the owner sees every folder, and so can tell which elements lie in none. */
export function ElementsTab({ isOwner }: { isOwner: boolean }) {
  // The initializer runs once per mount; building the tab during render would lose scope, search
  // and open dialogs each time.
  const [tab] = useState(() => new LibraryTab(createConsoleLibrary()))
  const { accent, sidebar } = useLive(tab.tweaks)
  const { a, b } = ELEMENT_THEME_PALETTES[accent]
  // The promise is not awaited, as an effect can't wait.
  useEffect(() => {
    const { store } = tab.library
    void (isOwner ? fileLooseElements(store) : store.loaded())
  }, [tab, isOwner])
  useReadOnReturn(tab.library.store)
  return (
    <div
      className="mx-auto flex w-full max-w-360 flex-col gap-6"
      style={{ '--accent-from': a, '--accent-to': b } as CSSProperties}
    >
      <DraftingPanel tab={tab} />
      <div className="flex flex-col gap-5 lg:flex-row lg:items-start">
        {sidebar && <ElementFolderRail tab={tab} />}
        <div className="flex min-w-0 flex-1 flex-col gap-4">
          <LibraryElements tab={tab} />
          <SharedBundlesSection onPreview={tab.preview} />
        </div>
      </div>
      <TabDialogs tab={tab} />
    </div>
  )
}
