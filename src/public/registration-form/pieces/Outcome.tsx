import { Check, Hourglass } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'
import { readOutWhenShown } from '@/lib/platform/readOut'
import { FormTitle } from './controls'

/** The top of a card that says how a registration stands: a mark, a title, and what it means. */
export function Outcome({
  isWaiting = false,
  title,
  children,
}: {
  isWaiting?: boolean
  title: string
  children: ReactNode
}) {
  const Icon = isWaiting ? Hourglass : Check
  return (
    <div
      ref={readOutWhenShown}
      role="status"
      className="landing-outcome flex flex-col items-center gap-2 text-center motion-safe:animate-rise"
    >
      <span
        className={cn(
          'mb-2 grid size-14 place-items-center rounded-full',
          isWaiting ? 'bg-warning/15 text-warning' : 'landing-accent-disc',
        )}
      >
        <Icon aria-hidden className="size-6" strokeWidth={2.5} />
      </span>
      <FormTitle>{title}</FormTitle>
      <div className="flex flex-col gap-2 text-pretty text-muted-foreground wrap-anywhere">{children}</div>
    </div>
  )
}

/** A translated sentence with an address in bold where its "{email}" stands. */
export function WithEmail({ sentence, email }: { sentence: string; email: string }) {
  const [before, after] = sentence.split('{email}')
  return (
    <p>
      {before}
      <strong className="font-semibold text-foreground">{email.trim()}</strong>
      {after}
    </p>
  )
}
