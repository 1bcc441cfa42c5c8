/*
 * Draws a sound level as a row of bars and exposes the same number to assistive technology as a
 * meter. Each bar stands for a share of the range, which decides its threshold, its colour and its
 * height.
 */
import type { Live } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'

export interface AudioLevelMeterProps {
  /** From 0 to 100. A live value, so that only the meter is drawn again. */
  level: Live<number>
  label: string
  bars?: number
  className?: string
}

/**
 * With 12 bars the shares are twelfths: the first nine are green-level bars, the tenth (0.75) and
 * eleventh warn, and the last (0.92) shows the error colour.
 */
function colorAt(share: number): string {
  if (share >= 0.9) return 'bg-stage-error'
  return share >= 0.75 ? 'bg-stage-warning' : 'bg-stage-success'
}

/** A row of bars that lights up with the sound. */
export function AudioLevelMeter({ level, label, bars = 12, className }: AudioLevelMeterProps) {
  const value = useLive(level)
  return (
    <div
      role="meter"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value}
      className={cn('flex h-6 items-center gap-0.75', className)}
    >
      {Array.from({ length: bars }, (_, index) => {
        const share = index / bars
        // The comparison is strict, so 0 lights nothing and 50 lights six bars of 12.
        const isLit = value > share * 100
        return (
          <span
            key={index}
            className={cn(
              'min-w-0.75 flex-1 rounded-full',
              isLit ? colorAt(share) : 'bg-muted-foreground opacity-50',
            )}
            style={{ height: `${isLit ? 60 + share * 40 : 30}%` }}
          />
        )
      })}
    </div>
  )
}
