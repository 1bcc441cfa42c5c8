import type { ReactNode } from 'react'
import { Alert } from '@/components/ui/Alert'
import { cn } from '@/lib/look/classNames'
import type { FormState } from './useForm'

/** The message appears above the form, which may be out of sight from the button at its end. */
const bringIntoView = (message: HTMLElement | null) => message?.scrollIntoView({ block: 'nearest' })

export interface FormProps {
  form: FormState
  /** For a submit button that stands outside. */
  id?: string
  onSubmit: () => void
  /** False where the browser's own checks are enough, such as `required`. */
  noValidate?: boolean
  className?: string
  children: ReactNode
}

/** The frame of a form: what is wrong with it stands first. The page's own checks replace the browser's. */
export function Form({ form, id, onSubmit, noValidate = true, className, children }: FormProps) {
  return (
    <form
      ref={form.ref}
      id={id}
      noValidate={noValidate}
      aria-busy={form.isBusy}
      className={cn('flex flex-col gap-5', className)}
      onInput={form.handleInput}
      onSubmit={(event) => {
        event.preventDefault()
        onSubmit()
      }}
    >
      {form.error && <Alert ref={bringIntoView}>{form.error}</Alert>}
      {children}
    </form>
  )
}
