/*
 * Lists the computer sounds that are shared without a picture, one line for each, and shows the
 * share's buttons below them. It renders nothing, not even the buttons, when there is no such
 * sound.
 */
import { Volume2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { displayNameOrFallback } from '@/realtime/room/records/participants/displayNames'
import type { RoomSounds } from './remoteSounds'

/** Says whose computer is heard, when they share its sound without a picture. */
export function AuxAudioNotice({
  auxAudio = [],
  participants,
  actions,
}: Pick<RoomSounds, 'auxAudio' | 'participants'> & {
  /** Buttons for the share, which has no picture to hold them. */
  actions?: ReactNode
}) {
  const t = useTranslation()
  const sources = auxAudio.filter(({ hasVideo }) => !hasVideo)
  if (sources.length === 0) return null
  // Looks for the owner's own tile and passes over screen share tiles, which can belong to the
  // same person. With no match or no usable name, the translated "Someone" is the fallback.
  const nameOf = (uid: string | null) =>
    displayNameOrFallback(
      participants.find((tile) => !tile.isScreenShare && tile.rawUid === uid)?.name,
      t('Someone'),
    )
  return (
    <div role="status" className="hv-stage-notices">
      {sources.map(({ uid, ownerUid }) => (
        <p key={uid} className="hv-stage-pill">
          <Volume2 aria-hidden className="size-4 shrink-0 text-stage-success" />
          <span className="truncate">
            {t('{name} is sharing computer audio', { name: nameOf(ownerUid) })}
          </span>
        </p>
      ))}
      {actions && <div className="pointer-events-auto">{actions}</div>}
    </div>
  )
}
