/*
 * Draws what stands in for a web page or lies over it: a placeholder without an address, a loading
 * sign, a bar for slow pages and a panel for failures. None of these keeps state of its own.
 * PageFrame chooses among the last three from the page's state, and their buttons call back into
 * that page, whose new state then changes what is shown. The full panels cover the frame, while
 * the chip and the bar leave most of it visible.
 */
import { Globe, RefreshCw, TriangleAlert, X } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import type { EmbeddedPage, EmbeddedPageState } from './EmbeddedPage'

/** Previews are drawn at about half their size, so a panel's words are enlarged there. */
const PANEL =
  'pointer-events-auto absolute inset-0 flex flex-col items-center justify-center gap-3 bg-stage-tile p-4 text-center text-white in-data-[view=preview]:[zoom:1.5]'

/** A small dark label over a web page. */
export const CHIP =
  'absolute flex items-center gap-2 rounded-full bg-black/75 px-3 py-1.5 text-xs font-medium text-white ring-1 ring-white/10 backdrop-blur'

/**
 * The name is cut to one line, and an empty one falls back to the general title.
 */
export function PagePlaceholder({ name }: { name: string }) {
  const t = useTranslation()
  return (
    <div className={PANEL}>
      <span className="grid size-16 place-items-center rounded-2xl bg-linear-135 from-brand-purple to-brand-green">
        <Globe aria-hidden className="size-8" />
      </span>
      <p className="max-w-full truncate text-xl font-semibold">{name || t('Web overlay')}</p>
      <p className="text-white/70">{t('Add an HTTPS URL to preview the webpage.')}</p>
    </div>
  )
}

export function LoadingNotice({ isPreview }: { isPreview: boolean }) {
  const t = useTranslation()
  // In a preview the notice covers the frame and is announced as a status. On stage it is a chip
  // in the corner, hidden from screen readers.
  const look = isPreview
    ? { role: 'status', className: PANEL }
    : { 'aria-hidden': true, className: `${CHIP} right-3 bottom-3` }
  return (
    <div {...look}>
      <Spinner />
      {t('Loading webpage...')}
    </div>
  )
}

/**
 * Takes up only the bottom edge, so the page behind it can go on loading and be used. Both
 * handlers are passed on as bare functions, so they have to work without being called on `page`.
 */
export function SlowNotice({ page }: { page: EmbeddedPage }) {
  const t = useTranslation()
  return (
    <div className="pointer-events-auto absolute inset-x-0 bottom-0 flex items-center gap-2 bg-stage-tile/95 p-2 pl-4 text-sm text-white">
      <p className="flex-1">{t('This webpage is still loading.')}</p>
      <Button size="sm" variant="outline" onClick={page.open}>
        {t('Try Again')}
      </Button>
      <Button
        size="icon"
        variant="ghost"
        aria-label={t('Dismiss webpage loading notice')}
        onClick={page.dismissSlowNotice}
      >
        <X aria-hidden />
      </Button>
    </div>
  )
}

/**
 * Explains one failure and offers another attempt. The button is missing only if the check has
 * said canRetry: false, as for an unsafe target; without a check result it is there.
 */
export function FailurePanel({
  url,
  state,
  onRetry,
}: {
  url: string
  state: EmbeddedPageState
  onRetry: () => void
}) {
  const t = useTranslation()
  const { check, load } = state
  // Only a failed load carries this flag, so the state is compared first. It changes both the
  // sentence and the button, which then offers to cut the waiting short.
  const retriesByItself = load.at === 'failed' && load.retriesByItself
  // The most specific reason wins. A check's error comes first, with its values filled in: status
  // 404 gives "The webpage returned HTTP 404." before translation.
  const reason = () => {
    if (check?.error) return t(check.error.message, check.error.vars)
    // Reached only in a preview, because PageFrame does not count a slow page as failed on stage
    // and shows the host a SlowNotice instead.
    if (load.at === 'slow')
      return t('The webpage is taking longer than expected. Still loading, or try again.')
    if (retriesByItself) return t('This webpage is taking a short break. We will try again automatically.')
    return t('This webpage could not be loaded. Try again.')
  }
  return (
    <div role="status" className={PANEL}>
      <TriangleAlert aria-hidden className="size-8 shrink-0 text-stage-warning" />
      <p className="max-w-md text-lg font-medium text-balance">{reason()}</p>
      <p title={url} className="max-w-[min(100%,28rem)] shrink-0 truncate text-sm text-white/60">
        {url}
      </p>
      {check?.canRetry !== false && (
        <Button variant="outline" onClick={onRetry}>
          <RefreshCw aria-hidden />
          {retriesByItself ? t('Try Now') : t('Try Again')}
        </Button>
      )}
    </div>
  )
}
