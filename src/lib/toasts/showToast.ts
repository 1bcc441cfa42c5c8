import { createElement, type ReactNode } from 'react'
import { noticeText } from './noticeText'
import { toastStore, type StoreOptions } from './toastStore'

export interface ShowToastOptions {
  title?: ReactNode
  description?: ReactNode
  /** "destructive" shows an error. */
  variant?: string
  action?: StoreOptions['action']
  /** Milliseconds; `Infinity` keeps it until it is dismissed. */
  duration?: number
  /** The language of the texts, when it is not that of the page. */
  lang?: string
  onDismiss?: () => void
}

export interface ToastHandle {
  id: string
  dismiss: () => void
  /** Changes what the toast says while it is shown. */
  update: (patch: ShowToastOptions) => void
  /** Takes the toast away at once, without its closing motion. */
  remove: () => void
}

const DEFAULT_DURATION_MS = 5_000
const nothing = (): void => {}
const DEDUPED: ToastHandle = { id: 'deduped', dismiss: nothing, update: nothing, remove: nothing }

let toastCount = 0

const keyOf = ({ title, description }: ShowToastOptions): string =>
  `show-toast:${noticeText(title)}::${noticeText(description)}`

const inLanguage = (node: ReactNode, lang?: string): ReactNode =>
  lang && node ? createElement('span', { lang }, node) : node

function put(id: string, options: ShowToastOptions, finish: () => void): void {
  const { title, description, variant, action, duration = DEFAULT_DURATION_MS, lang } = options
  toastStore.message(inLanguage(title || description, lang), {
    id,
    className: id,
    type: variant === 'destructive' ? 'error' : undefined,
    description: title ? inLanguage(description, lang) : undefined,
    action,
    duration,
    dedupKey: keyOf(options),
    onDismiss: finish,
    onAutoClose: finish,
  })
}

/** Shows a toast and returns a handle on it, for notices that change or are taken back. */
export function showToast(options: ShowToastOptions): ToastHandle {
  if (toastStore.hasDuplicate(keyOf(options))) return DEDUPED
  const id = `hv-toast-${++toastCount}`
  let latest = options
  let isEnded = false
  const finish = (): void => {
    if (isEnded) return
    isEnded = true
    latest.onDismiss?.()
  }
  const dismiss = (): void => {
    toastStore.dismiss(id)
    finish()
  }
  put(id, options, finish)
  return {
    id,
    dismiss,
    update: (patch) => {
      if (isEnded || !toastStore.has(id)) return
      latest = { ...latest, ...patch }
      put(id, latest, finish)
    },
    remove: () => {
      for (const element of document.querySelectorAll<HTMLElement>(`.${id}`)) element.style.display = 'none'
      dismiss()
    },
  }
}

const TOASTS = { toast: showToast }

export const useToast = (): typeof TOASTS => TOASTS
