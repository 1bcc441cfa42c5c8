import type { ComponentProps, ReactNode } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { cn } from '@/lib/look/classNames'
import { useShownForm } from '../formContext'

/** A button over the form's whole width; a pill in the editorial look. */
export function WideButton({ className, ...props }: ButtonProps) {
  const { look } = useShownForm()
  const shape = look === 'editorial' ? 'rounded-full' : 'rounded-xl'
  return (
    <Button size="lg" wrap className={cn('min-h-12 w-full font-semibold', shape, className)} {...props} />
  )
}

/**
 * Leads to another page of ours. Other sites may embed an event's page but no other one, so from there
 * it opens a tab.
 */
export function WideLink({ children, ...props }: Pick<ComponentProps<'a'>, 'href' | 'onClick' | 'children'>) {
  const isEmbedded = window.parent !== window
  return (
    <WideButton asChild>
      <a target={isEmbedded ? '_blank' : undefined} {...props}>
        {children}
      </a>
    </WideButton>
  )
}

/** A second way on, which looks like a link. */
export function TextButton({ className, ...props }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className={cn(
        'focus-ring self-center rounded-sm text-center text-muted-foreground underline decoration-current/35 underline-offset-4',
        'hover:text-foreground disabled:opacity-50 pointer-coarse:-my-3 pointer-coarse:py-3',
        className,
      )}
      {...props}
    />
  )
}

export function FormTitle({ children }: { children: ReactNode }) {
  const { look } = useShownForm()
  const face = look === 'editorial' ? 'editorial-serif text-4xl' : 'text-2xl font-semibold'
  return <h2 className={cn('text-balance wrap-anywhere', face)}>{children}</h2>
}

/** The way back from registering for a webinar that needs no registration. */
export function BackToAccess() {
  const { t, flow, event, isOptionalOpen } = useShownForm()
  if (!isOptionalOpen || !event.open_access) return null
  return (
    <TextButton className="self-start" onClick={() => flow.setOptionalOpen(false)}>
      {t('Back to webinar access')}
    </TextButton>
  )
}

export function VerifyLink() {
  const { t, flow, eventState } = useShownForm()
  return (
    <TextButton onClick={() => flow.setVerifyOpen(true)}>
      {eventState.is_ended
        ? t('Already registered? Verify your email to watch the replay')
        : t('Already registered? Verify your email to join')}
    </TextButton>
  )
}
