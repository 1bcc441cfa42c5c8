/*
 * Turns a prompt into a stored element of the library. shipElement guards the run, picks the
 * folder and sets the tab's generating state, then hands over to draftAndStore, which asks Wendro
 * for a draft and creates the record. A contract leaves this path: it is opened through
 * startContract and nothing is stored here. Errors thrown on the way end in shipElement's catch.
 */
import { openContracts } from '@/contracts/panel/openContracts'
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { isReported } from '../../editors/router/reportedErrors'
import type { StoredBrandKit } from '../../editors/wizard/useBrandKits'
import { getElementKindMeta, type ElementTone } from '../../records/common/kindCatalog'
import { isWendroInputError, type WendroChoice } from '../../wendro/wendroRequest'
import type { LibraryTab } from '../state/LibraryTab'
import { pickShipFolderId } from '../state/viewItems'

interface ShipRequest extends WendroChoice {
  prompt: string
  intent: ElementTone | null
  brandKit?: StoredBrandKit
}

/** Contracts are made in their own workspace. */
export function startContract(folderId: string | null): void {
  if (!openContracts({ create: true, folderId }))
    toast.error(translate('Open Monetize → Contracts to create an agreement.'))
}

async function draftAndStore(
  tab: LibraryTab,
  { brandKit, ...request }: ShipRequest,
  folderId: string,
): Promise<boolean> {
  const [{ generateWendroElement }, { describeDrafted, whatIsOpen }] = await Promise.all([
    import('../../wendro/generation/generateWendroElement'),
    import('../../wendro/whatIsOpen'),
  ])
  const { type, name, data } = await generateWendroElement({
    ...request,
    context: { brandKit, activeTypes: [] },
  })
  // False here is no failure: the contract workspace takes over with the folder alone.
  if (type === 'contract') {
    startContract(folderId)
    return false
  }
  // Spread last into the record's data, so these two win over keys of the same name in the draft.
  const origin = { wendro_prompt: request.prompt.trim(), brand_kit_id: brandKit?.id ?? null }
  const record = { type, name, folder_id: folderId, order: 0, data: { ...data, ...origin } }
  tab.lastShipped.set(await tab.library.elements.create(record, 'Create draft'))
  tab.note(`shipped ${getElementKindMeta(type).label} → "${name}" in ${tab.folderName(folderId)}`, 'ok')
  const open = whatIsOpen(type, data, request.prompt)
  const advice = describeDrafted(type, data)
  if (open) toast.warning(translate(open))
  else if (advice) toast.info(translate(advice))
  return true
}

/**
 * Has Wendro draft an element and stores it, one at a time. Returns whether one was stored;
 * failures are told.
 */
export async function shipElement(tab: LibraryTab, request: ShipRequest): Promise<boolean> {
  // No await stands between this check and generating.set below, so a second call cannot slip in
  // between.
  if (tab.generating.get()) return false
  const folderId = pickShipFolderId(tab.library.store.get().folders, tab.view.get().targetFolderId)
  if (!folderId) {
    toast.error(translate('Choose a folder before shipping an element.'))
    return false
  }
  const prompt = request.prompt.trim()
  tab.lastShipped.set(null)
  // A null intent shows the tone announce here, while the request itself still carries null.
  tab.generating.set({ prompt, tone: request.intent ?? 'announce' })
  tab.note(`user › ${prompt}`)
  tab.note(`intent=${request.intent ?? 'auto'} · calling wendro…`)
  try {
    return await draftAndStore(tab, request, folderId)
  } catch (error) {
    tab.note(`failed: ${(error instanceof Error && error.message) || 'unknown error'}`, 'err')
    // A reported error is written to the tab's notes but gets no second toast.
    if (!isReported(error)) {
      logger.error('[ElementsTab] generate failed', error)
      toast.error(
        isWendroInputError(error)
          ? translate(error.message)
          : translate('Could not create that element. Try again.'),
      )
    }
    return false
  } finally {
    // Runs after success, contract and failure alike; a value left here would make the first check
    // refuse later calls.
    tab.generating.set(null)
  }
}
