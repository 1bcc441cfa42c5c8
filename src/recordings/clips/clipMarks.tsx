import { Film, Music2 } from 'lucide-react'
import type { ClipPlatformId } from '@protocol/clips'
import { StreamPlatformIcon } from '@/components/streaming/StreamPlatformIcon'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { CLIP_PLATFORMS } from './clipRecord'

/** A platform's sign in its color. */
export function ClipPlatformIcon({ platform }: { platform: ClipPlatformId }) {
  if (platform === 'custom') return <Film aria-hidden className="size-4 shrink-0 text-highlight" />
  if (platform === 'tiktok') return <Music2 aria-hidden className="size-4 shrink-0" color="#14b8c4" />
  if (platform !== 'instagram')
    return <StreamPlatformIcon platform={platform === 'twitter' ? 'x' : platform} />
  return (
    <svg
      aria-hidden
      viewBox="0 0 24 24"
      className="size-4 shrink-0"
      fill="none"
      stroke="#e4405f"
      strokeWidth={2.2}
    >
      <rect x="3" y="3" width="18" height="18" rx="5" />
      <circle cx="12" cy="12" r="4" />
      <path d="M17.3 6.7h.01" strokeLinecap="round" />
    </svg>
  )
}

/** A platform's sign and name. */
export function PlatformName({ platform }: { platform: ClipPlatformId }) {
  const t = useTranslation()
  return (
    <span className="flex items-center gap-2">
      <ClipPlatformIcon platform={platform} />
      {t(CLIP_PLATFORMS[platform].name)}
    </span>
  )
}

/** The first tags, and the number of the others. */
export function TagChips({
  tags,
  most,
  prefix = '',
}: {
  tags: readonly string[]
  most: number
  prefix?: string
}) {
  return (
    <span className="flex flex-wrap gap-1 empty:hidden">
      {tags.slice(0, most).map((tag, index) => (
        <Badge key={index} variant="secondary">
          {prefix + tag}
        </Badge>
      ))}
      {tags.length > most && <Badge variant="outline">+{tags.length - most}</Badge>}
    </span>
  )
}

/** Stands wherever an aspect ratio is chosen, also by a platform: a cut copies the picture and does not crop it. */
export function UncroppedNote() {
  const t = useTranslation()
  return (
    <p className="text-xs text-muted-foreground">
      {t('The video is not cropped: it keeps the shape of the recording.')}
    </p>
  )
}
