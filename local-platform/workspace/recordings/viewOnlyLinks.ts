import { text } from '@/lib/language/text'
import { digestOf, newSecret } from '../../ground/oneTimeSecrets'
import { within } from '../../ground/storage/conditions'
import { recordKind } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { notify } from '../notifications/notificationsFamily'
import { RECORDINGS, type StoredRecording } from './recordingRecords'

/**
 * An additional link to a recording, made by staff. It expires by itself and doesn't change the
 * owner's settings.
 */
interface ViewOnlyLink {
  recordingId: string
  tokenDigest: string
  expiresAt: string
}

const LINKS = recordKind<ViewOnlyLink>('view-only-link', ['tokenDigest', 'recordingId', 'expiresAt'])

const LIFE_MS = 7 * 86_400_000

/** Creates a link for staff to share, notifies the recording's owner, and returns its token. */
export function makeViewOnlyLink(platform: Platform, { id, ownerId }: StoredRecording, endsBy = Infinity) {
  const { records, clock } = platform
  const token = newSecret()
  records.of(LINKS).removeWhere({ expiresAt: within({ before: clock.isoNow() }) })
  records.of(LINKS).create({
    ownerId,
    recordingId: id,
    tokenDigest: digestOf(token),
    expiresAt: new Date(Math.min(endsBy, clock.now() + LIFE_MS)).toISOString(),
  })
  notify(platform, ownerId ?? '', {
    type: 'recording_link',
    title: text('Support has made a link to your recording'),
    message: text(
      'Whoever has the link can watch it for up to seven days, and save nothing. The link ends at once when you save the sharing settings.',
    ),
    actionUrl: `/Dashboard/recordings/${id}`,
  })
  return token
}

/** The recording that such a link opens now, with the settings that hold for its watchers. */
export function findByViewOnlyLink(platform: Platform, match: { id: string } | { token: string }) {
  const { records, clock } = platform
  const link = records.of(LINKS).find('id' in match ? match : { tokenDigest: digestOf(match.token) })
  const recording = link && records.of(RECORDINGS).get(link.recordingId)
  if (!recording || Date.parse(link.expiresAt) <= clock.now()) return null
  const { expiresAt } = link
  const share = { isPublic: true, requiresAuth: false, allowDownload: false, expiresAt }
  return { linkId: link.id, recording: { ...recording, share } }
}

/** Whether somebody can open the recording by such a link, whatever its owner has set. */
export const hasViewOnlyLink = ({ records, clock }: Platform, recordingId: string): boolean =>
  records.of(LINKS).count({ recordingId, expiresAt: within({ from: clock.isoNow() }) }) > 0

export const endViewOnlyLinks = ({ records }: Platform, recordingId: string) =>
  records.of(LINKS).removeWhere({ recordingId })
