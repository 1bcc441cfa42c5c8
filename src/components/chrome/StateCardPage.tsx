import type { LucideIcon } from 'lucide-react'
import { Children, type ReactNode } from 'react'
import { Link } from 'react-router'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'

export interface StateCardPageProps {
  Icon: LucideIcon
  /** What the card is about, such as the event's name. */
  subject?: string
  title: string
  body: string
  /** What can be done about it, the best first. */
  children?: ReactNode
}

/** A whole page with one message for a visitor. It shows no brand. */
export function StateCardPage({ Icon, subject, title, body, children }: StateCardPageProps) {
  const t = useTranslation()
  const hasActions = Children.toArray(children).length > 0
  return (
    <main className="grid min-h-dvh place-items-center p-4">
      <div className="flex w-full max-w-md flex-col items-center gap-3 rounded-2xl border bg-card p-6 text-center shadow-float motion-safe:animate-rise sm:p-10">
        <span className="mb-2 grid size-14 place-items-center rounded-2xl border bg-muted text-muted-foreground">
          <Icon aria-hidden className="size-6" />
        </span>
        <div role="status" className="flex flex-col gap-3">
          {subject && <p className="line-clamp-3 text-muted-foreground wrap-anywhere">{subject}</p>}
          <h1 className="text-2xl font-semibold tracking-tight text-balance">{title}</h1>
          <p className="text-pretty text-muted-foreground wrap-anywhere">{body}</p>
        </div>
        <div className="mt-4 flex w-full flex-col gap-2">
          {children}
          <Button asChild variant={hasActions ? 'ghost' : 'outline'} size="lg">
            <Link to="/">{t('Back to home')}</Link>
          </Button>
        </div>
      </div>
    </main>
  )
}
