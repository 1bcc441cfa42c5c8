import { Slider as SliderKit } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

/** A slider with one thumb. Its name and value text go to the thumb, which is what has the focus. */
export function Slider({
  className,
  'aria-label': label,
  'aria-labelledby': labelledBy,
  'aria-describedby': describedBy,
  'aria-valuetext': valueText,
  ...props
}: ComponentProps<typeof SliderKit.Root>) {
  return (
    <SliderKit.Root
      className={cn(
        'relative flex h-5 w-full touch-none items-center select-none data-disabled:opacity-50 pointer-coarse:h-11',
        className,
      )}
      {...props}
    >
      <SliderKit.Track className="relative h-1.5 w-full grow overflow-hidden rounded-full bg-control/45">
        <SliderKit.Range className="absolute h-full rounded-full bg-primary inset-ring inset-ring-primary-edge" />
      </SliderKit.Track>
      <SliderKit.Thumb
        aria-label={label}
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
        aria-valuetext={valueText}
        className="focus-ring relative block size-4.5 rounded-full border-2 border-primary bg-white shadow-sm ring ring-primary-edge transition-shadow after:absolute after:-inset-4 hover:shadow-[0_0_0_6px_hsl(var(--primary)/0.2)] data-disabled:pointer-events-none"
      />
    </SliderKit.Root>
  )
}
