/*
 * Chooses what fills a tile: the own camera, somebody's Agora track, or a cover card. A camera
 * that is reported off comes first, then the local person's track or preview, then the missing
 * track; what remains is played as a received track. The players share one set of options, in
 * which the cover is the placeholder. The own camera is also polled, because its output and its
 * mirroring can change without an event.
 */
import { useSyncExternalStore } from 'react'
import { COVER_POLICY, SURFACE_KIND } from '@/realtime/local-media/surfaces/fitRules'
import { getSdkMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import { AgoraTrackPlayer } from '../players/AgoraTrackPlayer'
import { BrowserVideoSurface } from '../players/BrowserVideoSurface'
import { nativeVideoHandleOf } from '../players/NativeVideoHost'
import type { PictureOptions } from '../players/PictureBox'
import { shouldMirrorCamera } from '../players/trackIdentity'
import { ParticipantAvatarCard, RecorderCoverPlaceholder } from './covers'
import { type StageParticipant, type TileDensity, useStageSurroundings } from './StageSurroundings'

const OUTPUT_POLL_MS = 200

/**
 * It stands outside the component to keep one identity. A function made at each render would make
 * React subscribe anew and restart the timer every time.
 */
function pollOutput(onTick: () => void) {
  const timer = setInterval(onTick, OUTPUT_POLL_MS)
  return () => clearInterval(timer)
}

/** The own camera. It is played from the browser's track, so that a preview elsewhere can play the same camera. */
function OwnCamera({ tile, ...options }: PictureOptions & { tile: StageParticipant }) {
  const { localPreview, mirrorVideo, isPhoneStage } = useStageSurroundings()
  // A published track's output changes with effects and devices, and no event tells of it.
  const published = useSyncExternalStore(pollOutput, () => getSdkMediaStreamTrack(tile.videoTrack))
  // The published output wins over the preview; null means that there is neither.
  const track = published ?? localPreview ?? null
  // A phone may switch to its other camera without changing the track.
  const mirror = useSyncExternalStore(pollOutput, () => shouldMirrorCamera(track, mirrorVideo))
  // These values follow the spread, so they override the same options from `TilePicture`.
  const own: PictureOptions = {
    ...options,
    mirror,
    forceFit: isPhoneStage ? 'contain' : 'cover',
    reportsLocalCameraFrames: true,
  }
  // The Agora player is used when a published track yields no browser track, or when it has a
  // native video handle.
  if (tile.videoTrack && (!published || nativeVideoHandleOf(tile.videoTrack)))
    return <AgoraTrackPlayer {...own} videoTrack={tile.videoTrack} manageLifecycle={false} />
  return <BrowserVideoSurface {...own} track={track} />
}

export interface TilePictureProps extends Pick<PictureOptions, 'fitMode' | 'onSourceAspectChange'> {
  tile: StageParticipant
  density: TileDensity
}

/** What fills a tile: the camera's picture, or the card that stands for it. */
export function TilePicture({ tile, density, fitMode, onSourceAspectChange }: TilePictureProps) {
  const { isRecorderMode, isCompactPhone, localPreview } = useStageSurroundings()
  const Cover = isRecorderMode ? RecorderCoverPlaceholder : ParticipantAvatarCard
  const cover = <Cover participant={tile} />
  const isLarge = density === 'large'
  // A `fitMode` from the caller wins. Without one, a large tile gets 'meeting-camera', but on a
  // compact phone it gets 'cover' like the smaller tiles.
  const options: PictureOptions = {
    surfaceKind: isLarge ? SURFACE_KIND.FEATURED : SURFACE_KIND.GRID,
    fitMode: fitMode ?? (isLarge && !isCompactPhone ? 'meeting-camera' : 'cover'),
    coverPolicy: isLarge && isCompactPhone ? COVER_POLICY.PHONE_STAGE : COVER_POLICY.GALLERY,
    softBackdrop: true,
    placeholder: cover,
    onSourceAspectChange,
  }

  // Only an explicit false ends here. When the camera's state is undefined, the tracks decide.
  if (tile.isCameraOn === false) return cover
  if (tile.isLocal && (tile.videoTrack || localPreview)) return <OwnCamera {...options} tile={tile} />
  if (!tile.videoTrack) return cover
  // The card lies over the player and does not replace it, so the player stays mounted while the
  // video is not arriving.
  return (
    <>
      <AgoraTrackPlayer
        {...options}
        videoTrack={tile.videoTrack}
        coverUntilPainted
        recorderFrameGate={isRecorderMode}
        gateOwnerKey={`${tile.id}:camera`}
      />
      {tile.isVideoNotArriving && (
        <div data-tile-no-picture="true" role="status" className="absolute inset-0">
          {cover}
        </div>
      )}
    </>
  )
}
