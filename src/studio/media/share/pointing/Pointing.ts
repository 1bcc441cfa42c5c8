import { contractMarksIdOf } from '@protocol/contracts/live'
import { contractShare } from '@/contracts/live/share/contractShare'
import { text, translate } from '@/lib/language/translate'
import { createLiveRecord, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import type { RequestOutcome } from '@/realtime/room/client/actions/RoomActions'
import { shareIdOf } from '@/realtime/room/records/stage/screenShare'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { DEFAULT_PEN_COLOR } from '@/stage/sharing/pointing/palettes'
import type { AnnotationTool } from '@/stage/sharing/pointing/strokes'
import { deriveLive } from '../../../state/deriveLive'
import type { Studio } from '../../../state/Studio'
import { studioPart } from '../../../state/studioPart'

const LOCKED = text('Host locked your controls')
const LASER_OFF = text('The host has turned the laser pointer off')
const AUDIENCE = text('Only people on stage can draw or point')

function readFacts({ room, role, entry }: Studio) {
  const { screenShareState: share, laserPointerState: laser, hostControls } = room.get()
  const { canPresent, canPublish, canManage, areControlsLocked } = role.get()
  const { participantId } = entry.get()
  const holdsLaser = laser.isActive && laser.ownerParticipantId === participantId
  const mayPoint = !laser.disabled && (canPresent || hostControls.allowGuestLaserPointer)
  const mayDraw = canPresent || hostControls.allowGuestAnnotate
  const refusal = (isAllowed: boolean, otherwise: string) => {
    if (areControlsLocked) return LOCKED
    if (!canPublish) return AUDIENCE
    return isAllowed ? null : otherwise
  }
  const contract = contractShare.get()
  return {
    /**
     * What pen and laser apply to: the shared contract, which covers a shared screen, or else the
     * screen.
     */
    shareId: contract ? contractMarksIdOf(contract.groupId) : shareIdOf(share),
    target: contract ? ('contract' as const) : ('screen' as const),
    canClear: canManage || share.presenterId === participantId,
    holdsLaser,
    /** This person has the laser, and points with it at the shared screen. */
    pointsAtScreen: holdsLaser && laser.target !== 'contract',
    /** The name of whoever else holds it. */
    laserHolder: laser.isActive && !holdsLaser ? laser.ownerName || translate('Another participant') : null,
    isLaserOff: laser.disabled,
    /** Why this person may not, in English; null when they may. */
    laserRefusal: refusal(mayPoint, LASER_OFF),
    penRefusal: refusal(mayDraw, text('The host has turned annotation off')),
  }
}

/** Pen and laser of this person. Only one of them is in hand at a time. */
class Pointing {
  readonly facts: Live<ReturnType<typeof readFacts>>
  readonly pen = createLiveRecord<{ isOn: boolean; tool: AnnotationTool; color: string }>({
    isOn: false,
    tool: 'pen',
    color: DEFAULT_PEN_COLOR,
  })
  readonly #studio: Studio

  constructor(studio: Studio) {
    this.#studio = studio
    this.facts = deriveLive([studio.room, studio.entry, contractShare], () => readFacts(studio))
  }

  readonly togglePen = (): void => {
    this.pen.patch({ isOn: !this.pen.get().isOn })
    if (this.facts.get().holdsLaser) void this.#studio.room.get().emitLaserPointerRelease()
  }

  readonly toggleLaser = async (): Promise<void> => {
    const room = this.#studio.room.get()
    const { holdsLaser, shareId, target } = this.facts.get()
    if (holdsLaser) return reportFailure(room.emitLaserPointerRelease())
    this.pen.patch({ isOn: false })
    const color = studioSettings.get().laserPointerColor
    await reportFailure(room.emitLaserPointerClaim({ target, targetShareId: shareId, color }))
  }
}

const NO_LASER = text('Laser pointer unavailable')

/** The refusals of the room that a person can do something about. */
const REFUSALS = new Map<string | undefined, [title: string, description: string]>([
  ['in_use', [NO_LASER, text('Somebody else is using the laser pointer.')]],
  ['disabled_by_host', [NO_LASER, LASER_OFF]],
  [
    'too_large',
    [text('That drawing was not added'), text('There is no room for more drawings. Erase some first.')],
  ],
])

/** Says so when the room did not do what was asked of pen or laser. */
export async function reportFailure(request: Promise<RequestOutcome> | RequestOutcome): Promise<void> {
  const { allowed, success, reason } = await request
  if (allowed || success) return
  const [title, description] = REFUSALS.get(reason) ?? [
    text("That didn't reach the room"),
    text('Check your meeting connection and try again.'),
  ]
  toast.error(translate(title), { description: translate(description) })
}

export const pointingOf = studioPart((studio) => new Pointing(studio))
