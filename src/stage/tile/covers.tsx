import { type ReactNode, useState } from 'react'
import { initialsOf } from '@/lib/initials'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { sanitizeImageUrl } from '@/lib/safety/recordImages'
import { displayNameOrFallback } from '@/realtime/room/records/participants/displayNames'
import type { TileFacts } from '../rules/tiles/TileFacts'
import { tileVideoStatus } from '../rules/tiles/tileVideoStatus'
import './tile.css'

interface CoverProps {
  participant: TileFacts
}

/** Says who is there and why there is no picture: with the initials, or with the photo that it is given. */
function ParticipantIdentityCard({ participant, children }: CoverProps & { children?: ReactNode }) {
  const t = useTranslation()
  const { statusKind, statusLabel } = tileVideoStatus(participant, t)
  const isLoading = statusKind === 'no-video' || statusKind === 'camera-reconnecting'
  return (
    <div data-tile-identity-fallback="" className="hv-cover">
      <div
        data-tile-identity-mark=""
        data-tile-loading={isLoading ? 'true' : undefined}
        className={cn('hv-identity-mark', children && 'hv-identity-photo')}
      >
        {children ?? <span aria-hidden>{initialsOf(displayNameOrFallback(participant.name))}</span>}
      </div>
      <span data-tile-status-chip="" data-tile-status-kind={statusKind} className="hv-status-chip">
        {statusLabel}
      </span>
    </div>
  )
}

/** The identity card with the person's photo, or with their initials when there is none that loads. */
export function ParticipantAvatarCard({ participant }: CoverProps) {
  const t = useTranslation()
  const [failedAddress, setFailedAddress] = useState<string | null>(null)
  const address = sanitizeImageUrl(participant.avatar)
  const name = displayNameOrFallback(participant.name)
  if (!address || address === failedAddress) return <ParticipantIdentityCard participant={participant} />
  return (
    <ParticipantIdentityCard participant={participant}>
      <img
        src={address}
        alt={name ? `${name} profile picture` : t('Profile picture')}
        loading="lazy"
        referrerPolicy="no-referrer"
        className="size-full object-cover"
        onError={() => setFailedAddress(address)}
      />
    </ParticipantIdentityCard>
  )
}

/** The cover in a recording, which tells nothing of the recorder's own connection. */
export const RecorderCoverPlaceholder = ({ participant }: CoverProps) => (
  <ParticipantAvatarCard participant={{ ...participant, isCameraOn: false, isVideoFallback: false }} />
)
