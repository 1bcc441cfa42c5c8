import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/text'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { copyTextWithFallback } from '@/lib/platform/clipboard'
import { isNativeShellHost } from '@/lib/platform/hostKind'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { isPastExpiry } from '../record/recording'
import { recordingPath, type ShareUpdate } from '../record/recordingRequests'

export const NO_SHARE_LINK = text('Could not generate share link. Please try again.')

interface LinkParts {
  /** One part of a recording that has several. */
  partId?: string | null
  makePublicUrl?: (path: string) => string
}

/** The address that people are sent; null without a token. */
export function recordingShareUrl({
  token,
  partId,
  makePublicUrl = toPublicAppUrl,
}: LinkParts & { token?: string | null }): string | null {
  if (!token) return null
  const address = makePublicUrl(`/recording/${encodeURIComponent(token)}`)
  return partId ? `${address}?part=${encodeURIComponent(partId)}` : address
}

export const shareTokenFromResponse = (
  answer: AnyRecord | null | undefined,
  fallback: string | null = null,
): string | null => textOf(recordOf(answer?.recording).shareToken) || textOf(answer?.shareToken) || fallback

export const shareSettingsFromResponse = (answer: AnyRecord): AnyRecord =>
  recordOf(recordOf(answer.recording).shareSettings)

/** Opens a recording to everybody, also one that was for signed-in viewers, and returns its token. */
export async function publishRecordingShare({
  recordingId,
  existingToken = null,
}: {
  recordingId?: string | null
  existingToken?: string | null
}): Promise<string | null> {
  if (!recordingId) return existingToken
  const answer = await requestJson(recordingPath(recordingId, '/share'), {
    method: 'PUT',
    body: { isPublic: true, requiresAuth: false },
    fallbackText: text('Could not make this recording public.'),
  })
  if (isPastExpiry(shareSettingsFromResponse(answer).expiresAt))
    throw new Error(
      text(
        'This share link has expired. Clear or update its expiration in Recording Sharing settings first.',
      ),
    )
  const token = shareTokenFromResponse(answer, existingToken)
  if (!token) throw new Error(NO_SHARE_LINK)
  return token
}

/** The token that a recording has, else a new one. Who may watch stays as it is. */
export const ensureRecordingShareToken = async ({
  existingToken,
  updateShare,
}: {
  existingToken?: string | null
  updateShare: (update: ShareUpdate) => Promise<AnyRecord>
}): Promise<string | null> => existingToken || shareTokenFromResponse(await updateShare({}))

interface LinkRequest extends LinkParts {
  ensureToken: () => Promise<string | null>
}

interface CopyRequest extends LinkRequest {
  existingToken?: string | null
  isAlreadyActive?: boolean
  isCurrent?: () => boolean
  copyImpl?: (text: string) => Promise<boolean>
}

/**
 * Copies a recording's link and returns it; null when it is no longer wanted. When only the copy
 * fails, the error carries `published`, `shareUrl` and `shareToken`.
 */
export async function copyRecordingShareLink({
  ensureToken,
  existingToken,
  isAlreadyActive = false,
  isCurrent = () => true,
  copyImpl = copyTextWithFallback,
  ...link
}: CopyRequest): Promise<string | null> {
  const copy = (address: string) => copyImpl(address).catch(() => false)
  // Browsers allow a copy during the click, and often no longer after a request.
  const known = isAlreadyActive && isCurrent() ? recordingShareUrl({ ...link, token: existingToken }) : null
  const copied = known && (await copy(known)) ? known : null
  const shareToken = await ensureToken()
  if (!isCurrent()) return null
  const shareUrl = recordingShareUrl({ ...link, token: shareToken })
  if (!shareUrl) throw new Error(NO_SHARE_LINK)
  if (shareUrl === copied || (await copy(shareUrl))) return shareUrl
  const failure = new Error(text('Sharing is now active. Tap Copy again to copy your share link.'))
  throw Object.assign(failure, { published: true, shareUrl, shareToken })
}

/**
 * Opens a recording's public page. In a browser the window is opened before anything is awaited, or blockers would stop
 * it. The apps refuse a blank window, and hand the finished address to the system's browser.
 */
export async function openRecordingShareWindow({
  ensureToken,
  openWindow = (address, target) => window.open(address, target),
  ...link
}: LinkRequest & { openWindow?: (address: string, target: string) => Window | null }): Promise<string> {
  async function findAddress(): Promise<string> {
    const address = recordingShareUrl({ ...link, token: await ensureToken() })
    if (!address) throw new Error(NO_SHARE_LINK)
    return address
  }
  if (isNativeShellHost()) {
    const address = await findAddress()
    if (!openLinkInNewWindow(address)) throw new Error(text('Could not open link.'))
    return address
  }
  const opened = openWindow('about:blank', '_blank')
  if (!opened) throw new Error(text('Your browser blocked the recording window. Allow popups and try again.'))
  try {
    const address = await findAddress()
    opened.location.replace(address)
    return address
  } catch (error) {
    opened.close()
    throw error
  }
}
