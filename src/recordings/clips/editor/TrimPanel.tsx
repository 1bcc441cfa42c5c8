/*
 * Shows a recording's video with a timeline and two exact times, by which the start and end of a
 * clip are set. The trim belongs to the caller: edits compute a new ClipRange and send it through
 * onChange, while the length read from the video goes through onMeasure. usePreview holds the
 * playhead and the play state, which the picture and the timeline share. Dragging and typing both
 * pass through move, which either seeks or changes one point; the Playhead buttons take the
 * video's current time instead.
 */
import { Crosshair, Pause, Play } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { clamp } from '@/lib/numbers'
import { formatMinuteClock } from '@/lib/time/formats'
import { ClipTimeInput } from './ClipTimeInput'
import { ClipTrimTimeline } from './ClipTrimTimeline'
import {
  endingAt,
  startingAt,
  type ClipRange,
  type TrimGrip,
  withEnd,
  withMediaDuration,
  withStart,
} from './trim'

/**
 * The take functions differ from typing or dragging a point: they let the opposite point give way.
 * With a trim of 10 to 20 in a 60 second video, typing 30 as the start stops just short of 20,
 * whereas the button at 30 sets the start to 30 and pushes the end to the minimum clip length
 * after it.
 */
const POINTS = [
  {
    point: 'start',
    label: text('Start{#when}'),
    name: text('Clip start time'),
    ink: 'text-success',
    take: startingAt,
  },
  {
    point: 'end',
    label: text('End{#when}'),
    name: text('Clip end time'),
    ink: 'text-destructive',
    take: endingAt,
  },
] as const

interface TrimProps {
  trim: ClipRange
  onChange: (trim: ClipRange) => void
  /** Called when the video's length is known. This doesn't count as an edit. */
  onMeasure: (trim: ClipRange) => void
}

/** The preview's video. Its playback stays between the two points. */
function usePreview({ trim, onMeasure }: Omit<TrimProps, 'onChange'>) {
  const video = useRef<HTMLVideoElement | null>(null)
  // A copy of the video's time for rendering. It also serves as the playhead when there is no
  // video element.
  const [position, setPosition] = useState(0)
  const [isPlaying, setIsPlaying] = useState(false)
  // The function must stay the same between renders. React would otherwise run the cleanup and
  // attach again on each render, and the cleanup pauses the video.
  const attach = useCallback((element: HTMLVideoElement) => {
    video.current = element
    return () => {
      video.current = null
      element.pause()
      // A video that was removed from the page goes on loading while it has a source.
      queueMicrotask(() => {
        // The cleanup runs before React takes the element off the page, so the check waits for a
        // microtask. An element that is still on the page by then keeps its source.
        if (element.isConnected) return
        element.removeAttribute('src')
        // Removing the attribute alone does not end the current download; load makes the element
        // let go of it.
        element.load()
      })
    }
  }, [])

  // Keeps the playhead within the recording, not within the trim, so that a new start or end can
  // be looked for outside the present one. The position is set at once, and also without a video,
  // so the timeline follows in either case.
  function seek(wish: number) {
    const seconds = clamp(wish, 0, trim.duration)
    if (video.current) video.current.currentTime = seconds
    setPosition(seconds)
  }

  function followVideo({ currentTarget: element }: { currentTarget: HTMLVideoElement }) {
    // The end of the trim stops only a playing video; a paused one may stand beyond it. With a
    // trim of 10 to 20, a time update at 20.1 pauses and returns to 10. Such updates come only a
    // few times a second, so playback can run slightly past the end.
    if (!isPlaying || element.currentTime < trim.end) return setPosition(element.currentTime)
    element.pause()
    seek(trim.start)
  }

  return {
    position,
    isPlaying,
    seek,
    // The state lags behind between two time updates, so a point set during playback reads the
    // element itself.
    exactPosition: () => video.current?.currentTime ?? position,
    togglePlay() {
      if (isPlaying) return video.current?.pause()
      // From the end point onwards, playback would be stopped again by the next time update, so it
      // restarts at the start point.
      if (position >= trim.end) seek(trim.start)
      // The play promise rejects when the browser refuses or a pause comes first. Nothing needs
      // undoing then, since isPlaying changes on the video's own events.
      void video.current?.play().catch(() => {})
    },
    videoProps: {
      ref: attach,
      // Following the events rather than the click keeps the button right when followVideo pauses
      // the video or the file ends.
      onPlay: () => setIsPlaying(true),
      onPause: () => setIsPlaying(false),
      onTimeUpdate: followVideo,
      // Fits the trim to the real length: a trim of 0 to 60 on a video of 45 seconds becomes 0 to
      // 45. An infinite or missing length leaves the trim as it was.
      onLoadedMetadata: ({ currentTarget }: { currentTarget: HTMLVideoElement }) =>
        onMeasure(withMediaDuration(trim, currentTarget.duration)),
    },
  }
}

