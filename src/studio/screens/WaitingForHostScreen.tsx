import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { SignInPrompt } from '@/entry/status-screens/SignInPrompt'
import { StatusPage, StatusWords } from '@/entry/status-screens/StatusPage'
import { useStartLabel } from '@/entry/status-screens/useStartLabel'
import { useTranslation } from '@/lib/language/translate'
import { retryMediaAccess } from '../media/access/followMediaAccess'
import { useStudio } from '../state/useStudio'

/** Where somebody waits who has come before the host. */
export function WaitingForHostScreen() {
  const t = useTranslation()
  const studio = useStudio()
  const startLabel = useStartLabel(studio.entry.get().planned)
  const tryAgain = () =>
    studio.mediaAccess.get().at === 'not-started' ? retryMediaAccess(studio) : window.location.reload()
  return (
    <StatusPage>
      <LoaderMark size={148} brand={studio.entry.get().loaderBrand} />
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
      {!studio.entry.get().user && <SignInPrompt />}
    </StatusPage>
  )
}
