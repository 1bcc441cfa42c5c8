import { UserCheck } from 'lucide-react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useHasLasted } from '@/lib/time/useHasLasted'

const ARRIVAL_MS = 500

/** The button on a toast about waiting guests. A press while it works does nothing. */
export function GuestAdmitButton({ label, onAct }: { label: string; onAct: () => Promise<void> }) {
  const t = useTranslation()
  const { run, isBusy } = useAction(onAct)
  // A new toast covers the one before. The button is disabled for a moment, so that a press meant
  // for the earlier guest doesn't admit this one.
  const isReadable = useHasLasted(true, ARRIVAL_MS)
  return (
    <Button
      size="sm"
      className="ml-auto"
      disabled={isBusy || !isReadable}
      aria-busy={isBusy}
      onClick={() => void run()}
    >
      {isBusy ? <Spinner /> : <UserCheck aria-hidden />}
      {isBusy ? t('Admitting...') : label}
    </Button>
  )
}
