import type { AnyRecord } from '@protocol/fields'
import { oneDecimal } from '@/lib/language/oneDecimal'
import { text } from '@/lib/language/text'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import { extensionOf } from '../../../records/media/files'

const KB = 1024
const MB = KB * KB
const PROBE_TIMEOUT_MS = 10_000

/** A file for an element, from an upload or from the media library. */
export interface PickedFile {
  url: string
  /** Without its extension: a fitting name for the element. */
  name: string
  fileName: string
  sizeBytes: number
  /** The media type; empty when nobody knows it. */
  type: string
  /** In seconds; 0 when it is not known. */
  duration: number
  /** The upload's answer, or the library's asset. */
  record: AnyRecord
}

/** Which files a field takes. */
export interface FileRules {
  types: readonly string[]
  /** In lower case, without the dot. */
  extensions: readonly string[]
  maxMb: number
  /** Another sentence for a file over the limit, with a `size` placeholder. */
  tooLarge?: string
  /** The error for a file of any other type. */
  unsupported: (file: File) => string | { text: string; vars?: Record<string, string | number> }
  /** Another sentence for an upload whose answer names no file. */
  noAddress?: string
  /** One sentence for every upload that fails. */
  failed?: string
}

export const withoutExtension = (fileName: string): string => fileName.replace(/\.[^/.]+$/, '')

/** "850.0 KB" or "4.2 MB". */
export const formatMediaFileSize = (bytes: number): string =>
  bytes < MB ? `${oneDecimal(bytes / KB)} KB` : `${oneDecimal(bytes / MB)} MB`

/** Why the file cannot be taken; null when it can. */
export function fileFault(file: File, { types, extensions, maxMb, unsupported, tooLarge }: FileRules) {
  if (!types.includes(file.type) && !extensions.includes(extensionOf(file.name))) return unsupported(file)
  if (file.size > maxMb * MB)
    return { text: tooLarge ?? text('File too large. Maximum size is {size}MB.'), vars: { size: maxMb } }
  return null
}

/** Why a typed address is no web address; null when it is one. */
export function webAddressFault(address: string): string | null {
  const url = parseUrl(address)
  if (!url) return text('Please enter a valid URL.')
  return isWebUrl(url) ? null : text('Please enter an HTTP or HTTPS URL.')
}

/** The length of a sound or a video in whole seconds; 0 for a stream without end. Only its metadata is loaded. */
export function probeMediaDuration(
  address: string,
  kind: 'audio' | 'video',
): Promise<{ seconds: number } | { failure: 'unloadable' | 'timeout' }> {
  const media = document.createElement(kind)
  return new Promise((resolve) => {
    const finish: typeof resolve = (outcome) => {
      clearTimeout(timer)
      resolve(outcome)
      media.removeAttribute('src')
      media.load()
    }
    const timer = setTimeout(() => finish({ failure: 'timeout' }), PROBE_TIMEOUT_MS)
    const seconds = () => (Number.isFinite(media.duration) ? Math.round(media.duration) : 0)
    media.addEventListener('loadedmetadata', () => finish({ seconds: seconds() }), { once: true })
    media.addEventListener('error', () => finish({ failure: 'unloadable' }), { once: true })
    media.preload = 'metadata'
    media.src = address
  })
}
