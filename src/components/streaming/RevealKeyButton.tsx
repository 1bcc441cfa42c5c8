/*
 * Draws a toggle whose icon, text and accessible name follow `isRevealed`; the state belongs to
 * the parent, and the key itself never passes through here.
 */
import { Eye, EyeOff } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

/** Shows a stream key in clear, or hides it again. */
export function RevealKeyButton({
  isRevealed,
  onChange,
}: {
  isRevealed: boolean
  /**
   * Gets the state that is wanted, the opposite of the current one.
   */
  onChange: (isRevealed: boolean) => void
}) {
  const t = useTranslation()
  return (
    <Button
      type="button"
      variant="ghost"
      size="sm"
      aria-label={isRevealed ? t('Hide stream key') : t('Show stream key')}
      onClick={() => onChange(!isRevealed)}
    >
      {isRevealed ? <EyeOff aria-hidden /> : <Eye aria-hidden />}
      {isRevealed ? t('Hide') : t('Show')}
    </Button>
  )
}
