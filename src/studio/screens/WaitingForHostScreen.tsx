import { useEffect } from 'react'
import { useLocation, useParams } from 'react-router'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { SignInPrompt } from '@/entry/status-screens/SignInPrompt'
import { StatusPage, StatusWords } from '@/entry/status-screens/StatusPage'
import { useStartLabel } from '@/entry/status-screens/useStartLabel'
import { useTranslation } from '@/lib/language/translate'
import { useLatestPlan } from '../gate/lookups/useLatestPlan'
import { readStudioAddress } from '../gate/studioAddress'
import { retryMediaAccess } from '../media/access/followMediaAccess'
import { useStudio } from '../state/useStudio'

/** Where somebody waits who has come before the host. */
export function WaitingForHostScreen() {
  const t = useTranslation()
  const studio = useStudio()
  const entry = studio.entry.get()
  const latest = useLatestPlan(entry, readStudioAddress(useLocation().search, useParams().roomId))
  const startLabel = useStartLabel(latest.planned === undefined ? entry.planned : latest.planned)
  // Without a plan from the start, they have read already that it was called off or moved.
  const isCalledOff = entry.planned !== null && latest.closedBecause !== null
  useEffect(() => {
    // The gate says then what has become of the meeting.
    if (isCalledOff) window.location.reload()
  }, [isCalledOff])
  const tryAgain = () =>
    studio.mediaAccess.get().at === 'not-started' ? retryMediaAccess(studio) : window.location.reload()
  return (
    <StatusPage>
      <LoaderMark size={148} brand={entry.loaderBrand} />
      <StatusWords role="status" title={t('Waiting for the host')}>
        {t(
          "The host hasn't started this session yet. You'll be let in automatically once it starts — no need to refresh.",
        )}
      </StatusWords>
      {startLabel && (
        <p className="text-sm font-medium tabular-nums">{`${t('Scheduled start')}: ${startLabel}`}</p>
      )}
      <Button size="lg" variant="outline" onClick={tryAgain}>
        {t('Try again')}
      </Button>
      {!entry.user && <SignInPrompt />}
    </StatusPage>
  )
}
