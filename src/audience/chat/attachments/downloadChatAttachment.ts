/*
 * Saves a chat attachment under a given name, by the platform's file saver in the native app and
 * by a temporary link in the browser. The address goes through safeLink first, and nothing is
 * opened or fetched if that fails. A failure on the phone ends in a toast, while one in the
 * browser opens the address in a new tab.
 */
import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { isNativeApp } from '@/lib/platform/device'
import { saveRemoteFile } from '@/lib/platform/saveFiles'
import { safeLink } from '@/lib/safety/safeLink'
import { toast } from '@/lib/toasts/toast'

const RELEASE_AFTER_MS = 1_500

/**
 * Shared by all messages: while one save runs on the phone, a press on any attachment does
 * nothing.
 */
let isSavingOnPhone = false

const sayNotCompleted = () => void toast.error(translate('Download not completed. Please try again.'))

async function saveOnPhone(address: string, name: string): Promise<void> {
  if (isSavingOnPhone) return
  isSavingOnPhone = true
  try {
    const { location } = await saveRemoteFile(address, name)
    if (location === 'browser') toast.info(translate('Complete the download in the browser.'))
  } catch {
    sayNotCompleted()
  } finally {
    isSavingOnPhone = false
  }
}

async function saveInBrowser(address: string, name: string): Promise<void> {
  // Cookies are left out, since the address may point to any host the sender chose.
  const response = await fetch(address, { mode: 'cors', credentials: 'omit' })
  if (!response.ok) throw new Error(`The file was answered with ${response.status}`)
  const href = URL.createObjectURL(await response.blob())
  Object.assign(document.createElement('a'), { href, download: name, rel: 'noreferrer noopener' }).click()
  // The click only starts the download, so the object URL must outlive it for a moment; without
  // the release the blob would stay in memory.
  setTimeout(() => URL.revokeObjectURL(href), RELEASE_AFTER_MS)
}

/** Saves the file of a message. The sender wrote its address, so only web addresses are opened. */
export async function downloadChatAttachment(url: string, name = 'chat-attachment'): Promise<void> {
  const address = safeLink(url)
  if (!address) return sayNotCompleted()
  if (isNativeApp()) return saveOnPhone(address, name)
  try {
    await saveInBrowser(address, name)
  } catch (error) {
    logger.error('Failed to download chat attachment:', error)
    // Reached when the fetch is blocked, for example by CORS, or answered with an error status.
    window.open(address, '_blank', 'noopener,noreferrer')
  }
}
