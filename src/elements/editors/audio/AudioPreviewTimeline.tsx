// oxlint-disable jsx-a11y/media-has-caption -- a host's own file comes without a track of captions
import { Pause, Play, Volume2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMinuteClock } from '@/lib/time/formats'
import type { AudioPayload } from '../../records/media/audio'
import { useClipPreview } from '../clips/useClipPreview'

const BAR_COUNT = 48

/** The bars are a decoration: the same for the same file, and no picture of its sound. */
function barHeights({ file_url, duration }: AudioPayload): number[] {
  const seed = file_url.length + duration
  return Array.from(
    { length: BAR_COUNT },
    (_, index) => 20 + 80 * Math.abs(Math.sin(index * 0.9 + seed) * Math.cos(index * 0.23 + seed)),
  )
}

/** A row of bars that turn green as a sound plays; `played` runs from 0 to 1. */
export function TimelineBars({
  audio,
  played,
  className,
}: {
  audio: AudioPayload
  played: number
  className: string
}) {
  return (
    <div aria-hidden className={cn('flex items-center gap-0.5', className)}>
      {barHeights(audio).map((height, index) => (
        <span
          key={index}
          className={cn(
            'flex-1 rounded-full',
            index < played * BAR_COUNT ? 'bg-stage-success' : 'bg-control/50',
          )}
          style={{ height: `${height}%` }}
        />
      ))}
    </div>
  )
}

/** Lets the person who edits a sound listen to it. The large form also shows the chosen volume. */
export function AudioPreviewTimeline({ audio, isLarge = false }: { audio: AudioPayload; isLarge?: boolean }) {
  const t = useTranslation()
  const { isPlaying, currentTime, toggle, media } = useClipPreview<HTMLAudioElement>(audio.file_url)
  const played = audio.duration > 0 ? currentTime / audio.duration : 0
  const Icon = isPlaying ? Pause : Play
  return (
    <div className={cn('flex items-center gap-4', isLarge ? 'flex-col' : 'p-3')}>
      <audio {...media} />
      <Button
        type="button"
        size="icon"
        aria-label={isPlaying ? t('Pause') : t('Play')}
        className={cn('rounded-full', isLarge ? 'size-16' : 'size-11')}
        onClick={toggle}
      >
        <Icon aria-hidden className={cn('fill-current', isLarge ? 'size-6' : 'size-4')} />
      </Button>
      <div className="w-full min-w-0">
        <TimelineBars audio={audio} played={played} className={isLarge ? 'h-20' : 'h-9'} />
        <div className="mt-1.5 flex justify-between text-xs text-muted-foreground tabular-nums">
          <span>{formatMinuteClock(currentTime)}</span>
          {isLarge && (
            <span className="flex items-center gap-1">
              <Volume2 aria-label={t('Volume')} className="size-3.5" />
              {audio.playback.volume}%
            </span>
          )}
          <span>{formatMinuteClock(audio.duration)}</span>
        </div>
      </div>
    </div>
  )
}
