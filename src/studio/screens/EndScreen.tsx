import { useState } from 'react'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { StatusPicture, StatusPage, StatusWords } from '@/entry/status-screens/StatusPage'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { toast } from '@/lib/toasts/toast'
import type { SessionNoun } from '@/public/model/page/sessionNoun'
import { useSessionNounTranslator } from '@/public/replay/useSessionNounTranslator'
import { leaveStudio } from '../session/leaving/leaveStudio'
import { afterEndUrl, studioExitUrl } from '../session/routing/exitAddresses'
import { exitCategoryOf } from '../session/routing/routeForcedLeave'
import type { Studio } from '../state/Studio'
import { useStudio, useStudioRole } from '../state/useStudio'
import { describeEnd } from './describeEnd'
import { endRecoveringVisit } from './visitRequests'

function returnHome(
  studio: Studio,
  reason: string,
  { isHostEnded, offersRejoin }: ReturnType<typeof describeEnd>,
) {
  const { navigate } = studio.gate
  if (isHostEnded) return navigate(afterEndUrl(studio))
  if (offersRejoin) {
    const keepsSeat = reason === 'session_state_unavailable' || reason === 'visit_state_recovering'
    return keepsSeat ? navigate('/') : leaveStudio(studio, 'Rate-limited manager return to home:')
  }
  const category = reason === 'rate_limited' ? reason : exitCategoryOf(reason)
  return navigate(category ? studioExitUrl(studio, category) : '/')
}

function EndVisitButton() {
  const t = useTranslation()
  const { entry, gate } = useStudio()
  const [isEnding, setIsEnding] = useState(false)
  const end = async () => {
    const title = text(
      'End this visit for everyone? The patient and specialist will be removed from the call.',
    )
    const question = {
      title,
      confirmLabel: text('End visit for everyone'),
      cancelLabel: text('Cancel'),
      tone: 'danger',
    } as const
    if (!(await confirmDialog(question))) return
    setIsEnding(true)
    const failure = await endRecoveringVisit(entry.get().room.key)
    setIsEnding(false)
    if (failure) toast.error(t(failure))
    else await gate.navigate('/')
  }
  return (
    <Button size="lg" variant="destructive" disabled={isEnding} onClick={() => void end()}>
      {isEnding ? t('Ending visit...') : t('End visit for everyone')}
    </Button>
  )
}

const NOUNS = new Map<string, SessionNoun>([
  ['webinar', 'webinar'],
  ['livestream', 'live stream'],
])

/** Says why the session is over for this person. */
export function EndScreen() {
  const studio = useStudio()
  const { canManage, shownType } = useStudioRole()
  const t = useSessionNounTranslator(NOUNS.get(shownType) ?? 'meeting')
  const details = useLive(studio.room, ({ forceDisconnectDetails }) => forceDisconnectDetails)
  const { registrationToken, loaderBrand } = studio.entry.get()
  const reason = details?.reason ?? ''
  const end = describeEnd({
    isEnded: useLive(studio.session, ({ isEnded }) => isEnded),
    reason,
    wasLinkPresented: details?.registrationPresented === true || registrationToken !== '',
    isWebinar: shownType === 'webinar',
    canManage,
  })
  const isVisitInTrouble = reason === 'visit_state_recovering'
  return (
    <StatusPage>
      {isVisitInTrouble ? <StatusPicture>!</StatusPicture> : <LoaderMark size={132} brand={loaderBrand} />}
      <StatusWords role={isVisitInTrouble ? 'alert' : 'status'} title={t(end.title)}>
        {t(end.message)}
      </StatusWords>
      <div className="flex w-full max-w-xs flex-col gap-2">
        {end.offersRejoin && (
          <Button size="lg" onClick={() => window.location.reload()}>
            {t('Rejoin session')}
          </Button>
        )}
        {end.offersRejoin && isVisitInTrouble && canManage && <EndVisitButton />}
        <Button
          size="lg"
          variant={end.offersRejoin ? 'outline' : 'default'}
          onClick={() => void returnHome(studio, reason, end)}
        >
          {t('Return to home')}
        </Button>
      </div>
    </StatusPage>
  )
}
