import { UserCheck } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { useHasLasted } from '@/lib/time/useHasLasted'

const ARRIVAL_MS = 500

/** The button on a toast about waiting guests. A press while it works does nothing. */
export function GuestAdmitButton({ label, onAct }: { label: string; onAct: () => Promise<void> }) {
  const t = useTranslation()
  const [isBusy, setIsBusy] = useState(false)
  // A new toast covers the one before. The button is disabled for a moment, so that a press meant
  // for the earlier guest doesn't admit this one.
  const isReadable = useHasLasted(true, ARRIVAL_MS)
  const act = () => {
    setIsBusy(true)
    void onAct().finally(() => setIsBusy(false))
  }
  return (
    <Button size="sm" className="ml-auto" disabled={isBusy || !isReadable} aria-busy={isBusy} onClick={act}>
      {isBusy ? <Spinner /> : <UserCheck aria-hidden />}
      {isBusy ? t('Admitting...') : label}
    </Button>
  )
}
