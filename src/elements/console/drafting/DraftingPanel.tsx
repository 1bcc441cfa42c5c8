/*
 * Joins the composer to the library tab and shows below it what came of the requests. The target
 * folder, remix seed, log and last shipped element are read live from the tab, while the tone and
 * the chosen brand kit are local and are lost on unmount. A request with a prompt goes to
 * shipElement together with the current brand kit; a start by hand goes to an editor or, for a
 * contract, to startContract. The recent prompts and the log can be switched off in the view
 * settings.
 */
import { useEffect, useRef, useState } from 'react'
import { textOf } from '@protocol/fields'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import type { ElementKind } from '@/lib/elements/elementKinds'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { hasElementEditor } from '../../editors/router/hasElementEditor'
import { defaultBrandKit, useBrandKits } from '../../editors/wizard/useBrandKits'
import {
  elementFolderIdOrNull,
  sameElementRecord,
  type LibraryElement,
} from '../../records/common/elementRecord'
import type { ElementTone } from '../../records/common/kindCatalog'
import { WendroComposer } from '../../wendro/composer/WendroComposer'
import type { LibraryTab } from '../state/LibraryTab'
import { pickShipFolderId, toViewItem } from '../state/viewItems'
import { RecentPromptsStrip, WendroSessionLog } from './draftingViews'
import { startContract, shipElement } from './shipElement'

const MAX_RECENT_PROMPTS = 8

/**
 * Sorts the newest first by comparing createdAt as text, which needs timestamps in one sortable
 * format. The list is cut before repeated prompts are dropped, so it can end up shorter than the
 * limit: if 3 of the 8 newest share a prompt, 6 remain. Of equal prompts the first, and so the
 * newest, is kept.
 */
const recentDrafts = (elements: readonly LibraryElement[]) =>
  elements
    .filter(({ data }) => data?.wendro_prompt)
    .toSorted((one, other) => textOf(other.createdAt).localeCompare(textOf(one.createdAt)))
    .slice(0, MAX_RECENT_PROMPTS)
    .map(toViewItem)
    .filter((el, place, all) => all.findIndex(({ prompt }) => prompt === el.prompt) === place)

/**
 * Dismissal clears the value in the tab and sets no local flag, so an earlier dismissal cannot
 * hide the notice for the next element.
 */
function ShippedNotice({ tab, element }: { tab: LibraryTab; element: LibraryElement }) {
  const t = useTranslation()
  const actions = (
    <div className="flex gap-1.5">
      <Button variant="outline" size="sm" onClick={() => tab.preview(element)}>
        {t('Preview')}
      </Button>
      <Button variant="outline" size="sm" onClick={() => tab.edit(element)}>
        {t('Edit')}
      </Button>
    </div>
  )
  return (
    <Alert severity="info" role="status" action={actions} onDismiss={() => tab.lastShipped.set(null)}>
      {t('“{name}” is ready in {folder}.', {
        name: element.name,
        folder: tab.folderName(elementFolderIdOrNull(element)),
      })}
    </Alert>
  )
}

/** The top of the tab: the composer for new elements, the session log and the latest results. */
export function DraftingPanel({ tab }: { tab: LibraryTab }) {
  const { status, folders, elements } = useLive(tab.library.store)
  const { showRecent, showTerminal } = useLive(tab.tweaks)
  const lastShipped = useLive(tab.lastShipped)
  const lines = useLive(tab.log)
  // The useLive among the arguments is a hook like the others. It must run on each render, so this
  // call may not move behind a condition.
  const folderId = pickShipFolderId(
    folders,
    useLive(tab.view, (view) => view.targetFolderId),
  )
  const [tone, setTone] = useState<ElementTone | null>(null)
  const kits = useBrandKits().data ?? []
  const [chosenKitId, chooseKit] = useState<string | null>(null)
  // An id that is no longer among the kits falls back to the default, as does the null before the
  // first choice. While the kits are loading, the list is empty and the default is sought in that.
  const brandKit = kits.find(({ id }) => id === chosenKitId) ?? defaultBrandKit(kits)
  // An empty result hides the strip, unless the library is ready and has no elements at all. In
  // that case the strip is drawn and shows its hint.
  const recent = recentDrafts(elements)
  // The element is looked up in the library again, so the notice shows its current name and
  // folder, and goes away once the element is deleted.
  const shipped = elements.find((element) => sameElementRecord(element, lastShipped))
  // The textarea belongs to the composer, so the effect below finds it through this wrapper. That
  // effect also returns what subscribe returns, and React runs it as the cleanup.
  const panel = useRef<HTMLDivElement>(null)
  // The button for a remix may be far down the page. The focus scrolls back to the composer.
  useEffect(() => tab.remixSeed.subscribe(() => panel.current?.querySelector('textarea')?.focus()), [tab])
  // Starts an element without a prompt. The editor gets a record with just a type and a folder,
  // along with the brand kit that is current at that moment.
  const startByHand = (kind: ElementKind, folder_id: string | null) =>
    kind === 'contract'
      ? startContract(folder_id)
      : tab.dialog.set({ name: 'edit', kind, element: { type: kind, folder_id }, brandKitId: brandKit?.id })
  return (
    <div ref={panel} className="flex flex-col gap-3">
      <WendroComposer
        {...{ tone, setTone, folders }}
        areFoldersLoaded={status === 'ready'}
        generating={!!useLive(tab.generating)}
        remixSeed={useLive(tab.remixSeed)}
        selectedFolderId={folderId}
        onSelectFolder={tab.show}
        onCreateFolder={tab.newFolder}
        brandKits={kits}
        selectedBrandKitId={brandKit?.id ?? null}
        onSelectBrandKit={chooseKit}
        showGettingStarted={status === 'ready' && elements.length === 0}
        isOffered={hasElementEditor}
        onNewType={startByHand}
        onGenerate={(prompt, intent, choice) => shipElement(tab, { ...choice, prompt, intent, brandKit })}
      />
      {shipped && <ShippedNotice tab={tab} element={shipped} />}
      {showRecent && (recent.length > 0 || (status === 'ready' && elements.length === 0)) && (
        <RecentPromptsStrip items={recent} onPick={tab.remix} />
      )}
      {showTerminal && <WendroSessionLog lines={lines} />}
    </div>
  )
}
