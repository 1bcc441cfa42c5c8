/*
 * Draws the control bar of a video player and the large play button over its picture. What they
 * show of playback is read from core.state through useLive, and a click, drag or key goes back as
 * a call on the same core, so playback state is not held a second time here. A null video in that
 * state is what disables the controls. Full screen is the exception: it goes through
 * useStageFullscreen, with the frame that the owner hands in.
 */
import { Maximize, Minimize, Pause, Play, RotateCcw, RotateCw, Volume2, VolumeX } from 'lucide-react'
import type { ReactNode, RefObject } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { Slider } from '@/components/ui/Slider'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { isIosDevice } from '@/lib/platform/device'
import { formatPlaybackTime } from '@/lib/time/formats'
import { useStageFullscreen } from '@/stage/sharing/useStageFullscreen'
import { formatElapsedTime } from '../record/recordingFormats'
import type { MediaCore } from './MediaCore'

/**
 * The labels of the two skip buttons name 10 seconds in fixed text, so another number here needs
 * other labels and translations too.
 */
const SKIP_SECONDS = 10
/** In seconds. The seek bar itself moves by tenths of a second, too little for a key. */
const KEY_STEPS: Record<string, number> = { ArrowLeft: -5, ArrowDown: -5, ArrowRight: 5, ArrowUp: 5 }

interface OfCore {
  /**
   * Must be the core to which the owner attaches its video element, or the controls steer nothing
   * on the screen.
   */
  core: MediaCore
}

/** A button of the control bar. */
export const PlayerButton = ({ label, ...props }: ButtonProps & { label: string }) => (
  <Button variant="ghost" size="icon" aria-label={label} title={label} {...props} />
)

/** The position, a slider that moves it, and the length. */
export function SeekBar({ core }: OfCore) {
  const t = useTranslation()
  const { position, duration, video } = useLive(core.state)
  // Also the slider's aria-valuetext, so that a screen reader says the time as it is shown instead
  // of a bare number of seconds.
  const elapsed = formatElapsedTime(position, duration, duration)
  // A drag can end without a pointerup, when the browser cancels the pointer or the focus leaves,
  // so three events lead here. Without them the core would stay in scrubbing. It also runs when no
  // drag came before, as on a blur after using the keys.
  const release = () => core.setScrubbing(false)
  // A duration of 0 gives the slider a maximum of 100, so that its range isn't empty before the
  // length is known.
  return (
    <div className="flex items-center gap-3 px-2 text-xs whitespace-nowrap text-muted-foreground tabular-nums">
      <span className="min-w-8 text-foreground">{elapsed}</span>
      <Slider
        aria-label={t('Video position')}
        aria-valuetext={elapsed}
        max={duration || 100}
        step={0.1}
        value={[position]}
        disabled={!video}
        onValueChange={([seconds = 0]) => core.seek(seconds)}
        onPointerDown={() => core.setScrubbing(true)}
        onPointerUp={release}
        onPointerCancel={release}
        onBlur={release}
        onKeyDown={(event) => {
          // Keys outside the table give undefined and keep what the slider does with them.
          const step = KEY_STEPS[event.key]
          if (!step) return
          // Marks the key as handled, so that the slider can leave out its own step of 0.1.
          // ArrowLeft then counts as core.skip(-5) alone.
          event.preventDefault()
          core.skip(step)
        }}
      />
      <span className="min-w-8 text-right">{formatPlaybackTime(duration)}</span>
    </div>
  )
}

function Volume({ core }: OfCore) {
  const t = useTranslation()
  // Muting shows as 0 but leaves the volume in the state as it was: at 40, the slider drops to 0
  // and returns to 40 on unmuting. A volume of 0 without muting gives the same icon and label.
  const { loudness, isOff } = useLive(core.state, ({ volume, isMuted, video }) => ({
    loudness: isMuted ? 0 : volume,
    isOff: !video,
  }))
  // iOS doesn't let a page set the volume of a video, so the slider is left out there and the mute
  // button stays.
  return (
    <>
      <PlayerButton
        label={loudness === 0 ? t('Unmute video') : t('Mute video')}
        disabled={isOff}
        onClick={core.toggleMute}
      >
        {loudness === 0 ? <VolumeX aria-hidden /> : <Volume2 aria-hidden />}
      </PlayerButton>
      {!isIosDevice() && (
        <Slider
          aria-label={t('Video volume')}
          className="mr-3 w-20 shrink-0 @max-lg:hidden"
          value={[loudness]}
          disabled={isOff}
          onValueChange={([volume = 0]) => core.setVolume(volume)}
        />
      )}
    </>
  )
}

