import { isValidElement, type ReactNode } from 'react'
import { noticeText } from './noticeText'
import { toastStore, type ToastId, type StoreOptions, type ToastType } from './toastStore'

export { showToast, useToast, type ShowToastOptions, type ToastHandle } from './showToast'
export {
  getToastPlacement,
  setToastPlacement,
  subscribeToastPlacement,
  useToastPlacement,
  type ToastLane,
  type ToastPlacement,
} from './toastPlacement'
export type { ToastId, ToastType } from './toastStore'

interface ToastOptions extends StoreOptions {
  /** "destructive" shows an error. */
  variant?: string
}

/** A whole notice in one record. */
export interface ToastRecord extends ToastOptions {
  title?: ReactNode
}

export type ToastMessage = ReactNode | ToastRecord

/** Shows a notice; returns its id, or nothing when the same notice has just been shown. */
export type ShowNotice = (message: ToastMessage, options?: ToastOptions) => ToastId | undefined

export interface Toast extends ShowNotice {
  success: ShowNotice
  info: ShowNotice
  warning: ShowNotice
  error: ShowNotice
  /** Stays until it is replaced (same `id`) or dismissed. */
  loading: ShowNotice
  message: ShowNotice
  dismiss: (id?: ToastId) => ToastId | undefined
}

const isRecord = (message: ToastMessage): message is ToastRecord =>
  typeof message === 'object' &&
  message !== null &&
  !isValidElement(message) &&
  ('title' in message || 'description' in message)

function splitMessage(message: ToastMessage, options?: ToastOptions): [ReactNode, ToastOptions] {
  if (!isRecord(message)) return [message, { ...options }]
  const { title, ...rest } = message
  const all = { ...rest, ...options }
  return title ? [title, all] : [all.description as ReactNode, { ...all, description: undefined }]
}

/** None for a notice without words: nothing tells it from another one. */
function keyOf(title: ReactNode, description: unknown): string | undefined {
  const words = [noticeText(title), typeof description === 'string' ? description : ''].filter(Boolean)
  return words.length > 0 ? `toast:${words.join('::')}` : undefined
}

const show =
  (shownAs?: ToastType): ShowNotice =>
  (message, given) => {
    const [title, { variant, ...options }] = splitMessage(message, given)
    const type = shownAs ?? options.type ?? (variant === 'destructive' ? 'error' : undefined)
    const dedupKey = keyOf(title, options.description)
    const isRepeat =
      options.id !== undefined && toastStore.has(options.id)
        ? toastStore.matchesActive(options.id, title, dedupKey, type, options)
        : toastStore.hasDuplicate(dedupKey)
    if (isRepeat) return undefined
    const { onDismiss, onAutoClose } = options
    return toastStore.message(title, { ...options, type, onDismiss, onAutoClose, dedupKey })
  }

/** Shows a short notice. The same notice twice in a row is shown once. */
export const toast: Toast = Object.assign(show(), {
  success: show('success'),
  info: show('info'),
  warning: show('warning'),
  error: show('error'),
  loading: show('loading'),
  message: show(),
  dismiss: toastStore.dismiss,
})
