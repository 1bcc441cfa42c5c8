import { createQuestionQueue } from './questionQueue'

export type ConfirmTone = 'danger' | 'warning' | 'primary'
export type ConfirmIcon =
  | 'trash'
  | 'shield'
  | 'warning'
  | 'stream'
  | 'product'
  | 'mic'
  | 'folder'
  | 'chat'
  | 'sparkles'

export interface ConfirmDialogConfig {
  /** The question, as an English sentence: the dialog translates it, and the texts below it too. */
  title: string
  description?: string
  /** The name of the thing concerned; shown as it is. */
  subject?: string
  badge?: string
  confirmLabel?: string
  cancelLabel?: string
  tone?: ConfirmTone
  icon?: ConfirmIcon
}

export type ConfirmQuestion = ConfirmDialogConfig | string

/** What waits to be confirmed; the `ConfirmDialogHost` shows it. */
export const confirmQueue = createQuestionQueue<ConfirmDialogConfig, boolean>('scd')

/** Asks "are you sure?": true when the person confirmed, false for every other way out. A text is the title. */
export function confirmDialog(question: ConfirmQuestion): Promise<boolean> {
  const config = typeof question === 'string' ? { title: question } : question
  const { title, subject = '', confirmLabel = 'Confirm' } = config
  return confirmQueue.ask(config, [title.trim(), subject.trim(), confirmLabel].join('|'))
}
