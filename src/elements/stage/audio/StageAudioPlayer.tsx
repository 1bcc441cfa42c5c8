// oxlint-disable jsx-a11y/media-has-caption -- a host's own file comes without a track of captions
import { CircleAlert, Music, Square } from 'lucide-react'
import {
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import { useStageDockTarget } from '@/components/stage-docks/stageDocks'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { OnControlShelf } from '../../layer/ControlShelf'
import { readAudio, type AudioPayload } from '../../records/media/audio'
import { readPlaybackRuntime } from '../../records/media/playback'
import { BarButton, TapToHearButton } from '../playback/barControls'
import type { PlayerControl } from '../stageControls'
import { SharedAudio, type SharedAudioInputs } from './SharedAudio'
import { StageAudioPlaybackBar } from './StageAudioPlaybackBar'

export interface StageAudioPlayerProps extends Omit<SharedAudioInputs, 'audio' | 'runtime'> {
  /** The element's data. */
  audio: unknown
  /** The slot `_audioRuntime`. */
  playbackState?: unknown
  elementId?: string
  /** Inside a preview's box, with a compact bar. */
  embedded?: boolean
  /** Plays, and shows nothing: for a recording. */
  isUnseen?: boolean
  /** The host's stop button calls this, or else `onAudioEnd`. */
  onStop?: () => void
  controlRef?: Ref<PlayerControl>
}

interface OverlayProps {
  shared: SharedAudio
  audio: AudioPayload
  isHost: boolean
  embedded: boolean
  onStop?: () => void
}

function HostBar({ shared, audio, embedded, onStop }: OverlayProps) {
  const view = useLive(shared.view)
  return (
    view.isLoaded && (
      <StageAudioPlaybackBar
        {...view}
        audio={audio}
        duration={audio.playback.end_at ?? view.duration}
        compact={embedded}
        onPlay={shared.play}
        onPause={shared.pause}
        onStop={onStop}
        onSeek={shared.seekTo}
        onRestart={shared.restart}
        onVolumeChange={shared.setVolume}
        onMuteToggle={shared.toggleMute}
        onLoopToggle={shared.toggleLoop}
      />
    )
  )
}

function AudioOverlay(props: OverlayProps) {
  const { shared, audio, isHost, onStop } = props
  const t = useTranslation()
  const { error, isPlaying, isRefused } = useLive(shared.view, (view) => ({
    error: view.error,
    isPlaying: view.isPlaying,
    isRefused: view.isAutoplayRefused,
  }))
  if (error)
    return (
      <div role="alert" className="hv-stage-pill">
        <CircleAlert aria-hidden className="size-4 text-stage-warning" />
        {t(error)}
        {isHost && onStop && (
          <BarButton icon={Square} tone="danger" title={t('Stop')} className="-mr-2" onClick={onStop} />
        )}
      </div>
    )
  if (isHost) return <HostBar {...props} />
  if (isRefused && shared.isPlaying()) return <TapToHearButton onClick={shared.start} />
  return (
    isPlaying && (
      <div role="status" className="hv-stage-pill pointer-events-none animate-rise">
        <Music aria-hidden className="size-4 shrink-0 animate-breathe text-stage-success" />
        <span className="hv-sound-name max-w-72 truncate">
          {audio.name ? t('Playing: {name}', { name: audio.name }) : t('Audio playing')}
        </span>
      </div>
    )
  )
}

interface PlaceProps {
  embedded: boolean
  isHost: boolean
  children: ReactNode
}

/**
 * A host's bar stands among the controls at the stage's foot, for which the tiles make room. Guests
 * see a notice low in the stage's dock, clear of the bar of a video or a deck. Without a dock both
 * are low in the box or the window.
 */
function OverlayPlace({ embedded, isHost, children }: PlaceProps) {
  const dock = useStageDockTarget('audio')
  const place = (position: string) => (
    <div className={cn('pointer-events-none inset-x-3 flex justify-center', position)}>{children}</div>
  )
  if (embedded) return place('absolute bottom-3')
  if (!dock) return place('fixed bottom-24 z-40')
  if (isHost) return <OnControlShelf>{place('min-w-0 basis-full')}</OnControlShelf>
  return createPortal(
    place(
      'hv-sound-place absolute bottom-[calc(var(--hv-control-shelf,var(--studio-canvas-bottom-inset,0px))+min(5rem,12%))]',
    ),
    dock,
  )
}

function PlayingAudio({ audio, ...props }: StageAudioPlayerProps & { audio: AudioPayload }) {
  const { isHost = true, embedded = false, elementId, controlRef } = props
  const inputs = { ...props, audio, isHost, runtime: readPlaybackRuntime(props.playbackState) }
  const [shared] = useState(() => new SharedAudio(inputs))
  const media = useRef<HTMLAudioElement>(null)
  useLayoutEffect(() => shared.setInputs(inputs))
  useEffect(() => (media.current ? shared.attach(media.current) : undefined), [shared])
  useImperativeHandle(
    controlRef,
    () => ({ play: shared.play, pause: shared.pause, isPlaying: shared.isPlaying, elementId }),
    [shared, elementId],
  )
  return (
    <>
      <audio ref={media} data-stage-audio preload="auto" aria-hidden tabIndex={-1} />
      {!props.isUnseen && (
        <OverlayPlace embedded={embedded} isHost={isHost}>
          <AudioOverlay {...{ shared, audio, isHost, embedded }} onStop={props.onStop ?? props.onAudioEnd} />
        </OverlayPlace>
      )}
    </>
  )
}

/** Plays a room's sound in step with everybody else. Hosts get a bar, guests a notice. */
export function StageAudioPlayer(props: StageAudioPlayerProps) {
  if (!props.audio) return null
  const audio = readAudio(props.audio)
  return <PlayingAudio key={audio.file_url} {...props} audio={audio} />
}
