/*
 * Chooses what stands in the place of a shared screen and draws it. `ShareView` decides between
 * the own capture, a remote track and a cover. Both kinds of picture go through `SharedScreen`,
 * which supplies the frame, zoom and drawing layers, while the caller supplies the player. The
 * player reports its video element and aspect ratio back, and the frame and layers depend on them.
 */
import { type ReactNode, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { SURFACE_KIND } from '@/realtime/local-media/surfaces/fitRules'
import { getCaptureSettings } from '@/realtime/local-media/surfaces/trackTools'
import { BrowserAudioTrackPlayer } from '../audio/BrowserAudioTrackPlayer'
import { contentRoom } from '../contentRoom'
import { AgoraTrackPlayer } from '../players/AgoraTrackPlayer'
import { BrowserVideoSurface } from '../players/BrowserVideoSurface'
import type { PictureOptions } from '../players/PictureBox'
import { trackKeyOf } from '../players/trackIdentity'
import { RecorderCoverPlaceholder } from '../tile/covers'
import { type StageParticipant, useStageSurroundings } from '../tile/StageSurroundings'
import { PinchZoomSurface } from './PinchZoomSurface'
import { SharedContentFrame } from './SharedContentFrame'
import { HidePreviewButton, SelfSharePlaceholder, ShareLoadingPlaceholder } from './sharePlaceholders'

/**
 * What the stage passes through to whichever kind of share is shown. `ShareView` itself reads only
 * the stream and the sharer's name.
 */
export interface ShareViewOptions {
  /** What this page shares. */
  screenStream?: MediaStream | null
  isSharePaused?: boolean
  sharerName?: string | null
  /** Drawing and laser, as large as the shared picture. They choose whether to take presses. */
  shareLayers?: (share: { isOwn: boolean }) => ReactNode
  /** A pen or the laser is switched on: fingers point instead of zooming. */
  isPointingOnShare?: boolean
  /** Buttons under the shared picture. */
  shareActions?: ReactNode
}

/**
 * The picture is shown whole, which `PinchZoomSurface` relies on when it measures the picture
 * inside its container.
 */
const SCREEN = { surfaceKind: SURFACE_KIND.SCREEN_SHARE, fitMode: 'contain' } as const

interface SharedScreenProps extends ShareViewOptions {
  isOwn: boolean
  /**
   * Must pass the given options on to its player, or the element and aspect ratio never reach the
   * frame and no layers appear.
   */
  renderPlayer: (options: PictureOptions) => ReactNode
  children?: ReactNode
}

/**
 * Draws the parts that own and remote shares have in common. Zooming is on only for a phone stage
 * without a pointing tool, since both would need the same fingers.
 */
function SharedScreen({ isOwn, renderPlayer, children, ...options }: SharedScreenProps) {
  const t = useTranslation()
  const { isPhoneStage } = useStageSurroundings()
  // Held as state, not in a ref, so that the frame renders again when the player changes its
  // element.
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)
  // Null until the player reports it. Drawing layers wait for it, as they must match the picture's
  // size.
  const [aspect, setAspect] = useState<number | null>(null)
  const hasCards = useLive(contentRoom, ({ cards }) => cards.length > 0)
  return (
    <div
      className={cn(
        'hv-share',
        options.shareActions ? 'hv-share-with-actions' : '',
        hasCards && 'justify-start',
      )}
    >
      <SharedContentFrame
        videoElement={video}
        aspect={aspect}
        isPhoneStage={isPhoneStage}
        isPaused={options.isSharePaused}
      >
        <PinchZoomSurface enabled={isPhoneStage && !options.isPointingOnShare}>
          <section aria-label={t('Shared screen')} className="absolute inset-0 [container-type:size]">
            {renderPlayer({ ...SCREEN, onVideoElementChange: setVideo, onSourceAspectChange: setAspect })}
            {aspect && (
              <div data-share-picture="" className="hv-share-picture pointer-events-none">
                {options.shareLayers?.({ isOwn })}
              </div>
            )}
          </section>
        </PinchZoomSurface>
      </SharedContentFrame>
      {options.shareActions}
      {children}
    </div>
  )
}

