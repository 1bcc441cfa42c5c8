/*
 * Adds the service's script to the page and resolves with the entry that it publishes on `window`;
 * calls made while it loads share one promise.
 */
import { text } from '@/lib/language/translate'
import scriptAddress from '../board/boardScript?worker&url'
import type { WhiteboardSdkEntry } from './WhiteboardSdk'

const WHITEBOARD_SDK_VERSION = '2.16.60'

let loading: Promise<WhiteboardSdkEntry> | null = null

/** Loads the service's script once. After a failure the next call starts afresh. */
export function loadWhiteboardSdk(): Promise<WhiteboardSdkEntry> {
  if (window.halvoWhiteboard) return Promise.resolve(window.halvoWhiteboard)
  loading ??= new Promise((resolve, reject) => {
    const script = document.createElement('script')
    const fail = () => {
      // Without this reset, `??=` would hand the rejected promise to every later call.
      loading = null
      script.remove()
      reject(new Error(text('The whiteboard could not load. Please reconnect.')))
    }
    // The load event says only that the script was fetched and run, so a missing entry counts as a
    // failure too.
    script.addEventListener('load', () => (window.halvoWhiteboard ? resolve(window.halvoWhiteboard) : fail()))
    script.addEventListener('error', fail)
    script.dataset.whiteboardSdk = WHITEBOARD_SDK_VERSION
    // The development server hands the script out unbundled.
    if (import.meta.env.DEV) script.type = 'module'
    Object.assign(script, { async: true, crossOrigin: 'anonymous', src: scriptAddress })
    document.head.append(script)
  })
  return loading
}