function Speed({ core, rates }: OfCore & { rates: readonly number[] }) {
  const t = useTranslation()
  const { chosen, isOff } = useLive(core.state, ({ rate, video }) => ({ chosen: rate, isOff: !video }))
  // The select works with strings, so a rate goes in as "0.75" and comes back through Number as
  // 0.75.
  return (
    <Select value={String(chosen)} disabled={isOff} onValueChange={(rate) => core.setRate(Number(rate))}>
      <SelectTrigger
        aria-label={t('Playback speed')}
        className="w-auto gap-0.5 border-0 bg-transparent px-1 text-xs shadow-none hover:bg-accent @lg:gap-1 @lg:px-2"
      >
        <SelectValue />
      </SelectTrigger>
      <SelectContent side="top">
        {rates.map((rate) => (
          <SelectItem key={rate} value={String(rate)}>
            {rate === 1 ? t('Normal') : `${rate}x`}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}

export interface PlayerControlsProps extends OfCore {
  /**
   * The speeds on offer, in the order of the menu. Each serves as a key there, so they must
   * differ.
   */
  rates: readonly number[]
  /** What fills the screen. */
  frame: RefObject<HTMLElement | null>
  /** Stands in the middle of a wide bar. */
  decoration?: ReactNode
  /** The player's own buttons, before the one for full screen. */
  children?: ReactNode
}

/** The seek bar and the buttons under a video. Without a video they are disabled. */
export function PlayerControls({ core, rates, frame, decoration, children }: PlayerControlsProps) {
  const t = useTranslation()
  // The two selectors leave out the position, which changes all through playback and matters only
  // to the seek bar.
  const video = useLive(core.state, (state) => state.video)
  const isPlaying = useLive(core.state, (state) => state.isPlaying)
  const { isFullscreen, toggleFullscreen } = useStageFullscreen(frame, video)
  // The box around the decoration is drawn even when that is empty: it takes the spare width and
  // so keeps the speed, the owner's buttons and full screen at the right end.
  return (
    <div className="flex flex-col gap-1 p-2 pt-3">
      <SeekBar core={core} />
      <div className="flex flex-wrap items-center @lg:gap-1">
        <PlayerButton
          label={isPlaying ? t('Pause video') : t('Play video')}
          disabled={!video}
          onClick={core.togglePlay}
        >
          {isPlaying ? (
            <Pause aria-hidden className="fill-current" />
          ) : (
            <Play aria-hidden className="fill-current" />
          )}
        </PlayerButton>
        {[
          { seconds: -SKIP_SECONDS, Icon: RotateCcw, label: t('Skip backward 10 seconds') },
          { seconds: SKIP_SECONDS, Icon: RotateCw, label: t('Skip forward 10 seconds') },
        ].map(({ seconds, Icon, label }) => (
          <PlayerButton
            key={seconds}
            label={label}
            className="gap-1 text-xs @lg:w-14"
            disabled={!video}
            onClick={() => core.skip(seconds)}
          >
            <Icon aria-hidden />
            <span className="@max-lg:hidden">{SKIP_SECONDS}s</span>
          </PlayerButton>
        ))}
        <Volume core={core} />
        <div className="flex min-w-0 flex-1 basis-0 justify-center">{decoration}</div>
        <Speed core={core} rates={rates} />
        {children}
        <PlayerButton
          label={isFullscreen ? t('Exit fullscreen') : t('Enter fullscreen')}
          disabled={!video}
          onClick={() => void toggleFullscreen()}
        >
          {isFullscreen ? <Minimize aria-hidden /> : <Maximize aria-hidden />}
        </PlayerButton>
      </div>
    </div>
  )
}

/** The large button over a video that stands still. */
export function PlayOverlay({ core }: OfCore) {
  const t = useTranslation()
  // After a failure the owner shows a notice in place of the picture, so a play button would
  // promise too much.
  const isShown = useLive(
    core.state,
    ({ video, isPlaying, hasFailed }) => video !== null && !isPlaying && !hasFailed,
  )
  if (!isShown) return null
  // The button covers the whole picture, so a click on a paused video lands here and not on the
  // video's own onClick. It is a sibling of the video, so one click can't both play and toggle.
  return (
    // Keyboards use the button in the bar: this one disappears when pressed, with the focus.
    <button
      type="button"
      tabIndex={-1}
      aria-label={t('Play video')}
      className="group absolute inset-0 grid place-items-center bg-black/15"
      onClick={core.play}
    >
      <span className="grid size-16 place-items-center rounded-full bg-primary text-primary-foreground shadow-float ring-4 ring-white/15 transition-transform group-hover:scale-105">
        <Play aria-hidden className="ml-1 size-7 fill-current" />
      </span>
    </button>
  )
}
