import type { MouseEvent } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@/components/ui/Tooltip'
import { cn } from '@/lib/look/classNames'

/** A small square button named by its tooltip. A disabled one keeps focus and tooltip, so that it can say why. */
export function IconActionButton({
  label,
  disabled = false,
  onClick,
  className,
  ...props
}: ButtonProps & { label: string }) {
  const press = (event: MouseEvent<HTMLButtonElement>) =>
    disabled ? event.preventDefault() : onClick?.(event)
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          variant="outline"
          size="icon"
          aria-label={label}
          aria-disabled={disabled || undefined}
          className={cn('aria-disabled:pointer-events-auto aria-disabled:cursor-not-allowed', className)}
          {...props}
          onClick={press}
        />
      </TooltipTrigger>
      <TooltipContent>{label}</TooltipContent>
    </Tooltip>
  )
}
