import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

export interface PageTurnerProps {
  /** Its name for screen readers. */
  label: string
  /** Which page is shown, in words. */
  position: string
  /** Without the function, the button is disabled. */
  onBack?: () => void
  onNext?: () => void
}

/** Leads through the pages under a long list. */
export function PageTurner({ label, position, onBack, onNext }: PageTurnerProps) {
  const t = useTranslation()
  return (
    <nav aria-label={label} className="flex items-center justify-between gap-3">
      <Button variant="outline" disabled={!onBack} onClick={onBack}>
        <ChevronLeft aria-hidden />
        {t('Previous')}
      </Button>
      <p aria-live="polite" className="text-sm text-muted-foreground tabular-nums">
        {position}
      </p>
      <Button variant="outline" disabled={!onNext} onClick={onNext}>
        {t('Next')}
        <ChevronRight aria-hidden />
      </Button>
    </nav>
  )
}
