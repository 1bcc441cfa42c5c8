/*
 * Draws one participant's tile as nested layers: an outer box with the brand's border or gradient,
 * an inner box that clips the picture, and above them the decorations and a highlight. The picture
 * sits alone inside an error boundary, so when it throws while rendering, a retry button takes its
 * place and the name, badges and pin stay. The boundary gets a key built from the participant's
 * track and camera facts.
 */
import { RotateCw } from 'lucide-react'
import { memo } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { getSdkMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import { displayNameOrFallback } from '@/realtime/room/records/participants/displayNames'
import { trackKeyOf } from '../players/trackIdentity'
import { StageErrorBoundary } from './StageErrorBoundary'
import { type StageParticipant, useStageSurroundings } from './StageSurroundings'
import { TileDecorations, type TileDecorationsProps } from './TileDecorations'
import { tileFrameStyle } from './tileFrameStyle'
import { TilePicture, type TilePictureProps } from './TilePicture'
import './tile.css'

/** Changes whenever a failed picture may work again. */
function videoResetKey({ id, videoTrack, isCameraOn, avatar }: StageParticipant): string {
  // Facts that are missing become empty text in the key. A person "p1" with no track, camera off
  // and no avatar gives "p1::::::false:false".
  const capture = getSdkMediaStreamTrack(videoTrack)
  const facts = [capture?.id, capture?.readyState, capture?.enabled, capture?.muted]
  // The avatar counts only as present or absent, so swapping one photo address for another leaves
  // the key as it was.
  return [id, videoTrack && trackKeyOf(videoTrack), ...facts, isCameraOn, !!avatar].join(':')
}

interface StageTileProps extends TileDecorationsProps, Pick<TilePictureProps, 'fitMode'> {
  /**
   * The tile adds its own id to the aspect, so one handler can serve many tiles.
   */
  onSourceAspectChange?: (tileId: string, aspect: number) => void
}

/** One person on the stage: the brand's frame, their picture, and what lies on it. It fills the box that it is in. */
export const StageTile = memo(function StageTile({
  fitMode,
  onSourceAspectChange,
  ...props
}: StageTileProps) {
  // `memo` compares props shallowly: a changed participant must arrive as a new object, or the
  // tile keeps its old look.
  const t = useTranslation()
  const { tile, density } = props
  const frame = tileFrameStyle(useStageSurroundings().branding)
  const name = displayNameOrFallback(tile.name, t('Participant'))
  const renderRetry = ({ retry }: { retry: () => void }) => (
    <button
      type="button"
      aria-label={t('Retry video for {name}', { name })}
      className="hv-stage-button focus-ring absolute inset-0 m-auto size-11"
      onClick={retry}
    >
      <RotateCw aria-hidden className="size-4" />
    </button>
  )
  return (
    <div
      role="group"
      aria-label={name}
      data-tile-root=""
      data-tile-density={density === 'normal' ? 'gallery' : undefined}
      data-speaking={tile.isSpeaking ? '' : undefined}
      className="hv-tile"
    >
      <div className="size-full" style={frame.outer}>
        <div className="relative size-full overflow-hidden bg-stage-tile" style={frame.inner}>
          <StageErrorBoundary resetKey={videoResetKey(tile)} renderFallback={renderRetry}>
            <TilePicture
              tile={tile}
              density={density}
              fitMode={fitMode}
              onSourceAspectChange={(aspect) => onSourceAspectChange?.(tile.id, aspect)}
            />
          </StageErrorBoundary>
        </div>
      </div>
      <TileDecorations {...props} />
      <div aria-hidden className="hv-tile-highlight" style={{ borderRadius: frame.outer.borderRadius }} />
    </div>
  )
})
