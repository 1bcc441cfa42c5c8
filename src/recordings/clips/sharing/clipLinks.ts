/*
 * Holds the rules for a clip's share links and the requests that read, create, revoke and confirm
 * them. Server records come in through fetchActiveLinks, and readLink turns them into the ClipLink
 * shape that the interface uses; a LinkForm goes the other way through createClipLink. Notes about
 * shares run through one queue for the whole module, because each of them reads a list and writes
 * it back longer.
 */
import { Globe, Lock, Mail } from 'lucide-react'
import type { ShareNetwork } from '@protocol/clips'
import {
  type AnyRecord,
  choiceOf,
  firstField,
  idText,
  listOf,
  numberOf,
  recordOf,
  textOf,
} from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { text, translate } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { logger } from '@/lib/logging/logger'
import { timeOf } from '../../record/playbackState'

/**
 * The keys are the values sent to the server as permission_type, so renaming one changes the
 * request. Their order here is the order of the choices in the form.
 */
export const CLIP_ACCESS_LEVELS = {
  public: { Icon: Globe, word: text('Public'), choice: text('Public - Anyone with link') },
  password_protected: { Icon: Lock, word: text('Password Protected'), choice: text('Password Protected') },
  private: { Icon: Mail, word: text('Private'), choice: text('Private - Email required') },
}

export type AccessLevel = keyof typeof CLIP_ACCESS_LEVELS

/**
 * Object.keys is typed as plain strings, hence the cast.
 */
export const ACCESS_LEVEL_IDS = Object.keys(CLIP_ACCESS_LEVELS) as AccessLevel[]

/**
 * First part of the query key for each clip's list; invalidating it alone reaches all of those
 * lists.
 */
export const SHARED_CLIPS_KEY = ['sharedClips'] as const

/** A link to a clip that is switched on. */
export interface ClipLink {
  id: string
  /** Empty until the server has given a token. */
  address: string
  level: AccessLevel
  expiresAtMs: number | null
  viewCount: number
  /** 0 for no limit. */
  maxViews: number
  /** Of those who were asked for their address before they watched. */
  viewerEmails: string[]
  /** The clip shows a patient's visit: somebody who may share it must first confirm the link. */
  needsConfirmation: boolean
}

/**
 * An empty token gives an empty address, not a link to a page without a token. The token is
 * encoded because a character such as "/" would otherwise split the path: "a/b" becomes "a%2Fb".
 */
function readLink(record: AnyRecord): ClipLink {
  const token = textOf(firstField(record, 'share_token', 'shareToken'))
  return {
    id: idText(record.id),
    address: token && toPublicAppUrl(`/shared/clip/${encodeURIComponent(token)}`),
    level: choiceOf(record.permission_type, ACCESS_LEVEL_IDS, 'public'),
    expiresAtMs: timeOf(record.expires_at),
    viewCount: numberOf(record.view_count),
    maxViews: numberOf(record.max_views),
    viewerEmails: listOf(recordOf(record.metadata).viewer_emails).map(textOf).filter(Boolean),
    needsConfirmation: record.needs_confirmation === true,
  }
}

/**
 * Checks clip and active flag again on what the server returned, under both spellings of the field
 * names. Only an explicit false drops a record, so one that lacks the flag is kept.
 */
async function fetchActiveLinks(clipId: string): Promise<AnyRecord[]> {
  const records = await apiClient.entities.SharedClip.filter({ clip_id: clipId, is_active: true })
  return records.filter(
    (record) =>
      idText(firstField(record, 'clip_id', 'clipId')) === clipId &&
      firstField(record, 'is_active', 'isActive') !== false,
  )
}

export const listClipLinks = async (clipId: string): Promise<ClipLink[]> =>
  (await fetchActiveLinks(clipId)).map(readLink)

export interface LinkForm {
  level: AccessLevel
  password: string
  /** "YYYY-MM-DDTHH:MM" on the local clock, or empty. */
  expiry: string
  maxViews: string
  allowDownload: boolean
  requireEmail: boolean
}

export const NEW_LINK_FORM: LinkForm = {
  level: 'public',
  password: '',
  expiry: '',
  maxViews: '',
  allowDownload: true,
  requireEmail: false,
}

/**
 * Optional fields are left out when empty, since spreading false or an empty string adds nothing.
 * A maxViews of "5" is sent as the number 5. An expiry has no time zone, so Date reads it as local
 * time: "2030-03-01T09:30" at UTC+1 is sent as 08:30 UTC.
 */
export async function createClipLink(clipId: string, form: LinkForm): Promise<void> {
  const hasPassword = form.level === 'password_protected'
  if (!clipId) throw new Error(text('Select a clip before creating a share link'))
  if (hasPassword && !form.password) throw new Error(text('Please set a password'))
  await apiClient.entities.SharedClip.create({
    clip_id: clipId,
    permission_type: form.level,
    ...(hasPassword && { password: form.password }),
    ...(form.expiry && { expires_at: new Date(form.expiry).toISOString() }),
    ...(form.maxViews && { max_views: parseInt(form.maxViews, 10) }),
    allow_download: form.allowDownload,
    require_email: form.requireEmail,
    is_active: true,
    metadata: { viewer_emails: [], shared_to_platforms: [] },
  })
}

/**
 * Clears the active flag and deletes nothing; the link then drops out of fetchActiveLinks on the
 * next read.
 */
export const revokeClipLink = (id: string) => apiClient.entities.SharedClip.update(id, { is_active: false })

export const confirmClipLink = (id: string) => apiClient.entities.SharedClip.update(id, { is_active: true })

/**
 * End of the queue of share notes, shared by all cards. It never rejects, because each note
 * catches its own error.
 */
let lastRecord = Promise.resolve()

/** Notes that a link went to a network. One note after the other, each on top of the server's newest list. */
export function recordShare(clipId: string, linkId: string, network: ShareNetwork): Promise<void> {
  // Reads the list only when its turn comes. If Facebook and Twitter are clicked quickly, the
  // second note finds ["facebook"] and writes both; run side by side, both could read an empty
  // list and the later write would lose the first.
  async function append() {
    const link = (await fetchActiveLinks(clipId)).find(({ id }) => id === linkId)
    const before = listOf(recordOf(link?.metadata).shared_to_platforms)
    await apiClient.entities.SharedClip.update(linkId, {
      metadata: { shared_to_platforms: [...before, network] },
    })
  }
  // The catch stands after the append, so a failed note is logged and the next one still runs.
  // Callers cannot learn of the failure from the promise.
  lastRecord = lastRecord
    .then(append)
    .catch((error: unknown) => logger.error('Failed to record share platform:', error))
  return lastRecord
}

/** The network's own page for sharing an address. Instagram has none. */
export function sharePageOf(
  network: Exclude<ShareNetwork, 'instagram'>,
  address: string,
  title: string,
): string {
  // Both parts are encoded, or an "&" in a title would begin a new parameter. Only the Twitter
  // address carries the words.
  const url = encodeURIComponent(address)
  const words = encodeURIComponent(translate('Check out this clip: {title}', { title }))
  return {
    facebook: `https://www.facebook.com/sharer/sharer.php?u=${url}`,
    twitter: `https://twitter.com/intent/tweet?url=${url}&text=${words}`,
    linkedin: `https://www.linkedin.com/sharing/share-offsite/?url=${url}`,
  }[network]
}
