/*
 * Draws one card of the integrations page from a ready-made CardState. It decides nothing about
 * the service: badges, the extra line and the button come from the state, and a press is handed to
 * onPress for the parent to interpret. The state's words are translated here, whereas name and
 * description must arrive as they are to be shown.
 */
import { Check, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { type CardState, CHECKING } from './cardStates'

/** A service's sign on its color. */
export function IconTile({ icon: Icon, color }: { icon: LucideIcon; color: string }) {
  // The color is a value from the catalog, so it goes into an inline style and not a class name.
  // The icon is hidden from screen readers because the card states the name in words.
  return (
    <span
      className="grid size-10 shrink-0 place-items-center rounded-xl text-white"
      style={{ background: color }}
    >
      <Icon aria-hidden className="size-5" />
    </span>
  )
}

interface IntegrationCardProps {
  tile: ReactNode
  name: string
  description: string
  state: CardState
  /** Why the status could not be read. */
  error?: string
  /**
   * Called for each kind of button that can be pressed; the caller looks at button.does to choose
   * between opening and reading again.
   */
  onPress: () => void
  /** Further buttons. */
  children?: ReactNode
}

export function IntegrationCard({
  tile,
  name,
  description,
  state,
  error,
  onPress,
  children,
}: IntegrationCardProps) {
  const t = useTranslation()
  // Each badge's label is also its React key, so no two badges of one state may share a label.
  const { badges, line, button } = state
  // CHECKING has a button that does nothing too, and is told apart by identity. A spread copy of
  // it would lose its spinner and be read out as "coming soon".
  const isComingSoon = button.does === 'none' && state !== CHECKING
  return (
    <article
      aria-label={name}
      className="flex flex-wrap items-center gap-x-4 gap-y-3 rounded-xl border bg-card p-4"
    >
      {tile}
      <div className="min-w-44 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <h4 className="text-sm font-semibold">{name}</h4>
          {badges.map(({ label, tone }) => (
            <Badge key={label} variant={tone}>
              {tone === 'success' && <Check aria-hidden />}
              {state === CHECKING && <Spinner />}
              {t(label)}
            </Badge>
          ))}
        </div>
        <p className="mt-0.5 text-sm text-muted-foreground">{description}</p>
        {line && <p className="mt-1 text-xs text-foreground/80">{t(line)}</p>}
        {error && (
          <p className="mt-1 text-xs text-destructive">
            {t('Could not read the status of {name}: {error}', { name, error })}
          </p>
        )}
      </div>
      <div className="ml-auto flex gap-1">
        {children}
        <Button
          variant="outline"
          size="sm"
          aria-label={isComingSoon ? t('{name} integration coming soon', { name }) : undefined}
          disabled={button.does === 'none'}
          onClick={onPress}
        >
          {t(button.label)}
        </Button>
      </div>
    </article>
  )
}
