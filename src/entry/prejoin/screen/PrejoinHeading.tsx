/*
 * Renders the heading block of the prejoin screen: the kind of session, a live badge if there is
 * one to show, the title and a line of description. The label comes from the same lookup that
 * gives `PrejoinFrame` its theme, so an unknown type is headed as a meeting here too.
 */
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { sessionLookOf } from './sessionLooks'

interface PrejoinHeadingProps {
  /**
   * An empty string counts as missing as well, since the fallback is chosen with `||`.
   */
  sessionType: string
  /** The room's name. Without it the heading is "Ready to join?". */
  title?: string | null | undefined
  isSessionLive?: boolean | undefined
  /**
   * The description, shown as it is passed and not translated here; it is hidden on narrow
   * screens.
   */
  children: string
}

/** What a person is about to enter. */
export function PrejoinHeading({ sessionType, title, isSessionLive, children }: PrejoinHeadingProps) {
  const t = useTranslation()
  return (
    <header className="flex min-w-0 flex-col gap-2 self-end [grid-area:heading]">
      <p className="flex items-center gap-2 text-sm font-medium text-muted-foreground">
        <span aria-hidden className="prejoin-gradient size-2.5 rounded-xs" />
        {t(sessionLookOf(sessionType).label)}
        {isSessionLive && (
          <Badge variant="destructive">
            <span aria-hidden className="size-1.5 animate-breathe rounded-full bg-live" />
            {t('Live now')}
          </Badge>
        )}
      </p>
      <h1 className="line-clamp-3 text-2xl font-semibold tracking-tight text-balance wrap-anywhere lg:text-[2rem]/10">
        {title || t('Ready to join?')}
      </h1>
      <p className="text-sm text-pretty text-muted-foreground max-sm:hidden">{children}</p>
    </header>
  )
}
