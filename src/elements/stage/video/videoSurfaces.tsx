// oxlint-disable jsx-a11y/media-has-caption -- a host's own file comes without a track of captions
import { useEffect, useMemo, useRef } from 'react'
import {
  buildVideoEmbedUrl,
  EMBEDDED_PLAYER_FEATURES,
  parseEmbeddedVideoUrl,
} from '@/lib/links/embeddedVideo'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { isBackgroundVideo, isLoopingVideo, type VideoPayload } from '../../records/media/video'
import { playOnChosenSpeaker } from '../playback/playOnChosenSpeaker'
import { silencedWithMeeting } from '../playback/silencedWithMeeting'
import { startFilePlayer } from './players/startFilePlayer'
import { useEmbeddedVideoPlayer } from './players/useEmbeddedVideoPlayer'
import { openingPlayback, type SharedVideo } from './SharedVideo'

interface SurfaceProps {
  video: VideoPayload
  title: string
}

const fitOf = (video: VideoPayload) =>
  cn('size-full', isBackgroundVideo(video) ? 'object-cover' : 'object-contain')

function FileSurface({ video, title, shared }: SurfaceProps & { shared: SharedVideo }) {
  const surface = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    if (!surface.current) return undefined
    const life = new AbortController()
    playOnChosenSpeaker(surface.current, life.signal)
    const player = startFilePlayer(surface.current, shared.hear, life.signal)
    const detach = shared.attach(silencedWithMeeting(player, life.signal))
    // The source is set last: an error that came before the listeners would never be heard.
    surface.current.src = safeLink(video.file_url) ?? ''
    return () => {
      life.abort()
      detach()
    }
  }, [shared, video.file_url])
  // A clip with a later start loops by a jump, since the browser's own loop would go back to the file's start.
  const loopsWhole = isLoopingVideo(video) && video.playback.start_at === 0
  return (
    <video
      ref={surface}
      aria-label={title}
      preload="auto"
      playsInline
      loop={loopsWhole}
      className={fitOf(video)}
    />
  )
}

function EmbeddedSurface({ video, title, shared }: SurfaceProps & { shared: SharedVideo }) {
  const host = useRef<HTMLIFrameElement & HTMLDivElement>(null)
  const provider = parseEmbeddedVideoUrl(video.file_url)?.provider
  const { isPlaying, isMuted, volume } = openingPlayback(video)
  const embedSrc =
    buildVideoEmbedUrl(video.file_url, {
      autoplay: isPlaying,
      muted: isMuted,
      loop: isLoopingVideo(video),
      controls: false,
      startAt: video.playback.start_at,
      endAt: video.playback.end_at,
      jsApi: true,
      origin: window.location.origin,
    }) ?? ''
  const player = useEmbeddedVideoPlayer(host, {
    provider,
    embedSrc,
    title,
    enabled: true,
    initialVolume: volume,
    initialMuted: isMuted,
    onState: shared.hear,
  })
  useEffect(() => shared.attach(player), [shared, player])
  // Presses must not reach the service's player: it would play something else than the room.
  if (provider === 'youtube') return <div ref={host} className="pointer-events-none size-full" />
  return (
    <iframe
      ref={host}
      src={embedSrc}
      title={title}
      allow={EMBEDDED_PLAYER_FEATURES}
      tabIndex={-1}
      className="pointer-events-none size-full"
    />
  )
}

/** The picture of a shared video. */
export function VideoSurface(props: SurfaceProps & { shared: SharedVideo }) {
  const { file_url } = props.video
  const isEmbedded = useMemo(() => !!parseEmbeddedVideoUrl(file_url), [file_url])
  return isEmbedded ? <EmbeddedSurface {...props} /> : <FileSurface {...props} />
}

/** A still picture. The renderer of a recording finds it by its attributes and moves it. */
export function TimelineSurface({ video, title, elementId }: SurfaceProps & { elementId?: string }) {
  const embedSrc = buildVideoEmbedUrl(video.file_url, { muted: true, controls: false, jsApi: true })
  if (embedSrc)
    return (
      <iframe
        src={embedSrc}
        title={title}
        allow={EMBEDDED_PLAYER_FEATURES}
        data-render-embed="true"
        data-render-element-id={elementId}
        className="size-full"
      />
    )
  return (
    <video
      src={safeLink(video.file_url) ?? undefined}
      aria-label={title}
      preload="auto"
      muted
      playsInline
      data-render-element-id={elementId}
      data-render-media-key={video.file_url}
      className={fitOf(video)}
    />
  )
}
