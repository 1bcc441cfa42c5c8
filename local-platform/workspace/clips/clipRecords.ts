import type { AnyRecord } from '@protocol/fields'
import { recordKind, type Stored } from '../../ground/storage/records'

/** A stretch of a recording. Once it is cut it has a file of its own, and outlives the recording. */
export interface Clip {
  recordingId: string
  /** The room of the recording. Colleagues who work in some rooms only see the clips of those. */
  roomId: string
  folderId: string | null
  title: string
  description: string
  startTimeSeconds: number
  endTimeSeconds: number
  platform: string
  aspectRatio: string
  tags: string[]
  metadata: AnyRecord
  status: 'pending' | 'processing' | 'ready' | 'failed'
  /** Grows whenever the clip must be cut again. The result of an earlier cut is then ignored. */
  version: number
  /** The guarded file in the file store, kept until another one replaces it. Pages never learn its key. */
  fileKey?: string
  errorMessage?: string
}

export type StoredClip = Stored<Clip>

export const CLIPS = recordKind<Clip>('clip', ['folderId', 'status'])

export const PERMISSION_TYPES = ['public', 'password_protected', 'private'] as const

/** A public link to a clip. It is switched off, never deleted, and never switched on again. */
export interface ClipLink {
  clipId: string
  shareToken: string
  permissionType: (typeof PERMISSION_TYPES)[number]
  passwordHash?: string
  expiresAt: string | null
  maxViews: number | null
  viewCount: number
  allowDownload: boolean
  requireEmail: boolean
  isActive: boolean
  /** Earlier versions did not keep it. */
  createdBy?: string
  sharedToPlatforms: string[]
}

export type StoredClipLink = Stored<ClipLink>

export const CLIP_LINKS = recordKind<ClipLink>('clip-link', ['clipId', 'shareToken'])

/** What somebody has watched through a link in a day. */
export interface ClipView {
  clipId: string
  linkId: string
  /** A digest that identifies the viewer. */
  viewer: string
  email?: string
  device: 'desktop' | 'mobile' | 'tablet'
  viewedAt: string
  watchedSeconds: number
  /** The furthest point that was played, in percent of the clip. */
  completion: number
  replays: number
}

export const CLIP_VIEWS = recordKind<ClipView>('clip-view', ['clipId', ['linkId', 'viewer']])

/**
 * The video that people get. None while the clip is cut again, because the new cut may leave out
 * something that nobody should see any more.
 */
export const videoKeyOf = ({ status, fileKey }: Clip): string | undefined =>
  status === 'ready' || status === 'failed' ? fileKey : undefined

export const lengthOf = (clip: Pick<Clip, 'startTimeSeconds' | 'endTimeSeconds'>): number =>
  clip.endTimeSeconds - clip.startTimeSeconds
