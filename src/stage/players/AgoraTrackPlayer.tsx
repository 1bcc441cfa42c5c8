import { useEffect, useEffectEvent, useState } from 'react'
import { SURFACE_KIND } from '@/realtime/local-media/surfaces/fitRules'
import { logMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import { playTrackSafely, readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { FirstFrameCover } from './frames/FirstFrameCover'
import { RecorderFrameCanvas } from './frames/RecorderFrameCanvas'
import { nativeVideoHandleOf, NativeVideoHost, type PlayableVideo } from './NativeVideoHost'
import { PictureBox, type PictureOptions, usePicture } from './PictureBox'
import { playWithRetries } from './playRetries'
import { trackKeyOf } from './trackIdentity'

interface AgoraTrackPlayerProps extends PictureOptions {
  videoTrack: PlayableVideo
  /** False for a track that its owner stops. */
  manageLifecycle?: boolean
  /** Keeps the placeholder over the video until it has painted. */
  coverUntilPainted?: boolean
  /** Covers the video with its last good frame, which is kept under `gateOwnerKey`. */
  recorderFrameGate?: boolean
  gateOwnerKey?: string
}

/** The latest player of each track. An older one must not stop the track when it unmounts. */
const latestPlayers = new WeakMap<PlayableVideo, object>()

/** Phones play a video in place only when it carries these attributes. */
function allowInlinePlayback(video: HTMLVideoElement) {
  for (const name of ['playsinline', 'webkit-playsinline', 'muted']) video.setAttribute(name, '')
  video.muted = true
}

/** The video element that the media network has put into a place. */
function useInsertedVideo(container: HTMLElement | null): HTMLVideoElement | null {
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)
  useEffect(() => {
    if (!container) return undefined
    const find = () => {
      const found = container.querySelector('video')
      if (found) allowInlinePlayback(found)
      setVideo(found)
    }
    const observer = new MutationObserver(find)
    observer.observe(container, { childList: true, subtree: true })
    find()
    return () => observer.disconnect()
  }, [container])
  return video
}

/** Plays a track of the media network, keeps trying when it cannot yet, and plays again when the page returns. */
export function AgoraTrackPlayer({
  videoTrack: track,
  manageLifecycle = true,
  ...options
}: AgoraTrackPlayerProps) {
  const [container, setContainer] = useState<HTMLElement | null>(null)
  const video = useInsertedVideo(container)
  const picture = usePicture(track, video, options)
  const { fit, mirror } = picture
  const play = useEffectEvent(() => playTrackSafely(track, container, { fit, mirror }))

  useEffect(() => {
    if (!container) return undefined
    const player = new AbortController()
    latestPlayers.set(track, player)
    let stopTrying = playWithRetries(() => play())
    const replay = () => {
      if (document.hidden) return
      logMediaTrace('agora-tile-replay-foreground', { track })
      stopTrying()
      stopTrying = playWithRetries(() => play())
    }
    document.addEventListener('visibilitychange', replay, player)
    window.addEventListener('pageshow', replay, player)
    return () => {
      player.abort()
      stopTrying()
      if (!manageLifecycle) container.replaceChildren()
      else if (latestPlayers.get(track) === player) readSafely(() => track.stop())
    }
  }, [track, container, manageLifecycle])

  const handle = nativeVideoHandleOf(track)
  const watched = { track, video, isScreen: options.surfaceKind === SURFACE_KIND.SCREEN_SHARE }
  const gateKey = options.recorderFrameGate && (options.gateOwnerKey ?? trackKeyOf(track))
  return (
    <PictureBox {...picture}>
      {handle ? (
        <NativeVideoHost handle={handle} fit={fit} mirror={mirror} />
      ) : (
        <div ref={setContainer} className="hv-picture-place absolute inset-0" />
      )}
      {gateKey && (
        <RecorderFrameCanvas key={gateKey} {...watched} gateKey={gateKey} placeholder={options.placeholder} />
      )}
      {!gateKey && options.coverUntilPainted && options.placeholder && (
        <FirstFrameCover key={trackKeyOf(track)} {...watched}>
          {options.placeholder}
        </FirstFrameCover>
      )}
    </PictureBox>
  )
}
