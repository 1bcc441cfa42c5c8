import type { ReactNode } from 'react'
import { toast as view, type ExternalToast } from 'sonner'

export type ToastId = string | number
export type ToastType = 'success' | 'info' | 'warning' | 'error' | 'loading'

export interface ToastOptions extends Omit<ExternalToast, 'toasterId'> {
  type?: ToastType
}

/** A whole notice in one record; `variant` "destructive" makes it an error. */
export interface ToastRecord extends ToastOptions {
  title?: ReactNode
  variant?: string
}

export type ToastMessage = ReactNode | ToastRecord

/** Shows a notice; answers its id, or nothing when the same notice is on screen already. */
export type ShowNotice = (message: ToastMessage, options?: ToastOptions) => ToastId | undefined

export interface Toast extends ShowNotice {
  success: ShowNotice
  info: ShowNotice
  warning: ShowNotice
  error: ShowNotice
  loading: ShowNotice
  message: ShowNotice
  promise: typeof view.promise
  custom: typeof view.custom
  dismiss: (id?: ToastId) => ToastId | undefined
}

const show =
  (type?: ToastType): ShowNotice =>
  (message, options) =>
    (type ? view[type] : view)(message as ReactNode, options)

/** Shows a short notice. The same notice twice in a row is shown once. */
export const toast: Toast = Object.assign(show(), {
  success: show('success'),
  info: show('info'),
  warning: show('warning'),
  error: show('error'),
  loading: show('loading'),
  message: show(),
  promise: view.promise,
  custom: view.custom,
  dismiss: (id?: ToastId) => view.dismiss(id),
})

/** The same without the check for repeats: each call shows. */
export const rawToast = toast
