import { CircleCheck, Play, Radio, UserCheck } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useReadPress } from '@/lib/time/useReadPress'
import { StudioControl } from '../../controls/StudioControl'
import { askToEnd, isWebinarRunning } from '../../session/ending/askToEnd'
import { admitAllWaiting, askToStartWebinar } from '../../session/webinar/startWebinar'
import type { Studio } from '../../state/Studio'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { describeWebinarButton } from '../topBarWords'

const DEEDS = {
  start: { icon: Play, tone: 'on', run: askToStartWebinar },
  admit: { icon: UserCheck, tone: 'on', run: admitAllWaiting },
  end: { icon: Radio, tone: 'danger', run: (studio: Studio) => askToEnd(studio, 'webinar') },
  wait: { icon: Radio, tone: 'plain', run: null },
  nothing: { icon: CircleCheck, tone: 'plain', run: null },
} as const

/** The webinar's only button. It starts the webinar, admits the audience, and shows the state. */
export default function WebinarControl() {
  const t = useTranslation()
  const studio = useStudio()
  const { sessionType, isStream } = useStudioRole()
  const {
    caption,
    label,
    tooltip = label,
    does,
  } = describeWebinarButton({
    isStream,
    change: useLive(studio.session, ({ webinarChange }) => webinarChange),
    ...useLive(studio.room, (room) => ({
      isLaunchPending: !room.rosterIncludesSelf,
      isStarted: isWebinarRunning(room),
      hasEnded: !!room.snapshot?.webinarEndedAt,
      hasWaitingRoom: room.hostControls.waitingRoomEnabled,
    })),
  })
  const { icon, tone, run } = DEEDS[does]
  const press = useReadPress(does)
  // A live stream starts with "Go Live".
  if (sessionType === 'livestream') return null
  return (
    <StudioControl
      {...{ icon, tone }}
      caption={t(caption)}
      label={t(label)}
      tooltip={t(tooltip)}
      isBusy={does === 'wait'}
      isMain
      unavailableReason={run ? null : t(tooltip)}
      onClick={() => press(() => run?.(studio))}
    />
  )
}
