/*
 * Draws the video element of a broadcast and whatever covers it, all chosen from one playback
 * record. On mount it creates a `StreamPlayback` and starts it on the element; after that, events
 * change the record and the record changes the view. A loader covers the picture until the
 * metadata is there, then come the button for sound or the audio-only card, and finally the end
 * card. A long run of errors gets no card and is only reported, so that the parent can replace the
 * player.
 */
import { Headphones, VolumeX } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { type PlaybackState, StreamPlayback } from './StreamPlayback'

export interface WebinarStreamPlayerProps {
  /** A new address also needs a new `key`. */
  playbackUrl: string
  audioOnly: boolean
  onShowVideo: () => void
  /** The attendee has asked for sound before, so the browser allows it now. */
  startsWithSound: boolean
  onSound: () => void
  onEnd: (end: NonNullable<PlaybackState['end']>) => void
  loaderBrand: LoaderBrand
  isLiveStream: boolean
}

/**
 * The order decides: a stream that is both paused and muted is told as paused, since sound is
 * looked at last.
 */
function describeAudio({ isPaused, isBuffering, isSilent }: PlaybackState): string {
  if (isPaused) return text('Audio is paused.')
  if (isBuffering) return text('Buffering audio…')
  return isSilent ? text('Audio is muted.') : text("You're listening to the live session.")
}

/**
 * Opaque, and laid over a video that stays mounted, so playback goes on beneath it.
 */
const Cover = ({ children }: { children: ReactNode }) => (
  <div className="absolute inset-0 flex flex-col items-center justify-center gap-2 bg-black p-4 text-center">
    {children}
  </div>
)

interface AudioOnlyCardProps extends Pick<WebinarStreamPlayerProps, 'onShowVideo'> {
  state: PlaybackState
  needsTap: boolean
  onPlay: () => void
  onPause: () => void
}

function AudioOnlyCard({ state, needsTap, onPlay, onPause, onShowVideo }: AudioOnlyCardProps) {
  const t = useTranslation()
  // Until sound has been asked for, the button offers it even while the muted stream runs:
  // `needsTap` true with `isPaused` false still gives "Tap to unmute" and `onPlay`. After that it
  // switches between pausing and resuming.
  const plays = needsTap || state.isPaused
  const playLabel = needsTap ? t('Tap to unmute') : t('Resume audio')
  return (
    <Cover>
      <Headphones aria-hidden className="size-7 text-primary md:mb-2 md:size-12" />
      <div>
        <h2 className="text-base font-semibold md:text-xl">{t('Audio-only is on')}</h2>
        <p className="text-sm text-muted-foreground">{t(describeAudio(state))}</p>
      </div>
      <p className="max-w-sm text-xs text-balance text-muted-foreground">
        {state.isNative
          ? t('Video is hidden; broadcast data usage is unchanged in this browser.')
          : t('Using the lowest available broadcast rendition. It may still include video data.')}
      </p>
      <div className="flex gap-2 md:mt-3">
        <Button onClick={plays ? onPlay : onPause}>{plays ? playLabel : t('Pause audio')}</Button>
        <Button variant="outline" onClick={onShowVideo}>
          {t('Show video')}
        </Button>
      </div>
    </Cover>
  )
}

/**
 * "media-ended" and "manifest-removed" read alike here; only "unsupported" has words of its own.
 */
function EndCard({ end }: { end: PlaybackState['end'] }) {
  const t = useTranslation()
  return (
    <Cover>
      <h2 role="status" className="text-xl font-semibold">
        {end === 'unsupported'
          ? t('HLS is not supported in this browser.')
          : t('This live session has ended.')}
      </h2>
      {end !== 'unsupported' && <p className="text-muted-foreground">{t('Thanks for watching!')}</p>}
    </Cover>
  )
}

/** The webinar's broadcast. It fills the positioned box around it. */
export function WebinarStreamPlayer(props: WebinarStreamPlayerProps) {
  const { playbackUrl, audioOnly, startsWithSound, isLiveStream } = props
  const t = useTranslation()
  const video = useRef<HTMLVideoElement>(null)
  // The initialiser keeps one playback for the whole mount. As its `end` is never cleared, a new
  // address in the same mount could inherit the old end.
  const [playback] = useState(() => new StreamPlayback())
  const state = useLive(playback.state)
  const { isReady, end } = state

  // `play` returns its own stop function, which React runs as the cleanup, so unmounting also
  // removes the listeners and the library's player.
  useEffect(
    () => (video.current ? playback.play(video.current, playbackUrl) : undefined),
    [playback, playbackUrl],
  )
  // On mount this only stores the wish, as no levels are known yet. Later changes reach the
  // library's player at once; with native playback they change only what is drawn.
  useEffect(() => playback.setAudioOnly(audioOnly), [playback, audioOnly])
  // A replaced player starts muted like the first one, and gets its sound back here once its
  // metadata has loaded.
  useEffect(() => {
    if (isReady && startsWithSound) playback.playWithSound()
  }, [playback, isReady, startsWithSound])
  // Reads the newest `onEnd` without depending on it. As a dependency, a function made anew on
  // each render would have the same end reported again and again.
  const reportEnd = useEffectEvent(props.onEnd)
  useEffect(() => {
    if (end) reportEnd(end)
  }, [end])

  // Sound is started directly in the click, because the browser ties its permission to the
  // gesture. `onSound` then lets the parent remember the wish.
  const playWithSound = () => {
    playback.playWithSound()
    props.onSound()
  }
  // Also true while paused: it says that the stream is loaded and not over.
  const isPlaying = isReady && !end
  return (
    <div className="absolute inset-0 bg-black">
      {/* Screen readers announce only what changes in a line that was there before. */}
      <p role="status" className="sr-only">
        {isPlaying && audioOnly && `${t('Audio-only is on.')} ${t(describeAudio(state))}`}
      </p>
      {/* oxlint-disable-next-line jsx-a11y/media-has-caption -- a live broadcast brings no track of captions */}
      <video
        ref={video}
        data-video-frame
        autoPlay
        playsInline
        controls={!audioOnly && startsWithSound}
        aria-hidden={audioOnly}
        title={isLiveStream ? t('Live stream') : t('Live webinar')}
        className={cn('size-full', audioOnly && 'opacity-0')}
      />
      {isPlaying && audioOnly && (
        <AudioOnlyCard
          state={state}
          needsTap={!startsWithSound}
          onPlay={playWithSound}
          onPause={playback.pause}
          onShowVideo={props.onShowVideo}
        />
      )}
      {/* After a series of errors, the stage first finds out whether the session is over. */}
      {end && end !== 'extended-error-window' && <EndCard end={end} />}
      {!isReady && !end && (
        <Cover>
          <LoaderMark size="min(40vw, 148px)" brand={props.loaderBrand} />
          <p role="status" className="text-sm text-muted-foreground">
            {isLiveStream ? t('Loading live stream...') : t('Loading live webinar...')}
          </p>
        </Cover>
      )}
      {isPlaying && !audioOnly && !startsWithSound && (
        <button
          type="button"
          className="focus-ring absolute inset-0 grid place-items-center"
          onClick={playWithSound}
        >
          <span className="flex items-center gap-2 rounded-full bg-black/70 px-5 py-3 font-medium text-white ring-1 ring-white/20">
            <VolumeX aria-hidden className="size-5" />
            {t('Tap to unmute')}
          </span>
        </button>
      )}
    </div>
  )
}
