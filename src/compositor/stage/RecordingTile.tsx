/*
 * Draws what surrounds one person's video in a recorded frame: shadow, rim, decorations, and an
 * avatar when the camera is off. The roster entry is first reduced to one set of tile facts, which
 * the avatar card and the decorations share. The look comes from the branding in the stage
 * surroundings, so the tile must be rendered inside that context.
 */
import { idText, textOf, type AnyRecord } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'
import type { TileFacts } from '@/stage/rules/tiles/TileFacts'
import { ParticipantAvatarCard } from '@/stage/tile/covers'
import { useStageSurroundings } from '@/stage/tile/StageSurroundings'
import { TileDecorations } from '@/stage/tile/TileDecorations'
import { tileFrameStyle } from '@/stage/tile/tileFrameStyle'
import { cornerRadiusPx, type Region } from './recordedLayout'

const SPEAKING_GLOW = '0 0 26px rgba(0,200,83,0.22)'
const SPEAKING_RING = 'inset 0 0 0 2px rgba(0,200,83,0.8)'
/** A mask that keeps only the rim of a gradient: the element's padding. */
const RIM_ONLY = 'linear-gradient(black 0 0) content-box exclude, linear-gradient(black 0 0)'

interface RecordingTileProps {
  region: Region
  /** The person's entry in the roster. */
  person: AnyRecord
  isActiveSpeaker: boolean
}

/** All of a person's tile but the video, which shows through from under the page. */
export function RecordingTile({
  region: { box, uid, isPanel },
  person,
  isActiveSpeaker,
}: RecordingTileProps) {
  const t = useTranslation()
  const frame = tileFrameStyle(useStageSurroundings().branding)
  // Shadow and radius belong on the tile's root, the rest on an inner layer. The rim mask sits on
  // that layer too, since on the root it would also cut away the avatar and the decorations.
  const { boxShadow, borderRadius: radius, ...rim } = frame.outer
  // Fields absent from the roster entry count as camera on and microphone open. The active speaker
  // holds until the next speaker event, so somebody who has muted since is not shown as speaking.
  const tile: TileFacts = {
    id: uid,
    rawUid: uid,
    uid,
    participantId: idText(person.participantId) || null,
    name: textOf(person.name) || t('Participant'),
    avatar: textOf(person.avatar),
    isMuted: person.micMuted === true,
    isCameraOn: person.cameraOn !== false,
    isSpeaking: isActiveSpeaker && person.micMuted !== true,
    isSpotlighted: !!person.spotlighted,
    hasRaisedHand: !!person.handRaised,
    isBRB: !!person.brb,
  }
  // Joining with the default comma gives a CSS list of shadows, and an empty string when neither
  // applies.
  const shadows = [boxShadow !== 'none' && boxShadow, tile.isSpeaking && SPEAKING_GLOW].filter(Boolean)
  return (
    <div
      role="group"
      aria-label={tile.name ?? undefined}
      data-tile-root=""
      data-tile-density="gallery"
      className="hv-tile absolute isolate"
      style={{ ...box, borderRadius: cornerRadiusPx(radius, box), boxShadow: shadows.join() }}
    >
      {!tile.isCameraOn && (
        <div className="absolute inset-0 overflow-hidden rounded-[inherit]">
          <ParticipantAvatarCard participant={tile} />
        </div>
      )}
      <div
        className="absolute inset-0 rounded-[inherit]"
        style={{ ...rim, mask: frame.isGradient ? RIM_ONLY : undefined }}
      />
      <TileDecorations tile={tile} density={isPanel ? 'sidePanel' : 'normal'} />
      {tile.isSpeaking && (
        <div className="absolute inset-0 z-35 rounded-[inherit]" style={{ boxShadow: SPEAKING_RING }} />
      )}
    </div>
  )
}
