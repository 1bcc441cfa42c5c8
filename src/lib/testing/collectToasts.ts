import { onTestFinished, vi } from 'vitest'
import { noticeText } from '../toasts/noticeText'
import { toastStore, type ToastId } from '../toasts/toastStore'

interface ShownToast {
  id: ToastId
  title: string
  description: string
  isError: boolean
}

/** The toasts of a test, oldest first, each with its latest words. Repeats are not left out. */
export function collectToasts() {
  const shown: ShownToast[] = []
  const put = toastStore.message
  const spies = [
    vi.spyOn(toastStore, 'hasDuplicate').mockReturnValue(false),
    vi.spyOn(toastStore, 'message').mockImplementation((message, options) => {
      const id = put(message, options)
      const toast = {
        id,
        title: noticeText(message),
        description: noticeText(options?.description as string),
        isError: options?.type === 'error',
      }
      const known = shown.find((other) => other.id === id)
      if (known) Object.assign(known, toast)
      else shown.push(toast)
      return id
    }),
  ]
  onTestFinished(() => {
    for (const spy of spies) spy.mockRestore()
    toastStore.dismiss()
  })
  return {
    shown,
    titles: () => shown.map(({ title }) => title),
    descriptions: () => shown.map(({ description }) => description),
    /** The titles of the toasts that are still on the screen. */
    open: () => shown.filter(({ id }) => toastStore.has(id)).map(({ title }) => title),
  }
}
