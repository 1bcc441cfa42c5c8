import { textOf } from '@protocol/fields'
import { ApiError, isFinalRefusal } from '@/lib/api/ApiError'
import { requestJson, requestReply } from '@/lib/api/requestJson'
import { translate } from '@/lib/language/translate'
import { isSameOriginUrl } from '@/lib/links/isSameOriginUrl'
import { isNativeApp } from '@/lib/platform/device'
import { saveRemoteFile } from '@/lib/platform/saveFiles'
import { API_BASE_URL } from '@/lib/settings/appParams'
import { toast } from '@/lib/toasts/toast'
import { recordingPath } from '../record/recordingRequests'

/** "opened": the file was handed to a new tab, where the user saves it. "cancelled": the phone's dialog was dismissed. */
type DownloadOutcome = 'downloaded' | 'opened' | 'cancelled' | 'unavailable'

/** A hidden frame has handed its download to the browser by then. */
const FRAME_LIFE_MS = 60_000

/** Has the browser save what the API sends as an attachment. The page is never navigated: an error would replace it. */
export function startDownload(address: string, fileName = ''): void {
  const url = new URL(address, window.location.href)
  if (isSameOriginUrl(url)) {
    const link = Object.assign(document.createElement('a'), { href: url.href, download: fileName })
    document.body.appendChild(link).click()
    link.remove()
    return
  }
  const frame = Object.assign(document.createElement('iframe'), { hidden: true, src: url.href })
  document.body.append(frame)
  setTimeout(() => frame.remove(), FRAME_LIFE_MS)
}

async function saveOnPhone(address: string, fileName: string): Promise<DownloadOutcome> {
  try {
    const { location } = await saveRemoteFile(address, fileName)
    if (location === 'cancelled') return 'cancelled'
    return location === 'browser' ? 'opened' : 'downloaded'
  } catch {
    return 'unavailable'
  }
}

/** Saves a video by its own address: one of the page's origin as a file, any other in a new tab. */
export async function saveVideoAddress(address: string, fileName: string): Promise<DownloadOutcome> {
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) return 'unavailable'
  if (isNativeApp()) return saveOnPhone(address, fileName)
  if (!isSameOriginUrl(new URL(address))) {
    window.open(address, '_blank', 'noopener,noreferrer')
    return 'opened'
  }
  startDownload(address, fileName)
  return 'downloaded'
}

export interface TokenDownload {
  /** The API's path of a recording or clip; `download-token` and `download` lie below it. */
  path: string | null
  /** Used if no token could be had, unless the server has refused one. */
  directUrl?: string
  version?: 'original'
  /** For the phone and the direct address; otherwise the server names the file. */
  fileName: string
}

/** Downloads a recording or clip with a token that works once. Never rejects. */
export async function downloadWithToken({
  path,
  directUrl = '',
  version,
  fileName,
}: TokenDownload): Promise<DownloadOutcome> {
  const query = version ? `version=${version}` : ''
  try {
    const token = path && textOf((await requestJson(`${path}/download-token${query && `?${query}`}`)).token)
    if (token) {
      const address = `${API_BASE_URL}${path}/download?dt=${encodeURIComponent(token)}${query && `&${query}`}`
      if (isNativeApp()) return await saveOnPhone(address, fileName)
      startDownload(address)
      return 'downloaded'
    }
  } catch (error) {
    if (isFinalRefusal(error)) return 'unavailable'
  }
  return version ? 'unavailable' : saveVideoAddress(directUrl, fileName)
}

/** Downloads a recording's file, or its "original" without overlays. Never rejects. */
export const downloadRecordingFile = ({
  recordingId,
  directUrl,
  version,
}: Pick<TokenDownload, 'directUrl' | 'version'> & { recordingId?: string }): Promise<DownloadOutcome> =>
  downloadWithToken({
    path: recordingId ? recordingPath(recordingId) : null,
    directUrl,
    version,
    fileName: `recording-${recordingId || 'video'}${version ? '-original' : ''}.mp4`,
  })

/** Tells the user how a download went. */
export function showDownloadOutcome(outcome: DownloadOutcome): void {
  if (outcome === 'downloaded') toast.success(translate('Download started'))
  if (outcome === 'opened') toast.info(translate('Opened in a new tab: use your browser to save the video'))
  if (outcome === 'unavailable') toast.error(translate('Download is not available for this recording yet'))
}

/** The size of a recording's "original" file in bytes; rejects when it cannot be read. */
export async function fetchRecordingFileSize({
  recordingId,
  signal,
}: {
  recordingId: string
  signal?: AbortSignal
}): Promise<number> {
  const path = recordingPath(recordingId, '/download?version=original')
  const { status, headers } = await requestReply(path, { method: 'HEAD', signal })
  const size = Number(headers.get('Content-Length'))
  if (status < 300 && Number.isSafeInteger(size) && size > 0) return size
  throw new ApiError('Recording size is unavailable', { status, path, method: 'HEAD' })
}
