/*
 * Puts a stage video on the page with its status and controls, either as a recording's timeline
 * surface or as a live copy. For a live copy, PlayingVideo creates one SharedVideo and hands it to
 * the surface, the status and the controls. These read its view through useLive and call its
 * methods, so state flows out of that object and presses flow back into it. Fresh props reach it
 * through setInputs after each render. A change of file_url remounts either branch, and a new file
 * starts with a new SharedVideo.
 */
import { Volume2, VolumeX } from 'lucide-react'
import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { OnControlShelf } from '../../layer/ControlShelf'
import { isBackgroundVideo, readVideo, readVideoRuntime, type VideoPayload } from '../../records/media/video'
import { BarButton, MediaFailurePanel, TapToHearButton } from '../playback/barControls'
import type { PlayerControl } from '../stageControls'
import { SharedVideo, type SharedVideoInputs } from './SharedVideo'
import { StageVideoControlBar } from './StageVideoControlBar'
import { TimelineSurface, VideoSurface } from './videoSurfaces'

const CORNERS = {
  top_left: 'top-4 left-4',
  top_right: 'top-4 right-4',
  bottom_left: 'bottom-[calc(1rem+var(--hv-control-shelf,0px))] left-4',
  bottom_right: 'right-4 bottom-[calc(1rem+var(--hv-control-shelf,0px))]',
} as const

/**
 * The two omitted inputs come in raw here, as `video` and `playbackState`. They pass through
 * readVideo and readVideoRuntime before SharedVideo gets them.
 */
export interface SyncedStageVideoProps extends Omit<SharedVideoInputs, 'video' | 'runtime'> {
  /** The element's data. */
  video: unknown
  elementId?: string
  /** The slot `_videoRuntime`. */
  playbackState?: unknown
  /** This person may mute and unmute their own copy. */
  allowLocalAudio?: boolean
  /** A recording's timeline sets the position. The video neither plays nor follows the room. */
  isTimelineRender?: boolean
  /** The host's stop button; without it there is none. */
  onStop?: () => void
  controlRef?: Ref<PlayerControl>
}

/** For a small video in a lower corner, so that the bar keeps clear of it. */
function cornerOf({ display_mode, pip_settings: { position, size } }: VideoPayload) {
  // Gives null for full-size videos and upper corners, and spreading null adds no attributes. With
  // position 'bottom_left' and size 25 the bar's wrapper gets data-beside="bottom_left" and
  // --pip-width: 25%.
  if (display_mode !== 'pip' || !position.startsWith('bottom')) return null
  return { 'data-beside': position, style: { '--pip-width': `${size}%` } as CSSProperties }
}

function VideoFrame({ video, children }: { video: VideoPayload; children: ReactNode }) {
  const { position, size } = video.pip_settings
  // SyncedStageVideo's outer box lets pointer events through. A full-size frame takes them back
  // unless the video is a background, which must leave clicks to what lies beneath.
  if (video.display_mode !== 'pip')
    return (
      <div
        className={cn(
          'absolute inset-0 animate-fade-in bg-black',
          !isBackgroundVideo(video) && 'pointer-events-auto',
        )}
      >
        {children}
      </div>
    )
  return (
    <div
      className={cn(
        'absolute aspect-video min-w-32 animate-rise max-sm:min-w-48 overflow-hidden rounded-xl bg-black shadow-float ring-1 ring-white/15',
        CORNERS[position],
      )}
      style={{ width: `${size}%` }}
    >
      {children}
    </div>
  )
}

function VideoStatus({ shared }: { shared: SharedVideo }) {
  const t = useTranslation()
  const { error, isWaiting } = useLive(shared.view, (view) => ({
    error: view.error,
    isWaiting: !view.isLoaded || view.isBuffering,
  }))
  // An error is checked first because a video that failed before loading also counts as waiting,
  // and would otherwise show an endless spinner.
  if (error)
    return (
      <div className="absolute inset-0 bg-stage-tile">
        <MediaFailurePanel message={t(error)} />
      </div>
    )
  // The spinner appears late, since each jump waits for a moment.
  return (
    isWaiting && (
      <div className="absolute inset-0 grid animate-fade-in place-items-center [animation-delay:0.5s]">
        <Spinner className="size-8 text-white/80" />
      </div>
    )
  )
}

