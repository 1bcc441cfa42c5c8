/*
 * Draws the controls for a stage sound and keeps no state of its own. Values come in as props, and
 * each press goes out through a callback. With SharedAudio behind it, a press changes the media
 * element or the view there, and the bar shows the result once the view has changed.
 */
import { MicVocal, Music, Pause, Play, Repeat, SkipBack, Square } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { AudioPayload } from '../../records/media/audio'
import { BarButton, VolumeControl } from '../playback/barControls'
import { ScrubBar } from '../playback/ScrubBar'
import { AUDIO_GESTURE_IGNORE_MARK } from '../playback/watchNextUserGesture'
import type { AudioView } from './SharedAudio'

/**
 * The duration need not be the file's: HostBar passes the sound's end_at when it is set. A file of
 * 200 seconds with an end at 90 gets a scrub bar of 90.
 */
interface StageAudioPlaybackBarProps extends Pick<
  AudioView,
  'isPlaying' | 'currentTime' | 'duration' | 'volume' | 'isMuted' | 'isLooping'
> {
  audio: AudioPayload
  /** Without stop, restart and loop. */
  compact?: boolean
  /**
   * The main button calls this or onPause, depending on isPlaying. That value follows the
   * element's own events, so the button still offers play while a start waits for data.
   */
  onPlay: () => void
  onPause: () => void
  onStop?: () => void
  /**
   * Counts from the start of the file, not from the sound's start_at.
   */
  onSeek: (seconds: number) => void
  onRestart: () => void
  /**
   * Takes percent: SharedAudio divides it by 100 for the element. Zero also mutes, and any other
   * value lifts the room's mute.
   */
  onVolumeChange: (volume: number) => void
  onMuteToggle: () => void
  onLoopToggle: () => void
}

/** The bar of those who run the room, for the sound that plays in it. */
export function StageAudioPlaybackBar(props: StageAudioPlaybackBarProps) {
  const { audio, isPlaying, isMuted, isLooping, compact = false } = props
  const t = useTranslation()
  return (
    <div
      role="toolbar"
      aria-label={t('Audio controls')}
      className={cn(
        'hv-stage-bar w-full animate-rise flex-wrap justify-center [--resting-opacity:0.7]',
        compact ? 'max-w-md' : 'max-w-2xl',
      )}
      {...AUDIO_GESTURE_IGNORE_MARK}
    >
      <div className="flex min-w-0 items-center gap-2 pl-2">
        <Music aria-hidden className="size-4 shrink-0 text-stage-success" />
        <span className="max-w-32 truncate text-sm font-medium max-sm:hidden">{audio.name}</span>
      </div>
      <ScrubBar currentTime={props.currentTime} duration={props.duration} onSeek={props.onSeek} />
      <div className="flex items-center gap-1">
        <BarButton
          icon={isPlaying ? Pause : Play}
          tone="main"
          title={isPlaying ? t('Pause') : t('Play')}
          aria-label={isPlaying ? t('Pause audio') : t('Play audio')}
          onClick={isPlaying ? props.onPause : props.onPlay}
        />
        {!compact && (
          <>
            <BarButton icon={Square} tone="danger" title={t('Stop')} onClick={props.onStop} />
            <BarButton icon={SkipBack} title={t('Restart')} onClick={props.onRestart} />
            <BarButton
              icon={Repeat}
              title={isLooping ? t('Loop On') : t('Loop Off')}
              aria-pressed={isLooping}
              onClick={props.onLoopToggle}
            />
          </>
        )}
        {audio.playback.ducking && (
          <span role="img" title={t('Ducking Active')} aria-label={t('Ducking Active')} className="px-2">
            <MicVocal aria-hidden className="size-4 text-stage-warning" />
          </span>
        )}
        <VolumeControl
          volume={props.volume}
          isMuted={isMuted}
          label={isMuted ? t('Unmute audio') : t('Mute audio')}
          onMuteToggle={props.onMuteToggle}
          onVolumeChange={props.onVolumeChange}
        />
      </div>
    </div>
  )
}
