/*
 * Draws the picture area of a clip as layers in one relatively placed box, where later elements
 * paint over earlier ones. At the bottom lies an icon or a still from the clip, above it the
 * notice while the clip is cut, then the play layer, and last the badges, so these stay readable
 * over the rest. Everything is derived from the clip passed in. The component keeps no state, and
 * playing is left to the caller.
 */
import { Play, Scissors } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Spinner } from '@/components/ui/Spinner'
import { text, useTranslation } from '@/lib/language/translate'
import { formatPlaybackTime } from '@/lib/time/formats'
import { ClipPlatformIcon } from '../clipMarks'
import { CLIP_PLATFORMS, isBeingCut, type RepurposedClip } from '../clipRecord'
import './clipCover.css'

/**
 * Labels go through t only when the badge renders, since this constant is built once as the module
 * loads.
 */
const STATUS_MARKS = {
  pending: { label: text('Pending'), ink: 'text-warning' },
  processing: { label: text('Processing'), ink: 'text-highlight' },
  ready: { label: text('Ready'), ink: 'text-success' },
  failed: { label: text('Failed'), ink: 'text-destructive' },
}

/**
 * Without pointer-events-none a badge would swallow clicks and hovering meant for the play layer
 * beneath it.
 */
const CORNER_MARK = 'pointer-events-none absolute border-white/10 bg-black/75 text-white'
/** Past the lead-in before the first words. */
const COVER_FRAME_SECONDS = 2
/**
 * Shared by the picture, the cutting notice and the play button, so each covers the whole tile.
 */
const FILL = 'absolute inset-0 size-full object-cover'

/** A clip's picture with its state, length and format. Without a thumbnail it shows a frame of the clip. */
export function ClipCover({ clip, onPlay }: { clip: RepurposedClip; onPlay?: () => void }) {
  const t = useTranslation()
  const { status, thumbnail_url: thumbnail, file_url: file, duration_seconds: seconds, platform } = clip
  // The status must be a key of STATUS_MARKS, or this destructuring throws.
  const { label, ink } = STATUS_MARKS[status]
  // The "#t=" fragment of the video picks the still: a 60-second clip shows second 2, a 3-second
  // clip second 1.5. Halving keeps the position inside clips shorter than 4 seconds, and a length
  // of 0 gives the very start.
  return (
    <div className="dark relative grid aspect-video place-items-center bg-stage-tile text-white">
      {!isBeingCut(clip) && <Scissors aria-hidden className="size-7 text-white/30" />}
      {thumbnail && <img alt="" loading="lazy" src={thumbnail} className={FILL} />}
      {!thumbnail && file && (
        <video
          aria-hidden
          tabIndex={-1}
          muted
          playsInline
          preload="metadata"
          src={`${file}#t=${Math.min(COVER_FRAME_SECONDS, seconds / 2)}`}
          className={FILL}
        />
      )}
      {isBeingCut(clip) && (
        <div className={`${FILL} flex flex-col items-center justify-center gap-3 bg-black/45 text-sm`}>
          {status === 'pending' ? t('Queued to cut…') : t('Cutting your clip…')}
          <span className="h-1 w-32 overflow-hidden rounded-full bg-white/15">
            <span className="clip-sweep block h-full w-1/3 rounded-full bg-highlight" />
          </span>
        </div>
      )}
      {onPlay && (
        // The card's own "Play" serves the keyboard and screen readers.
        <button
          type="button"
          aria-hidden
          tabIndex={-1}
          className={`${FILL} grid place-items-center bg-black/30 opacity-0 transition-opacity hover:opacity-100`}
          onClick={onPlay}
        >
          <span className="grid size-12 place-items-center rounded-full bg-primary text-primary-foreground shadow-float">
            <Play className="ml-0.5 size-5 fill-current" />
          </span>
        </button>
      )}
      <Badge className={`${CORNER_MARK} top-2 right-2 ${ink}`}>
        {status === 'processing' && <Spinner />}
        {t(label)}
      </Badge>
      <Badge className={`${CORNER_MARK} bottom-2 left-2`}>
        <ClipPlatformIcon platform={platform} />
        <span className="sr-only">{t(CLIP_PLATFORMS[platform].name)}</span>
        {clip.aspect_ratio}
      </Badge>
      {seconds > 0 && (
        <Badge className={`${CORNER_MARK} right-2 bottom-2`}>{formatPlaybackTime(Math.round(seconds))}</Badge>
      )}
    </div>
  )
}
