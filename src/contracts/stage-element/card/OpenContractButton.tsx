import { FileSignature } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/** Brings back a contract that a guest has put away: they may still be asked to sign. */
export function OpenContractButton({ className, onClick }: { className: string; onClick: () => void }) {
  const t = useTranslation()
  return (
    <Button className={cn('pointer-events-auto absolute top-3 shadow-float', className)} onClick={onClick}>
      <FileSignature aria-hidden />
      {t('Open contract')}
    </Button>
  )
}