function Preview({
  src,
  onFailure,
  duration,
  preview,
}: {
  src: string
  /**
   * The panel answers by switching to its newest src. If that is the same address, the state
   * doesn't change and nothing reloads, so a broken file causes no loop.
   */
  onFailure: () => void
  duration: number
  preview: ReturnType<typeof usePreview>
}) {
  const t = useTranslation()
  const { isPlaying, togglePlay, position, videoProps } = preview
  if (!src) {
    return (
      <p className="grid aspect-video place-items-center rounded-xl border bg-muted p-8 text-center text-sm text-balance text-muted-foreground">
        {t(
          "The recording's video isn't available, so the clip can't be cut again. You can still change its words.",
        )}
      </p>
    )
  }
  const Sign = isPlaying ? Pause : Play
  return (
    <div className="relative aspect-video overflow-hidden rounded-xl border bg-black">
      {/* oxlint-disable-next-line jsx-a11y/media-has-caption -- a preview for setting two points */}
      <video
        {...videoProps}
        src={src}
        preload="metadata"
        playsInline
        className="size-full"
        onClick={togglePlay}
        onError={onFailure}
      />
      <div className="absolute bottom-3 left-3 flex items-center gap-2.5 rounded-full bg-black/70 p-1 pr-3.5 text-xs text-white tabular-nums">
        <Button
          size="icon"
          className="rounded-full"
          aria-label={isPlaying ? t('Pause video') : t('Play video')}
          onClick={togglePlay}
        >
          <Sign aria-hidden className="fill-current" />
        </Button>
        {formatMinuteClock(position)} / {formatMinuteClock(duration)}
      </div>
    </div>
  )
}

/** The picture, the timeline and the two exact times. */
export function TrimPanel({ src, trim, onChange, onMeasure }: TrimProps & { src: string }) {
  const t = useTranslation()
  // Reloaded lists bring the same file with a new signature. It is used once the earlier one has expired.
  const [usedSrc, setUsedSrc] = useState(src)
  const preview = usePreview({ trim, onMeasure })

  // Moving the playhead is no edit and stays inside the preview. The other two grips change one
  // point and are held back by the opposite one.
  function move(grip: TrimGrip, seconds: number) {
    if (grip === 'playhead') preview.seek(seconds)
    else onChange((grip === 'start' ? withStart : withEnd)(trim, seconds))
  }

  return (
    <div className="flex min-w-0 flex-col gap-4">
      <Preview
        src={usedSrc || src}
        onFailure={() => setUsedSrc(src)}
        duration={trim.duration}
        preview={preview}
      />
      <ClipTrimTimeline trim={trim} position={preview.position} onMove={move} />
      <div className="flex flex-wrap items-end gap-x-5 gap-y-3">
        {POINTS.map(({ point, label, name, ink, take }) => (
          <fieldset key={point} className="flex gap-1">
            <legend className="mb-1.5 text-xs text-muted-foreground">{t(label)}</legend>
            <ClipTimeInput
              aria-label={t(name)}
              className={ink}
              value={trim[point]}
              onCommit={(seconds) => move(point, seconds)}
            />
            <Button
              variant="ghost"
              className="px-2 text-xs"
              onClick={() => onChange(take(trim, preview.exactPosition()))}
            >
              <Crosshair aria-hidden className="max-sm:hidden" />
              {t('Playhead')}
            </Button>
          </fieldset>
        ))}
        <p className="flex items-baseline gap-x-2 text-xs text-muted-foreground sm:ml-auto sm:flex-col sm:items-end">
          {t('Clip length')}
          <output className="text-2xl/9 font-semibold text-foreground tabular-nums sm:mt-1.5">
            {formatMinuteClock(trim.end - trim.start)}
          </output>
        </p>
      </div>
    </div>
  )
}
