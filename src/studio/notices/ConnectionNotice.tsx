import { ShieldAlert, WifiOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { StudioNotice } from '../controls/StudioNotice'
import { useSettledValue } from '../runtime/useSettledValue'
import type { Studio } from '../state/Studio'
import { useStudio } from '../state/useStudio'

/** Most cuts heal sooner, and a notice would only make them look worse. */
const WORTH_A_WORD_MS = 2_000
/**
 * The browser requests a file that hangs again only after a reload, so the notice then offers one.
 */
const RELOAD_MAY_HELP_MS = 25_000

/** Whether this page has lost its media seat: the room gave it to another page or freed it. */
const hasLostSeat = async ({ room }: Studio) => (await room.get().confirmMediaSeat?.())?.holder === false

/**
 * Restores sound and picture. A page that has lost its seat must reload, to get another at the
 * room's door.
 */
async function reconnect(studio: Studio) {
  if (await hasLostSeat(studio)) window.location.reload()
  else await studio.media.get().rejoinFromTerminal()
}

function LostMediaNotice() {
  const t = useTranslation()
  const studio = useStudio()
  const [isTaken, setTaken] = useState(false)
  useEffect(() => void hasLostSeat(studio).then(setTaken), [studio])
  return (
    <StudioNotice
      icon={WifiOff}
      severity="error"
      title={t('Sound and picture are disconnected')}
      message={
        isTaken ? t('Your seat is in use on another device.') : t('Others cannot see or hear you right now.')
      }
    >
      <Button size="sm" onClick={() => void reconnect(studio)}>
        {t('Reconnect')}
      </Button>
    </StudioNotice>
  )
}

/** Says when the page has lost its room or its media, and what is being done about it. */
export function ConnectionNotice() {
  const t = useTranslation()
  const { room, media, mediaAccess } = useStudio()
  const link = useLive(
    room,
    ({ isReconnecting, roomServiceUnavailable, admissionBlockedReason, roomFinishing }) => ({
      isAway: isReconnecting || roomServiceUnavailable,
      isBlocked: admissionBlockedReason !== null,
      isFinishing: roomFinishing,
    }),
  )
  const session = useLive(
    media,
    ({ joined, error, connectionState, isConnectionRecovering, mediaConnectionLost }) => ({
      isJoined: joined,
      obstacle: joined ? null : error,
      isAway: connectionState === 'RECONNECTING' || isConnectionRecovering,
      isLost: mediaConnectionLost && !isConnectionRecovering,
    }),
  )
  const isAsking = useLive(mediaAccess, ({ at }) => at === 'asking')
  const isAway = useSettledValue(link.isAway || session.isAway, WORTH_A_WORD_MS)
  const isOutside = isAsking || !session.isJoined
  const isSlowToJoin = useHasLasted(isOutside, WORTH_A_WORD_MS)
  const isStuck = useHasLasted(isOutside, RELOAD_MAY_HELP_MS)

  const reload = (
    <Button size="sm" variant="outline" onClick={() => window.location.reload()}>
      {t('Reload')}
    </Button>
  )
  if (link.isBlocked)
    return (
      <StudioNotice
        icon={ShieldAlert}
        severity="warning"
        title={t('The room has not taken you in yet')}
        message={t('Close other tabs of this meeting, or reload this one.')}
      >
        {reload}
      </StudioNotice>
    )
  if (session.isLost) return <LostMediaNotice />
  if (session.obstacle)
    return (
      <StudioNotice
        icon={WifiOff}
        severity="error"
        title={t('Connection problem')}
        message={t(session.obstacle)}
      />
    )
  if (link.isFinishing) return <StudioNotice title={t('The last session in this room is still closing…')} />
  if (isStuck)
    return (
      <StudioNotice
        severity="warning"
        title={t('Still connecting')}
        message={t('This is taking longer than usual.')}
      >
        {reload}
      </StudioNotice>
    )
  if (isAway) return <StudioNotice severity="warning" title={t('Reconnecting…')} />
  return isSlowToJoin ? <StudioNotice title={t('Connecting…')} /> : null
}
