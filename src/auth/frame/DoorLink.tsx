import { Link, type LinkProps } from 'react-router'
import { PlainButton } from '@/components/ui/PlainButton'
import { cn } from '@/lib/look/classNames'

const LOOKS =
  'focus-ring relative rounded-sm text-sm font-medium text-primary underline-offset-4 after:absolute after:-inset-x-1 after:-inset-y-3 hover:underline disabled:opacity-50 aria-disabled:opacity-50'

/** A quiet way to another door. */
export function DoorLink({ className, ...props }: LinkProps) {
  return <Link className={cn(LOOKS, className)} {...props} />
}

/** Looks like a `DoorLink` where the way leads to another view of the same page. */
export function DoorLinkButton({ className, ...props }: React.ComponentProps<'button'>) {
  return <PlainButton type="button" className={cn(LOOKS, className)} {...props} />
}
