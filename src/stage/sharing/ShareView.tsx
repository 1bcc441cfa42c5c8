import { type ReactNode, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { SURFACE_KIND } from '@/realtime/local-media/surfaces/fitRules'
import { getCaptureSettings } from '@/realtime/local-media/surfaces/trackTools'
import { BrowserAudioTrackPlayer } from '../audio/BrowserAudioTrackPlayer'
import { AgoraTrackPlayer } from '../players/AgoraTrackPlayer'
import { BrowserVideoSurface } from '../players/BrowserVideoSurface'
import type { PictureOptions } from '../players/PictureBox'
import { trackKeyOf } from '../players/trackIdentity'
import { RecorderCoverPlaceholder } from '../tile/covers'
import { type StageParticipant, useStageSurroundings } from '../tile/StageSurroundings'
import { PinchZoomSurface } from './PinchZoomSurface'
import { SharedContentFrame } from './SharedContentFrame'
import { HidePreviewButton, SelfSharePlaceholder, ShareLoadingPlaceholder } from './sharePlaceholders'

export interface ShareViewOptions {
  /** What this page shares. */
  screenStream?: MediaStream | null
  isSharePaused?: boolean
  sharerName?: string | null
  /** Drawing and laser. Their box is the shared picture itself, and takes no pointer input unless they do. */
  shareLayers?: (share: { isOwn: boolean }) => ReactNode
  /** A pen or the laser is switched on: fingers point instead of zooming. */
  isPointingOnShare?: boolean
  /** Buttons in the share's top left corner. */
  shareActions?: ReactNode
}

const SCREEN = { surfaceKind: SURFACE_KIND.SCREEN_SHARE, fitMode: 'contain' } as const

interface SharedScreenProps extends ShareViewOptions {
  isOwn: boolean
  renderPlayer: (options: PictureOptions) => ReactNode
  children?: ReactNode
}

function SharedScreen({ isOwn, renderPlayer, children, ...options }: SharedScreenProps) {
  const t = useTranslation()
  const { isPhoneStage } = useStageSurroundings()
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)
  const [aspect, setAspect] = useState<number | null>(null)
  return (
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
      {options.shareActions && (
        <div className="hv-share-top left-[max(0.75rem,env(safe-area-inset-left))] flex gap-2">
          {options.shareActions}
        </div>
      )}
      {children}
    </SharedContentFrame>
  )
}

function OwnShare({ track, ...options }: ShareViewOptions & { track: MediaStreamTrack }) {
  const [preview, setPreview] = useState<'not-asked' | 'shown' | 'hidden'>('not-asked')
  const surface = getCaptureSettings(track).displaySurface
  const sound = options.screenStream?.getAudioTracks().find(isRunning)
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
      renderPlayer={(picture) => (
        <BrowserVideoSurface
          {...picture}
          track={track}
          paused={options.isSharePaused}
          placeholder={<ShareLoadingPlaceholder />}
        />
      )}
    >
      {surface && <HidePreviewButton takesFocus onHide={() => setPreview('hidden')} />}
      {sound && <BrowserAudioTrackPlayer track={sound} muted />}
    </SharedScreen>
  )
}

const isRunning = (track: MediaStreamTrack) => track.readyState !== 'ended'

/** The screen that is shared: somebody else's, the own one, or a cover while its picture is on the way. */
export function ShareView({ share, ...options }: ShareViewOptions & { share: StageParticipant }) {
  const t = useTranslation()
  const { isRecorderMode } = useStageSurroundings()
  const { videoTrack } = share
  const loading = <ShareLoadingPlaceholder ownerName={options.sharerName} />
  const ownTrack = share.isLocal ? options.screenStream?.getVideoTracks().find(isRunning) : undefined

  if (ownTrack) return <OwnShare key={ownTrack.id} {...options} track={ownTrack} />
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
  if (share.isLocal || isRecorderMode)
    return <p className="grid size-full place-items-center text-sm text-white/60">{t('No shared content')}</p>
  return <section aria-label={t('Shared screen')}>{loading}</section>
}
