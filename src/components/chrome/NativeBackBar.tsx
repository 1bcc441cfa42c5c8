import { ArrowLeft } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useTranslation } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'

/** The router numbers its history entries; 0 is the one that the page was opened with. */
function routerHistoryIndex(): number {
  const state: unknown = window.history.state
  const index = typeof state === 'object' && state !== null && 'idx' in state ? Number(state.idx) : 0
  return Number.isFinite(index) ? index : 0
}

/** Some browsers don't say whether there is a page to go back to, but all count their entries. */
const canBrowserGoBack = (): boolean => {
  const { navigation } = window as { navigation?: { canGoBack: boolean } }
  return navigation?.canGoBack ?? window.history.length > 1
}

/** The way back in the phone app, where no browser bar offers one. */
export function NativeBackBar() {
  const t = useTranslation()
  const navigate = useNavigate()
  const goBack = () => {
    if (routerHistoryIndex() > 0) void navigate(-1)
    else if (canBrowserGoBack()) window.history.back()
    else void navigate(createPageUrl('Dashboard'), { replace: true })
  }
  return (
    <nav
      aria-label={t('Back')}
      className="sticky top-0 z-30 flex h-(--hv-native-app-bar) items-center border-b border-border bg-background/90 px-1 backdrop-blur"
    >
      <button
        type="button"
        onClick={goBack}
        className="focus-ring inline-flex h-11 items-center gap-2 rounded-lg px-3 text-base font-medium"
      >
        <ArrowLeft aria-hidden className="size-5" />
        {t('Back')}
      </button>
    </nav>
  )
}
