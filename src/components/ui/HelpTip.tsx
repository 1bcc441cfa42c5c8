import { CircleHelp } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { Tooltip, TooltipContent, TooltipTrigger } from './Tooltip'

/** A small question mark that explains what stands beside it. */
export function HelpTip({
  text,
  side = 'top',
}: {
  text: string
  side?: 'top' | 'right' | 'bottom' | 'left'
}) {
  const t = useTranslation()
  return (
    <Tooltip>
      <TooltipTrigger
        type="button"
        aria-label={t('Help: {text}', { text })}
        className="focus-ring relative grid size-6 shrink-0 place-items-center rounded-full text-muted-foreground transition-colors after:absolute after:-inset-2 hover:text-foreground"
      >
        <CircleHelp aria-hidden className="size-3.5" />
      </TooltipTrigger>
      <TooltipContent side={side} className="max-w-55 text-xs">
        {text}
      </TooltipContent>
    </Tooltip>
  )
}