/**
 * Shows the sharer either a placeholder or a preview of the running capture. While the preview can
 * be hidden, the hide button takes the place of the given share actions.
 */
function OwnShare({ track, ...options }: ShareViewOptions & { track: MediaStreamTrack }) {
  // Both `not-asked` and `hidden` show the placeholder, but only `hidden` moves the focus there,
  // because the button that was just pressed is gone.
  const [preview, setPreview] = useState<'not-asked' | 'shown' | 'hidden'>('not-asked')
  const surface = getCaptureSettings(track).displaySurface
  const sound = options.screenStream?.getAudioTracks().find(isRunning)
  // Previewing a surface that holds this very page would repeat the picture inside itself, so the
  // preview waits to be asked for. A track that reports no surface skips this step, as it has
  // nothing to name in the placeholder.
  if (surface && preview !== 'shown')
    return (
      <SelfSharePlaceholder
        surface={surface}
        pointing={options.isPointingOnShare}
        takesFocus={preview === 'hidden'}
        onShowPreview={() => setPreview('shown')}
      />
    )
  return (
    <SharedScreen
      {...options}
      isOwn
      shareActions={
        surface ? <HidePreviewButton takesFocus onHide={() => setPreview('hidden')} /> : options.shareActions
      }
      renderPlayer={(picture) => (
        <BrowserVideoSurface
          {...picture}
          track={track}
          paused={options.isSharePaused}
          placeholder={<ShareLoadingPlaceholder />}
        />
      )}
    >
      {sound && <BrowserAudioTrackPlayer track={sound} muted />}
    </SharedScreen>
  )
}

/**
 * An ended track never starts again, so it counts as no track at all.
 */
const isRunning = (track: MediaStreamTrack) => track.readyState !== 'ended'

/** The screen that is shared: somebody else's, the own one, or a cover while its picture is on the way. */
export function ShareView({ share, ...options }: ShareViewOptions & { share: StageParticipant }) {
  const t = useTranslation()
  const { isRecorderMode } = useStageSurroundings()
  const { videoTrack } = share
  // For viewers this cover serves both before the track arrives and, outside the recorder, until
  // the player has painted it.
  const loading = <ShareLoadingPlaceholder ownerName={options.sharerName} />
  // Stays undefined for a remote share, even if this page has a stream of its own.
  const ownTrack = share.isLocal ? options.screenStream?.getVideoTracks().find(isRunning) : undefined

  // The key makes a new capture start afresh, so a preview that was shown for the last one must be
  // asked for again.
  if (ownTrack) return <OwnShare key={ownTrack.id} {...options} track={ownTrack} />
  // A local share never plays its `videoTrack` here; without a running capture it falls through to
  // the message below.
  if (videoTrack && !share.isLocal)
    return (
      <SharedScreen
        key={share.id}
        {...options}
        isOwn={false}
        renderPlayer={(picture) => (
          <AgoraTrackPlayer
            {...picture}
            videoTrack={videoTrack}
            coverUntilPainted
            recorderFrameGate={isRecorderMode}
            gateOwnerKey={`${share.id}:screen:${trackKeyOf(videoTrack)}`}
            placeholder={isRecorderMode ? <RecorderCoverPlaceholder participant={share} /> : loading}
          />
        )}
      />
    )
  // The local page knows that its capture is gone, and a recording should not show a loading
  // cover, so both get a plain message.
  if (share.isLocal || isRecorderMode)
    return <p className="grid size-full place-items-center text-sm text-white/60">{t('No shared content')}</p>
  // What remains is a viewer whose remote track has not arrived yet.
  return <section aria-label={t('Shared screen')}>{loading}</section>
}
