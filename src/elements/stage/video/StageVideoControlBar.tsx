/*
 * Draws the host's controls for a stage video and passes each press back through the callbacks in
 * its props. It keeps no state: playing, volume, mute and position come in as props, so the bar
 * changes only when the caller renders it with new values. StageVideoControlBar decides which
 * controls fit, PlayButton picks the one action that play or pause stands for, and
 * translateWithFallback supplies the mute label.
 */
import { Pause, Play, RotateCcw, RotateCw, Square } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { BarButton, VolumeControl } from '../playback/barControls'
import { ScrubBar } from '../playback/ScrubBar'

/**
 * The rewind and forward titles spell out 10 seconds in their translation keys, so a new value
 * here needs new titles too.
 */
const SKIP_SECONDS = 10
const MUTE_LABELS = {
  mute: [text('Mute video|playback'), 'Mute video'],
  unmute: [text('Unmute video|playback'), 'Unmute video'],
} as const

/** Some keys carry a hint for translators after "|". Without a translation the plain words show. */
function translateWithFallback(t: Translate, key: string, fallback: string): string {
  // A translator result equal to the key counts as missing. 'Mute video|playback' then shows as
  // 'Mute video', without the hint.
  const translated = t(key)
  return translated === key ? fallback : translated
}

interface StageVideoControlBarProps {
  isPlaying: boolean
  currentTime: number
  duration: number
  volume: number
  isMuted: boolean
  isHost?: boolean
  canClose?: boolean
  isStageActive?: boolean
  /** The play button starts this page's copy alone. */
  localPlayOnly?: boolean
  localAudioControl?: ReactNode
  errorMessage?: ReactNode
  onPlay?: () => void
  onPause?: () => void
  onStop?: () => void
  onSeek?: (seconds: number) => void
  onSkip?: (seconds: number) => void
  onVolumeChange?: (volume: number) => void
  onMuteToggle?: () => void
}

function PlayButton({ isPlaying, localPlayOnly, onPlay, onPause }: StageVideoControlBarProps) {
  const t = useTranslation()
  // This comes before the isPlaying check, so the local play button shows even while isPlaying is
  // true, and pause is not offered.
  if (localPlayOnly)
    return <BarButton icon={Play} tone="marked" title={t('Play video (only for you)')} onClick={onPlay} />
  return (
    <BarButton
      icon={isPlaying ? Pause : Play}
      tone="main"
      title={isPlaying ? t('Pause') : t('Play')}
      aria-label={isPlaying ? t('Pause video') : t('Play video')}
      onClick={isPlaying ? onPause : onPlay}
    />
  )
}

/** The host's bar under a video on stage. It shows values and reports presses; what they do is the caller's. */
export function StageVideoControlBar(props: StageVideoControlBarProps) {
  const { currentTime, duration, volume, isMuted, isHost = true, canClose = true, onSkip } = props
  const t = useTranslation()
  // The return stands after useTranslation, so the hook runs on each render even if isHost
  // changes.
  if (!isHost) return null
  // NaN, Infinity and 0 all count as no duration. The scrub bar and both skip buttons then
  // disappear, while play, stop and volume stay.
  const hasDuration = Number.isFinite(duration) && duration > 0
  // The label names what a press will do, so a muted video gets the 'unmute' pair.
  const [muteKey, muteFallback] = MUTE_LABELS[isMuted ? 'unmute' : 'mute']

  return (
    <div className="flex w-full max-w-2xl animate-rise flex-col items-center gap-2">
      {props.localAudioControl && <div className="self-start">{props.localAudioControl}</div>}
      {props.errorMessage && <div className="max-w-md">{props.errorMessage}</div>}
      <div
        role="toolbar"
        aria-label={t('Video controls')}
        className={hasDuration ? 'hv-stage-bar w-full flex-wrap justify-center' : 'hv-stage-bar'}
        style={{ '--resting-opacity': props.isStageActive ? 1 : 0.85 } as CSSProperties}
      >
        {hasDuration && <ScrubBar currentTime={currentTime} duration={duration} onSeek={props.onSeek} />}
        <div className="flex items-center gap-1">
          {hasDuration && (
            <BarButton
              icon={RotateCcw}
              title={t('Rewind 10 seconds')}
              onClick={() => onSkip?.(-SKIP_SECONDS)}
            />
          )}
          <PlayButton {...props} />
          {hasDuration && (
            <BarButton
              icon={RotateCw}
              title={t('Forward 10 seconds')}
              onClick={() => onSkip?.(SKIP_SECONDS)}
            />
          )}
          {canClose && (
            <BarButton
              icon={Square}
              tone="danger"
              title={t('Stop')}
              aria-label={t('Stop video')}
              onClick={props.onStop}
            />
          )}
          <VolumeControl
            volume={volume}
            isMuted={isMuted}
            label={translateWithFallback(t, muteKey, muteFallback)}
            onMuteToggle={props.onMuteToggle}
            onVolumeChange={props.onVolumeChange}
          />
        </div>
      </div>
    </div>
  )
}