function HostControls({
  shared,
  video,
  onStop,
}: {
  shared: SharedVideo
  video: VideoPayload
  onStop?: () => void
}) {
  const view = useLive(shared.view)
  // The bar ends at whichever comes first. With end_at 40 and a duration of 100 it is 40, with a
  // duration of 30 it is 30, and without end_at the duration alone counts.
  const end = Math.min(video.playback.end_at ?? Infinity, view.duration)
  // The view is spread first so that the props after it win. An error sets the duration to 0,
  // which hides the scrub bar and skip buttons. After a refused autoplay the play button calls
  // playHere instead of play.
  return (
    <StageVideoControlBar
      {...view}
      duration={view.error ? 0 : end}
      localPlayOnly={view.isAutoplayRefused}
      canClose={!!onStop}
      onPlay={view.isAutoplayRefused ? shared.playHere : shared.play}
      onPause={shared.pause}
      onStop={onStop}
      onSeek={shared.seekTo}
      onSkip={shared.skip}
      onVolumeChange={shared.setVolume}
      onMuteToggle={shared.toggleMute}
    />
  )
}

function OwnSoundControl({ shared }: { shared: SharedVideo }) {
  const t = useTranslation()
  const { isMuted, isRefused, isShown } = useLive(shared.view, (view) => ({
    isMuted: view.isMuted,
    isRefused: view.sound === 'refused' || view.isAutoplayRefused,
    isShown: view.isLoaded && !view.error,
  }))
  if (!isShown) return null
  // A refusal comes before the mute button: the viewer's tap goes to playHere, and the mute toggle
  // appears once neither refusal flag holds.
  if (isRefused) return <TapToHearButton onClick={shared.playHere} />
  return (
    <div className="hv-stage-bar p-0.5 [--resting-opacity:0.7]">
      <BarButton
        icon={isMuted ? VolumeX : Volume2}
        title={isMuted ? t('Unmute video (only for you)') : t('Mute video (only for you)')}
        onClick={shared.toggleOwnSound}
      />
    </div>
  )
}

function PlayingVideo({
  video,
  title,
  controlRef,
  ...props
}: SyncedStageVideoProps & { video: VideoPayload; title: string }) {
  const { isHost = true, allowLocalAudio = false } = props
  const inputs = { ...props, video, isHost, runtime: readVideoRuntime(props.playbackState) }
  // The initialiser runs once per mount, so this object outlives re-renders and sees only the
  // first inputs. Later ones must go through setInputs.
  const [shared] = useState(() => new SharedVideo(inputs))
  // There is no dependency list because inputs is a new object on each render. A layout effect
  // hands it over before the browser paints.
  useLayoutEffect(() => shared.setInputs(inputs))
  useImperativeHandle(controlRef, () => ({
    elementId: props.elementId,
    // Reads the view when called, not when rendered: PlayingVideo does not subscribe to it, so a
    // value captured here could be stale.
    isPlaying: () => shared.view.get().isPlaying,
    play: shared.play,
    pause: shared.pause,
  }))
  const isPip = video.display_mode === 'pip'
  const hasControls = !isBackgroundVideo(video)
  // Attendees get this small button only where allowLocalAudio is set. Hosts have the volume
  // control in their bar, and background videos have neither.
  const ownSound = hasControls && !isHost && allowLocalAudio && <OwnSoundControl shared={shared} />

  return (
    <>
      <VideoFrame video={video}>
        <VideoSurface video={video} title={title} shared={shared} />
        <VideoStatus shared={shared} />
        {ownSound && (
          <div className={cn('absolute', isPip ? 'right-1.5 bottom-1.5' : 'right-3 bottom-3')}>
            {ownSound}
          </div>
        )}
      </VideoFrame>
      {hasControls && isHost && (
        <OnControlShelf>
          <div className="hv-video-bar-place" {...cornerOf(video)}>
            <HostControls shared={shared} video={video} onStop={props.onStop} />
          </div>
        </OnControlShelf>
      )}
    </>
  )
}

/** A video over its stage box, in step with every other copy of it in the room. */
export function SyncedStageVideo(props: SyncedStageVideoProps) {
  const t = useTranslation()
  const video = useMemo(() => readVideo(props.video), [props.video])
  const title = video.name || t('Video')
  return (
    <div data-stage-video={video.display_mode} className="pointer-events-none absolute inset-0">
      {props.isTimelineRender ? (
        <VideoFrame video={video}>
          <TimelineSurface key={video.file_url} video={video} title={title} elementId={props.elementId} />
        </VideoFrame>
      ) : (
        <PlayingVideo key={video.file_url} {...props} video={video} title={title} />
      )}
    </div>
  )
}
