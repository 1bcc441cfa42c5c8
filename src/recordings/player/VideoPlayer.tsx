/*
 * Plays a recording inside a page, with optional subtitles and evened-out loudness. VideoPlayer
 * picks the core and chooses between Playback and the notice that nothing can be played. In
 * Playback, useSignedSource holds the address in use and the handlers of the video, and
 * useLoudness takes that address to decide when the element may be created and in which mode. The
 * two meet in keepPlace, which saves the position before a change of mode replaces the element.
 */
import { Captions, CaptionsOff } from 'lucide-react'
import { type Ref, useCallback, useImperativeHandle, useRef, useState } from 'react'
import { FloatingLayer } from '@/components/ui/FloatingLayer'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { buildSubtitleCues, buildWebVttSubtitles } from '../transcript/subtitles'
import type { TranscriptSegment } from '../transcript/transcriptLines'
import { useLoudness } from './loudness'
import { MediaCore } from './MediaCore'
import { PlaybackAudioBars } from './PlaybackAudioBars'
import { type PlaybackUnavailableProps, PlaybackUnavailableView } from './PlaybackUnavailableView'
import { PlayerButton, PlayerControls, PlayOverlay } from './PlayerControls'
import { type SourceEvents, stripSignedUrlQuery, useSignedSource } from './useSignedSource'
import './player.css'

const PLAYBACK_RATES = [0.5, 0.75, 1, 1.25, 1.5, 2]
/** The controls are below the picture, so subtitles can be at its lower edge. */
const AT_THE_FOOT = 'line:-2 size:90%'

export interface VideoPlayerProps extends PlaybackUnavailableProps, SourceEvents {
  src?: string
  className?: string
  /** The source of the subtitles. */
  segments?: readonly TranscriptSegment[]
  /** For an owner that follows the position or seeks, as a transcript does. */
  core?: MediaCore
  /**
   * Gives the owner this one action and not the DOM element.
   */
  ref?: Ref<{ togglePlay: () => void }>
}

function SubtitleTrack({ segments }: { segments: readonly TranscriptSegment[] }) {
  const t = useTranslation()
  // A ref callback that returns its own cleanup. It must stay the same function between renders,
  // as React would otherwise clean up and build the file again each time; only new segments call
  // for that.
  const show = useCallback(
    (element: HTMLTrackElement) => {
      const file = new Blob([buildWebVttSubtitles(buildSubtitleCues(segments), AT_THE_FOOT)], {
        type: 'text/vtt',
      })
      const address = URL.createObjectURL(file)
      element.src = address
      // A track added by script or markup without "default" starts out disabled, so its cues would
      // not show.
      element.track.mode = 'showing'
      return () => {
        // Runs when subtitles are switched off or the segments change. Without the revoke, the
        // browser would hold on to each file until the page is left.
        element.track.mode = 'disabled'
        URL.revokeObjectURL(address)
      }
    },
    [segments],
  )
  return <track ref={show} kind="subtitles" label={t('Subtitles')} />
}

/** Plays one file, also when its address gets a new signature. */
function Playback({
  src,
  core,
  segments,
  frame,
  ...owner
}: VideoPlayerProps & { src: string; core: MediaCore; frame: { current: HTMLElement | null } }) {
  const t = useTranslation()
  // Playback is keyed by file, so another file starts with subtitles off again.
  const [hasSubtitles, setHasSubtitles] = useState(false)
  const { video, isPlaying, hasFailed } = useLive(core.state, (state) => ({
    video: state.video,
    isPlaying: state.isPlaying,
    hasFailed: state.hasFailed,
  }))
  const { videoProps, keepPlace, retry } = useSignedSource(core, src, owner)
  // Probes the address in use, which may be fresher than the src prop. If the audio chain gives
  // up, keepPlace runs first, and the new element continues from there once its metadata has
  // loaded.
  const loudness = useLoudness(videoProps.src, video, keepPlace)
  // There is no video element while probing, as crossOrigin must be settled before loading: Web
  // Audio gives silence for a foreign file loaded without it, and a server that doesn't allow
  // cross-origin reading would refuse the file with it. After a failure the element is only
  // hidden, because retry may call load() on it.
  return (
    <>
      {hasFailed && (
        <PlaybackUnavailableView
          availability="failed"
          unavailableTitle={t("Can't play this video")}
          unavailableDescription={t(
            'The video file could not be loaded. It may be damaged, or its link may have been turned off.',
          )}
          recoverPlaybackLabel={t('Try again')}
          onRecoverPlayback={() => void retry()}
          onReportIssue={owner.onReportIssue}
        />
      )}
      <div
        hidden={hasFailed}
        className="relative aspect-video min-h-0 w-full grow bg-black sideways:not-in-[:fullscreen]:max-h-[calc(100dvh-7rem)]"
      >
        {loudness !== 'probing' && (
          // oxlint-disable-next-line jsx-a11y/media-has-caption -- the track is added when subtitles are switched on
          <video
            key={loudness}
            ref={core.attach}
            className="playback-video absolute inset-0 size-full"
            playsInline
            preload="metadata"
            crossOrigin={loudness === 'on' ? 'anonymous' : undefined}
            onClick={core.togglePlay}
            {...videoProps}
          >
            {hasSubtitles && segments && <SubtitleTrack segments={segments} />}
          </video>
        )}
        <PlayOverlay core={core} />
      </div>
      {!hasFailed && (
        <PlayerControls
          core={core}
          rates={PLAYBACK_RATES}
          frame={frame}
          decoration={<PlaybackAudioBars isPlaying={isPlaying} />}
        >
          {Boolean(segments?.length) && (
            <PlayerButton
              label={t('Subtitles')}
              aria-pressed={hasSubtitles}
              className="aria-pressed:bg-accent"
              onClick={() => setHasSubtitles(!hasSubtitles)}
            >
              {hasSubtitles ? <Captions aria-hidden /> : <CaptionsOff aria-hidden />}
            </PlayerButton>
          )}
        </PlayerControls>
      )}
    </>
  )
}

/** Plays a recording inside a page, or says why it cannot. */
export function VideoPlayer({ src, className, core: givenCore, ref, ...props }: VideoPlayerProps) {
  // Created even when the owner passes a core, since a hook can't be called conditionally; the
  // owner's core wins.
  const [ownCore] = useState(() => new MediaCore())
  const core = givenCore ?? ownCore
  const frame = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => ({ togglePlay: core.togglePlay }), [core])
  // An owner that says nothing about availability counts as ready, so a src is then enough to
  // play.
  const { availability = 'ready' } = props
  // The frame holds the controls as well as the picture, so they stay visible in full screen.
  // Playback's key leaves out the signature, so a newly signed address of the same file doesn't
  // restart the video.
  return (
    <div
      ref={frame}
      className={cn('dark flex flex-col overflow-clip rounded-xl border bg-card text-foreground', className)}
    >
      <FloatingLayer>
        <div className="@container flex min-h-0 grow flex-col">
          {src && availability === 'ready' ? (
            <Playback key={stripSignedUrlQuery(src)} src={src} core={core} frame={frame} {...props} />
          ) : (
            <PlaybackUnavailableView {...props} />
          )}
        </div>
      </FloatingLayer>
    </div>
  )
}
