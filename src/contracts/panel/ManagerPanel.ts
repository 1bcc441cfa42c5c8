import { isContractId } from '@protocol/contracts/formats'
import type { SendResult } from '@protocol/contracts/sending'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text } from '@/lib/language/text'
import { createLiveRecord } from '@/lib/live/Live'
import { contractsError } from '../core/client/errors'
import type { EditorRequest } from '../library/ContractsWorkspace'
import type { CreateAssetFolder, OpenContractsWish } from './openContracts'

/** What the work area shows. A result counts only while the very object that it was started from is shown. */
export type Work =
  | { at: 'library' }
  | { at: 'send'; key: string; templateId: string | null; draftId: string | null }

export type SendReceipt = Pick<SendResult, 'created' | 'failed' | 'sharedCopy'> & {
  /** What became of each copy. A launch in a live session tells no revisions. */
  items?: readonly { ok: boolean; copyId?: string; revision?: number }[]
}

interface PanelState {
  isOpen: boolean
  work: Work
  editorRequest: EditorRequest | null
  receipt: SendReceipt | null
  isSending: boolean
  isDirty: boolean
  createAssetFolder?: CreateAssetFolder
}

const LIBRARY: Work = { at: 'library' }

/**
 * Whether closing the panel would lose something. The form of a send, unlike that of a launch, does
 * not tell whether anything was changed.
 */
export const holdsWork = ({ isDirty, work }: Pick<PanelState, 'isDirty' | 'work'>): boolean =>
  isDirty || (work.at === 'send' && work.templateId === null)

const CLOSE_QUESTION = {
  title: text('Close contracts?'),
  description: text(
    'Unsaved contract changes will be lost. A save or send already in progress may still finish.',
  ),
  cancelLabel: text('Keep editing'),
  confirmLabel: text('Close contracts'),
  tone: 'warning',
} as const

/** The frame around the library: what its work area shows, and when it may close. */
export class ManagerPanel {
  readonly state = createLiveRecord<PanelState>({
    isOpen: false,
    work: LIBRARY,
    editorRequest: null,
    receipt: null,
    isSending: false,
    isDirty: false,
  })

  readonly open = () => this.state.patch({ isOpen: true })

  /** Opens what another screen asks for, unless there is unsaved or running work. */
  follow({ create, createAssetFolder, launchTemplateId, editTemplateId }: OpenContractsWish): void {
    const { isSending, isDirty } = this.state.get()
    if (isSending || isDirty) return
    this.state.patch({ createAssetFolder })
    if (isContractId(launchTemplateId)) this.prepareSend(launchTemplateId)
    else if (isContractId(editTemplateId) || create === true) {
      const templateId = isContractId(editTemplateId) ? editTemplateId : null
      this.state.patch({ work: LIBRARY, receipt: null, editorRequest: { templateId } })
    }
    this.open()
  }

  readonly prepareSend = (templateId: string | null, draftId: string | null = null) =>
    this.state.patch({
      receipt: null,
      isDirty: false,
      work: { at: 'send', key: crypto.randomUUID(), templateId, draftId },
    })

  readonly backToLibrary = () => {
    if (!this.state.get().isSending) this.state.patch({ work: LIBRARY, isDirty: false })
  }

  /** Takes the receipt of a send or launch, unless its form is gone. Returns whether it did. */
  finish(work: Work, receipt: SendReceipt): boolean {
    if (work !== this.state.get().work) return false
    this.state.patch({ work: LIBRARY, receipt, isSending: false, isDirty: false })
    return true
  }

  /** Runs one send at a time; a second fails before it makes a request. */
  async whileSending<Result>(send: () => Promise<Result>): Promise<Result> {
    if (this.state.get().isSending) throw contractsError('send_in_progress', 409)
    this.state.patch({ isSending: true })
    try {
      return await send()
    } finally {
      this.state.patch({ isSending: false })
    }
  }

  /** Asks first where something would be lost; refused during a send. */
  async close(): Promise<void> {
    const state = this.state.get()
    if (state.isSending) return
    if (holdsWork(state) && !(await confirmDialog(CLOSE_QUESTION))) return
    if (this.state.get().isSending) return
    this.state.patch({ isOpen: false, work: LIBRARY, receipt: null, editorRequest: null, isDirty: false })
  }
}
