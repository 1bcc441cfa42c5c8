import { useEffect, useRef, useState, type FormEvent, type RefObject } from 'react'
import { useAction } from '@/components/actions/useAction'
import { translateErrorMessage, type RawErrorMessage } from '@/lib/language/errorText'
import { text, useTranslation } from '@/lib/language/translate'
import { logFailure } from '@/lib/logging/logFailure'
import { focusWithoutKeyboard } from './focusWithoutKeyboard'

/** What is wrong with a form: a sentence for one of its fields, or for all of it. */
export interface FormFault {
  readonly field?: string
  readonly message: RawErrorMessage
}

const GENERAL_FAULT = text('Something went wrong. Please try again.')

export interface FormOptions {
  /** The error that the form shows from the start. */
  readonly firstMessage?: RawErrorMessage
  /** The name of the field that has the focus when the form appears. */
  readonly firstFocus?: string
  /** Whether this failure is shown elsewhere already, so that the form needn't show it. */
  readonly isToldElsewhere?: (error: unknown) => boolean
}

/** One form: what is wrong with it, whether it is being sent, and its fields by name. */
export interface FormState {
  readonly ref: RefObject<HTMLFormElement | null>
  readonly isBusy: boolean
  /** What is wrong with the form as a whole; empty when nothing is. */
  readonly error: string
  readonly errorOf: (field: string) => string
  /** Says what is wrong; a field that is named gets the focus. */
  readonly report: (fault: FormFault) => void
  readonly clear: () => void
  readonly focus: (field: string) => void
  readonly read: (field: string) => string
  /** Empties fields that must not stay, such as passwords. */
  readonly empty: (...fields: string[]) => void
  /** Runs the form's work once at a time and words its failure. */
  readonly run: (work: () => Promise<unknown>, generalFault?: string) => Promise<void>
  readonly handleInput: (event: FormEvent) => void
}

/**
 * Errors, focus and sending of one form, shown with `Form`. Fields may hold their own text, which
 * the form reads when it is sent. So nothing overwrites what a person or a password manager typed.
 */
export function useForm({ firstMessage, firstFocus, isToldElsewhere }: FormOptions = {}): FormState {
  const t = useTranslation()
  const ref = useRef<HTMLFormElement>(null)
  const [fault, setFault] = useState<FormFault | null>(firstMessage ? { message: firstMessage } : null)

  useEffect(() => {
    const first = firstFocus && ref.current?.elements.namedItem(firstFocus)
    if (first instanceof HTMLElement) focusWithoutKeyboard(first)
  }, [firstFocus])

  const fieldOf = (name: string) => {
    const element = ref.current?.elements.namedItem(name)
    return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement ? element : null
  }
  const focus = (name: string) => {
    const element = ref.current?.elements.namedItem(name)
    if (element instanceof HTMLElement) element.focus()
  }
  const report = (next: FormFault) => {
    setFault(next)
    if (next.field) focus(next.field)
  }
  const send = async (work: () => Promise<unknown>, generalFault: string) => {
    setFault(null)
    try {
      await work()
    } catch (cause) {
      if (isToldElsewhere?.(cause)) return logFailure('[Form] Failed:', cause)
      const isForPeople = cause instanceof Error && translateErrorMessage(t, cause.message) !== ''
      const error = isForPeople ? cause : new Error(generalFault, { cause })
      report({ message: error.message })
      // If the form has closed meanwhile, a toast shows the failure.
      throw error
    }
  }
  const sending = useAction(send, { showsErrorInPlace: true })
  const wording = fault ? translateErrorMessage(t, fault.message) || t(GENERAL_FAULT) : ''

  return {
    ref,
    isBusy: sending.isBusy,
    error: fault?.field ? '' : wording,
    errorOf: (name) => (fault?.field === name ? wording : ''),
    report,
    clear: () => setFault(null),
    focus,
    read: (name) => fieldOf(name)?.value ?? '',
    empty: (...names) => {
      for (const name of names) {
        const field = fieldOf(name)
        if (field) field.value = ''
      }
    },
    run: async (work, generalFault = GENERAL_FAULT) => {
      await sending.run(work, generalFault)
    },
    handleInput: ({ target }) => {
      if (fault?.field && (target as HTMLInputElement).name === fault.field) setFault(null)
    },
  }
}
