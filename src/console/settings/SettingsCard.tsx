/*
 * Gives settings screens a titled card and a submit button that shows the state of a save. A form
 * holds the saved mark in its own state through the hook here and passes it to the button together
 * with its busy flag. The mark has to be switched on by the form after a successful save, and it
 * switches itself off.
 */
import { Check, type LucideIcon } from 'lucide-react'
import { useEffect, useId, useState, type ComponentProps, type ReactNode } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Card, CardDescription, CardTitle } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/**
 * The div's own `title` is left out because here it is the required heading text, not the browser
 * tooltip attribute.
 */
export interface SettingsCardProps extends Omit<ComponentProps<'div'>, 'title'> {
  icon: LucideIcon
  title: string
  description?: ReactNode
  /** A control at the right of the title. */
  action?: ReactNode
}

/** One subject of a settings screen. */
export function SettingsCard({
  icon: Icon,
  title,
  description,
  action,
  className,
  children,
  ...props
}: SettingsCardProps) {
  // Ties the region to its heading, so that assistive technology announces the card by its title.
  // The id stays unique when several cards stand on one screen.
  const titleId = useId()
  return (
    <Card
      role="region"
      aria-labelledby={titleId}
      className={cn('flex min-w-0 flex-col gap-5 p-4 sm:p-6', className)}
      {...props}
    >
      <div className="flex flex-wrap items-center gap-3">
        <div className="flex min-w-0 flex-1 basis-56 flex-col gap-1">
          <CardTitle id={titleId} className="flex items-center gap-2">
            <Icon aria-hidden className="size-4 shrink-0 text-highlight" />
            {title}
          </CardTitle>
          {description && <CardDescription>{description}</CardDescription>}
        </div>
        {action}
      </div>
      {children}
    </Card>
  )
}

const SAVED_MARK_MS = 2_000

/** Whether "Saved" shows; it goes by itself after a moment. */
export function useSavedMark(): [isShown: boolean, show: (isShown: boolean) => void] {
  const [isShown, show] = useState(false)
  // The timer hands `false` to `show` after 2000 ms, and the cleanup stops it on unmount or when
  // the mark is hidden early. Calling `show(true)` while the mark is up does not restart it: a
  // second save 1500 ms after the first leaves the mark for another 500 ms.
  useEffect(() => {
    const timer = isShown ? setTimeout(show, SAVED_MARK_MS, false) : undefined
    return () => clearTimeout(timer)
  }, [isShown])
  return [isShown, show]
}

/** A form's submit button, which says how the save goes. */
export function SaveButton({
  isSaving,
  isSaved,
  disabled,
  children,
  ...props
}: ButtonProps & { isSaving: boolean; isSaved?: boolean }) {
  const t = useTranslation()
  const label = isSaved ? t('Saved') : children
  return (
    <Button type="submit" disabled={isSaving || disabled} {...props}>
      {isSaving ? <Spinner /> : isSaved && <Check aria-hidden />}
      {isSaving ? t('Saving...') : label}
    </Button>
  )
}
