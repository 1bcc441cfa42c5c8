/*
 * Lays the name, status badges, brand logo and pin button over a tile's picture. Branding, host,
 * recorder mode and phone mode come from the stage's surroundings; together with the tile's facts
 * and density they decide which pieces appear and in which corner. The name is either the host's
 * lower third, a name tag or nothing. An overlay that the surroundings supply comes last in the
 * markup.
 */
import { Pin } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { clamp } from '@/lib/numbers'
import { showsHostLogo, showsHostWords } from '../rules/tiles/hostTile'
import { SpeakingBadge, TileStatusBadge, tileStatusesOf } from './badges'
import { HostLowerThird, LowerThirdAnchor } from './HostLowerThird'
import { ParticipantNameTag } from './ParticipantNameTag'
import { type StageParticipant, type TileDensity, useStageSurroundings } from './StageSurroundings'

export interface TileDecorationsProps {
  tile: StageParticipant
  density: TileDensity
  hidesName?: boolean
  isPinned?: boolean
  /** Pins the tile, or lets it go when it is the pinned one. */
  onPin?: (tileId: string) => void
}

function TileName({ tile, density }: TileDecorationsProps) {
  const { branding, host, isRecorderMode, onRenameSelfParticipant } = useStageSurroundings()
  if (showsHostWords(tile, branding, host))
    return (
      <LowerThirdAnchor>
        <HostLowerThird branding={branding} isMuted={tile.isMuted} />
      </LowerThirdAnchor>
    )
  // This test comes after the host's words, so a brand that hides participant names still shows
  // the host's lower third.
  if (branding.hideParticipantNames) return null
  const isSmall = density === 'small'
  // Small tiles get the short name, except in a recording. Renaming is offered only on the
  // person's own tile, and not when it is small.
  return (
    <ParticipantNameTag
      participant={tile}
      isShort={isSmall && !isRecorderMode}
      onRename={tile.isLocal && !isSmall ? onRenameSelfParticipant : undefined}
    />
  )
}

function HostLogo({ isThumbnail }: { isThumbnail: boolean }) {
  const t = useTranslation()
  // The size is clamped: a `logoSize` of 200 becomes 36 px in a thumbnail and 120 px elsewhere,
  // and 10 becomes 24 px in both. The image's `key` is its address, because `onError` hides the
  // element itself; a reused element would stay hidden after the brand changes to a logo that
  // loads.
  const { logoUrl, logoSize, logoPosition } = useStageSurroundings().branding
  return (
    <img
      key={logoUrl}
      src={logoUrl}
      alt={t('Logo')}
      referrerPolicy="no-referrer"
      data-tile-brand-logo=""
      data-tile-brand-logo-position={logoPosition === 'top-left' ? 'top-left' : 'top-right'}
      className={
        isThumbnail
          ? 'max-h-[30cqh] max-w-[40cqw] object-contain'
          : 'max-h-[40cqh] max-w-[45cqw] object-contain'
      }
      style={{ height: clamp(logoSize, 24, isThumbnail ? 36 : 120) }}
      onError={({ currentTarget }) => (currentTarget.hidden = true)}
    />
  )
}

function PinButton({ isPinned, onClick }: { isPinned?: boolean; onClick: () => void }) {
  const t = useTranslation()
  const label = isPinned ? t('Unpin this participant') : t('Pin this participant')
  return (
    <div data-tile-actions="" data-pinned={isPinned ? '' : undefined} className="hv-tile-actions">
      <button
        type="button"
        title={label}
        aria-label={label}
        className="hv-pin-button focus-ring"
        onClick={onClick}
      >
        <Pin aria-hidden className="size-3.5" />
      </button>
    </div>
  )
}

/** Everything that lies on a tile's picture: name, badges, logo and pin. */
export function TileDecorations(props: TileDecorationsProps) {
  const { tile, density, isPinned, onPin } = props
  const { branding, host, isRecorderMode, isPhoneStage, renderTileOverlay } = useStageSurroundings()
  // A side panel tile counts as a thumbnail for logo, badges and pin, but `TileName` shortens only
  // for 'small'.
  const isThumbnail = density === 'small' || density === 'sidePanel'
  const statuses = tileStatusesOf(tile)
  const logo = showsHostLogo(tile, branding, host) && <HostLogo isThumbnail={isThumbnail} />
  // One status badge is enough to send the logo to the left corner, whatever the brand asks for,
  // since the badges stand in the right one.
  const isLogoLeft = branding.logoPosition === 'top-left' || statuses.length > 0
  const hasRoomForPin = !isPhoneStage || !isThumbnail
  // On a phone a thumbnail offers no pin, unless it is the pinned tile: that one keeps its button,
  // so that it can be let go.
  const canPin = onPin && !isRecorderMode && (isPinned || hasRoomForPin)
  return (
    <div className="hv-tile-decorations">
      <div className="hv-tile-corner left-(--hv-left) flex-col">
        {tile.isSpeaking && <SpeakingBadge tile={tile} />}
        {isLogoLeft && logo}
      </div>
      <div className="hv-tile-corner right-(--hv-right) flex-row-reverse">
        {statuses.length > 0 && (
          <div
            data-tile-status-badges=""
            className="flex flex-col items-end gap-1 [@container(height<7rem)]:flex-row"
          >
            {statuses.map((status) => (
              <TileStatusBadge key={status} status={status} compact={isThumbnail || statuses.length > 1} />
            ))}
          </div>
        )}
        {!isLogoLeft && logo}
        {canPin && <PinButton isPinned={isPinned} onClick={() => onPin(tile.id)} />}
      </div>
      {!props.hidesName && <TileName {...props} />}
      {renderTileOverlay?.(tile)}
    </div>
  )
}
