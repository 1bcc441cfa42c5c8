import { Check, Copy, TriangleAlert } from 'lucide-react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useCopied } from './useCopied'

export interface CopyButtonProps extends Omit<ButtonProps, 'value' | 'children' | 'onClick' | 'asChild'> {
  value: string
  /** What the button says; with `size="icon"` its name for screen readers. */
  label?: string
  /** For a screen that says more about it. */
  onOutcome?: (isCopied: boolean) => void
}

/** Copies a text and says in its own place whether that worked. */
export function CopyButton({
  value,
  label,
  onOutcome,
  variant = 'outline',
  size,
  ...props
}: CopyButtonProps) {
  const t = useTranslation()
  const { outcome, copy } = useCopied()
  const words = { copied: t('Copied'), failed: t('Unable to copy to clipboard'), idle: label ?? t('Copy') }[
    outcome ?? 'idle'
  ]
  return (
    <Button
      type="button"
      variant={variant}
      size={size}
      title={size === 'icon' ? words : undefined}
      disabled={!value}
      onClick={(event) => {
        // The row around it may open something.
        event.stopPropagation()
        void copy(value).then(onOutcome)
      }}
      {...props}
    >
      {outcome === 'copied' && <Check aria-hidden className="text-success" />}
      {outcome === 'failed' && <TriangleAlert aria-hidden className="text-warning" />}
      {outcome === null && <Copy aria-hidden />}
      <span aria-live="polite" className={size === 'icon' ? 'sr-only' : undefined}>
        {words}
      </span>
    </Button>
  )
}
