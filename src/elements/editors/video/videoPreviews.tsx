// oxlint-disable jsx-a11y/media-has-caption -- a host's own file comes without a track of captions
import { Pause, Play } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { buildVideoEmbedUrl, EMBEDDED_PLAYER_FEATURES } from '@/lib/links/embeddedVideo'
import { safeLink } from '@/lib/safety/safeLink'
import type { VideoPayload } from '../../records/media/video'
import { durationChip } from '../clips/clipParts'
import { useClipPreview } from '../clips/useClipPreview'

/**
 * Shared by both players below for videos that a hosting service plays in its own frame. The
 * caller supplies the size through className, and the title gives the frame a name for screen
 * readers.
 */
function HostedPlayer({ src, title, className }: { src: string; title: string; className: string }) {
  return (
    <iframe src={src} title={title} allow={EMBEDDED_PLAYER_FEATURES} allowFullScreen className={className} />
  )
}

/** The chosen video in its card, with one button to watch it. */
export function VideoSourcePlayer({ video }: { video: VideoPayload }) {
  const t = useTranslation()
  // Called before the early return for hosted videos because React needs the same hooks in the
  // same order on each render. Its result goes unused when a hosted player is shown.
  const { isPlaying, toggle, media } = useClipPreview<HTMLVideoElement>(video.file_url)
  const embedSrc = buildVideoEmbedUrl(video.file_url)
  // A hosted frame brings its own controls, so the round play button and the duration badge are
  // drawn only for a direct file.
  if (embedSrc)
    return <HostedPlayer src={embedSrc} title={t('Video preview')} className="h-48 w-full bg-black" />
  // The icon, the button's label and the click handler all follow the same playing state. The
  // duration badge is left out while the duration is zero.
  const Icon = isPlaying ? Pause : Play
  return (
    <div className="relative bg-black text-white">
      <video {...media} playsInline className="h-48 w-full object-contain" />
      <button
        type="button"
        aria-label={isPlaying ? t('Pause video') : t('Play video')}
        className="focus-ring absolute inset-0 m-auto grid size-12 place-items-center rounded-full bg-black/60 ring-1 ring-white/25 transition-colors hover:bg-primary"
        onClick={toggle}
      >
        <Icon aria-hidden className="size-5 fill-current" />
      </button>
      {video.duration > 0 && (
        <span className="absolute right-2 bottom-2 rounded-md bg-black/70 px-1.5 py-0.5 text-xs tabular-nums">
          {durationChip(video.duration)}
        </span>
      )}
    </div>
  )
}

/** The chosen video with the controls of the browser or of its hosting service. */
export function VideoPreviewPlayer({ video }: { video: VideoPayload }) {
  const t = useTranslation()
  const title = video.name || t('Video preview')
  // Asked first because a hosting service's link leads to its player, not to a media file that a
  // video element could load.
  const embedSrc = buildVideoEmbedUrl(video.file_url)
  // One set of classes for both players, so the preview keeps its shape when the source changes
  // between a link and a file.
  const look = 'aspect-video max-h-70 w-full rounded-lg bg-black'
  if (embedSrc) return <HostedPlayer src={embedSrc} title={title} className={look} />
  // The address passes through safeLink before it reaches the element. When that returns null, src
  // becomes undefined and React omits the attribute, leaving an empty player. Asking for metadata
  // only hints that the browser need not fetch the whole video up front.
  return (
    <video
      src={safeLink(video.file_url) ?? undefined}
      aria-label={title}
      controls
      playsInline
      preload="metadata"
      className={look}
    />
  )
}
