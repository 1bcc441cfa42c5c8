/** What a clip may be made for. */
export const CLIP_PLATFORM_IDS = [
  'youtube',
  'instagram',
  'tiktok',
  'linkedin',
  'twitter',
  'facebook',
  'custom',
] as const

export const CLIP_RATIO_IDS = ['16:9', '9:16', '1:1', '4:5'] as const

/** The networks to which a clip's link can be handed. */
export const SHARE_NETWORKS = ['facebook', 'twitter', 'linkedin', 'instagram'] as const

export type ClipPlatformId = (typeof CLIP_PLATFORM_IDS)[number]
export type ClipRatio = (typeof CLIP_RATIO_IDS)[number]
export type ShareNetwork = (typeof SHARE_NETWORKS)[number]

export const MIN_CLIP_SECONDS = 1
export const MAX_CLIP_SECONDS = 1800
