import { LoaderCircle } from 'lucide-react'
import { cn } from '@/lib/look/classNames'

/** Turns inside a busy button; the label beside it says what is going on. Pages and panels show a loader scene. */
export function Spinner({ className }: { className?: string }) {
  return (
    <LoaderCircle
      aria-hidden
      className={cn('size-4 animate-spin motion-reduce:animate-breathe', className)}
    />
  )
}
