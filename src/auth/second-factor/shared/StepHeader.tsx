import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'

export interface StepHeaderProps {
  title: string
  titleId?: string
  introId?: string
  intro?: string
  children?: ReactNode
}

/** The head of a step that guards an account. Its title can take the focus, so that screen readers begin there. */
export function StepHeader({ title, titleId, introId, intro, children }: StepHeaderProps) {
  const t = useTranslation()
  return (
    <header className="flex flex-col gap-1.5">
      <p className="text-xs font-semibold tracking-wide text-primary uppercase">{t('Account security')}</p>
      <h2
        id={titleId}
        tabIndex={-1}
        data-step-heading
        className="text-xl font-semibold text-balance outline-none"
      >
        {title}
      </h2>
      {intro && (
        <p id={introId} className="text-pretty text-muted-foreground">
          {intro}
        </p>
      )}
      {children}
    </header>
  )
}
