/*
 * Merges two sources of addresses from the phone app into one callback. It listens first and asks
 * for the launch address afterwards, so that an address arriving meanwhile takes precedence. Both
 * paths deliver through the same function, which notes the address in sessionStorage, and both
 * check a shared stop flag after each wait.
 */
import { listOf, parseJson } from '@protocol/fields'
import { readStorageItem, STORAGE_KEYS, writeStorageItem } from '@/lib/platform/storage'

export type NativeUrlSource = 'appUrlOpen' | 'cold-start'
export type NativeUrlOperation = 'appUrlOpen' | 'getLaunchUrl'

interface NativeUrlPlugin {
  addListener: (
    eventName: 'appUrlOpen',
    listener: (event: { url: string }) => void,
  ) => Promise<{ remove: () => Promise<void> }>
  getLaunchUrl: () => Promise<{ url: string } | null>
}

interface NativeUrlOptions {
  listen?: boolean
  readLaunchUrl?: boolean
}

const CONSUMED_KEY = STORAGE_KEYS.followedLaunchLinks

const readConsumed = (): Set<unknown> =>
  new Set(listOf(parseJson(readStorageItem('sessionStorage', CONSUMED_KEY))))

/**
 * Hands over the addresses that the phone app is asked to open: those that arrive while the page runs, and the one
 * that started the app. The latter counts once for each tab, so a reload does not lead back to it.
 */
export function subscribeNativeAppUrls(
  plugin: NativeUrlPlugin,
  onUrl: (url: string, source: NativeUrlSource) => void,
  onError: (operation: NativeUrlOperation) => void,
  { listen = true, readLaunchUrl = true }: NativeUrlOptions = {},
): () => void {
  const consumed = readConsumed()
  let isStopped = false
  let hasEventArrived = false
  let stopListening = () => {}

  const deliver = (url: string, source: NativeUrlSource) => {
    onUrl(url, source)
    // Noted only after onUrl has returned, so an address whose handling throws isn't marked as
    // followed. Arriving addresses are noted too, but never checked against the set: opening the
    // same link again works.
    consumed.add(url)
    writeStorageItem('sessionStorage', CONSUMED_KEY, JSON.stringify([...consumed]))
  }
  const startListening = async () => {
    try {
      const handle = await plugin.addListener('appUrlOpen', ({ url }) => {
        if (isStopped) return
        hasEventArrived = true
        deliver(url, 'appUrlOpen')
      })
      stopListening = () => void handle.remove().catch(() => {})
      // If the caller stopped while addListener was pending, stopListening was still the empty
      // function, so the listener has to be removed here.
      if (isStopped) stopListening()
    } catch {
      if (!isStopped) onError('appUrlOpen')
    }
  }
  const askForLaunchUrl = async () => {
    try {
      const url = (await plugin.getLaunchUrl())?.url
      // Checked after the wait, because an event or the stop may have come while the phone was
      // answering.
      if (isStopped || hasEventArrived || !url || consumed.has(url)) return
      deliver(url, 'cold-start')
    } catch {
      if (!isStopped) onError('getLaunchUrl')
    }
  }
  const start = async () => {
    // A refused listener is caught inside startListening, so the launch address is still asked
    // for.
    if (listen) await startListening()
    if (readLaunchUrl && !isStopped) await askForLaunchUrl()
  }
  void start()

  return () => {
    isStopped = true
    stopListening()
  }
}
