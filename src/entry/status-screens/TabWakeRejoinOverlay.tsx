/*
 * Lies over the whole page while the meeting is rejoined, and offers a reload if that drags on. It
 * doesn't do the rejoining or notice its end; the parent has to take it away.
 */
import type { LoaderBrand } from '@/components/loading/loaderBrand'
import { LoaderMark } from '@/components/loading/LoaderMark'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { StatusPage, StatusWords } from './StatusPage'

const SLOW_AFTER_MS = 12_000

/** Covers the page while a tab that the browser had put to sleep rejoins its meeting. */
export function TabWakeRejoinOverlay({ loaderBrand }: { loaderBrand?: LoaderBrand | null }) {
  const t = useTranslation()
  // The condition is constantly true, so the twelve seconds count from the moment the overlay
  // appears. After that the text changes and the reload button joins the loader, which stays.
  const isSlow = useHasLasted(true, SLOW_AFTER_MS)
  return (
    <StatusPage className="fixed inset-0 z-250">
      <LoaderMark size={132} brand={loaderBrand} />
      <StatusWords role="status" title={t('Rejoining your meeting…')}>
        {isSlow ? t('This is taking longer than usual.') : t('This tab went to sleep. Reconnecting you now.')}
      </StatusWords>
      {isSlow && (
        <Button size="lg" onClick={() => window.location.reload()}>
          {t('Reload')}
        </Button>
      )}
    </StatusPage>
  )
}
