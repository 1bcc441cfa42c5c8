/*
 * Takes a described element from request to stage. After the checks for access and folder, the
 * model's answer decides the path: a withheld kind is an error, a contract is handed to its own
 * library, and anything else is stored, revealed and then either activated or opened in its
 * editor. Errors from generating, storing or showing end in one place, which reports them and
 * restores the request.
 */
import { recordOf } from '@protocol/fields'
import { statusOf } from '@/lib/api/ApiError'
import type { WendroIntent } from '@/lib/elements/wendroCatalog'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { isReported } from '../../editors/router/reportedErrors'
import type { StoredBrandKit } from '../../editors/wizard/useBrandKits'
import { promptElementLibrarySignIn } from '../../library/libraryFailures'
import { generateWendroElement } from '../../wendro/generation/generateWendroElement'
import { isWendroInputError, wendroInputError, type WendroChoice } from '../../wendro/wendroRequest'
import { describeShipped, whatIsOpen } from '../../wendro/whatIsOpen'
import { revealElement, type ElementWorkspace } from '../ElementWorkspace'

export const POLLS_OFF = text(
  'Polls are off in this session: its event’s settings or its room’s preset say so.',
)

const refuse = (title: string, description: string) =>
  toast.error(translate(title), { description: translate(description) })

/** Contracts are made in the contract library. If it can't open here, a notice says where it is. */
export function sendToContracts({ openContracts, dialog }: ElementWorkspace): void {
  // The dialog closes only if the library really opened; otherwise it stays beneath the notice.
  if (openContracts?.()) dialog.set(null)
  else
    refuse(
      text('Open the contract library'),
      text(
        'Create agreements under Monetize → Contracts. The older element wizard is for existing agreements.',
      ),
    )
}

function reportFailure(error: unknown): void {
  // Errors already shown elsewhere and aborted requests end silently, so the host doesn't see a
  // second or pointless notice.
  if (isReported(error) || recordOf(error).name === 'AbortError') return
  if (statusOf(error) === 401) return promptElementLibrarySignIn(false)
  logger.error('[ElementCreationModal] generate failed:', error)
  refuse(
    text('Could not create that element'),
    isWendroInputError(error) ? error.message : text('Please try again.'),
  )
}

interface WendroOrder extends WendroChoice {
  prompt: string
  intent: WendroIntent | null
  folderId: string
  brandKit?: StoredBrandKit
}

/**
 * Has Wendro make an element, stores it and puts it on stage; returns whether that worked. If the
 * dialog closes meanwhile, it goes on and leaves other dialogs alone. If something is missing, such
 * as a price, the element opens in its editor first. A request that fails is kept for the next dialog.
 */
export async function createWithWendro(
  workspace: ElementWorkspace,
  { folderId, brandKit, ...request }: WendroOrder,
): Promise<boolean> {
  const { library, dialog, stage, withheldKinds, creationChoices, streamTopic } = workspace
  if (!library.store.mayChange()) return false
  if (!folderId) {
    refuse(text('Choose a folder first'), text('Pick a folder before shipping an element.'))
    return false
  }
  // Must be read before the first await. It is compared by identity later, so a dialog opened in
  // the meantime counts as another one even with equal content.
  const opening = dialog.get()
  const { unsent } = creationChoices.get()
  // Cleared before the request starts, so any prompt found here after a failure was written since.
  creationChoices.patch({ unsent: null })
  try {
    const { type, name, data } = await generateWendroElement({
      ...request,
      context: { brandKit, streamTopic },
    })
    // Checked only now because the kind is unknown until the model answers. The throw lands in the
    // catch below, which shows this message.
    if (withheldKinds.get().includes(type))
      throw wendroInputError(type === 'poll' ? POLLS_OFF : text('This element type is not available.'))
    if (type === 'contract') {
      if (dialog.get() === opening) sendToContracts(workspace)
      return false
    }
    const origin = {
      wendro_prompt: request.prompt.trim(),
      wendro_type: type,
      brand_kit_id: brandKit?.id ?? null,
    }
    const element = await library.elements.create({
      type,
      name,
      folder_id: folderId,
      data: { ...data, ...origin },
    })
    const open = whatIsOpen(type, data, request.prompt)
    revealElement(workspace, element)
    // When something is open the stage isn't asked at all; the editor's autoLaunch activates the
    // element after it is saved.
    const isShown = !open && (await stage.activateAndConfirm(element))
    const shipped = isShown ? describeShipped(type, data) : text('Saved to your elements.')
    toast(translate('{name} created', { name: element.name || translate('Element') }), {
      description: translate(open ?? shipped),
      duration: 4_000,
    })
    if (dialog.get() === opening)
      dialog.set(!open ? null : { name: 'edit', element: { ...element, type }, autoLaunch: true })
    // True means that the element is stored, even if the stage declined it or its editor opens
    // first.
    return true
  } catch (error) {
    reportFailure(error)
    // A newer prompt wins over the failed one; only an empty or absent prompt is replaced.
    if (!creationChoices.get().unsent?.prompt) creationChoices.patch({ unsent })
    return false
  }
}
