/*
 * Holds three small forms about registrants: adding one, keeping a note on one, and writing to
 * several. Each takes its values and field attributes from useTexts and renders them in SmallForm,
 * which handles submitting, the error and the busy state. The caller does the work: it gets the
 * values through `onSubmit`, reports back through `busy` and `error`, and unmounts the dialog when
 * it is done.
 */
import { type ChangeEvent, type ReactNode, useState } from 'react'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { noteOf, type Registrant } from '../model/registrant'

interface DialogProps<Values> {
  /**
   * Blocks the submit button, so that one press can't send twice; Cancel stays usable.
   */
  busy: boolean
  /** Why the last try failed; the dialog stays open with what was typed. */
  error?: string
  /**
   * Closes without a question. The dialogs wrap it with useTexts before they hand it on.
   */
  onClose: () => void
  onSubmit: (values: Values) => void
}

/**
 * The values of a small form, the attributes of each field, and a function that closes the dialog,
 * but asks first if something was typed. A field's placeholder is also its name for screen readers.
 */
function useTexts<Name extends string>(texts: Record<Name, string>, onClose: () => void) {
  // Callers pass a new object in each render; the state keeps the first one, which the check for
  // changes compares against.
  const [initial] = useState(texts)
  const [values, setValues] = useState(initial)
  // Compares identity, not content. Each change event makes a new object, so typing a letter and
  // deleting it again still counts as unsaved work.
  const leave = useUnsavedWork(values !== initial)
  const field = (name: Name, placeholder: string) => ({
    placeholder,
    'aria-label': placeholder,
    value: values[name],
    // Builds on the previous values, so that two changes in one batch don't overwrite each other.
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setValues((before) => ({ ...before, [name]: target.value })),
  })
  // `leave` gets the plain onClose and decides whether it runs. The tuple is `as const` so that
  // callers can destructure it with exact types.
  return [values, field, () => void leave(onClose)] as const
}

interface SmallFormProps<Values> extends DialogProps<Values> {
  values: Values
  isComplete?: boolean
  submitLabel: string
  children: ReactNode
}

/**
 * `noValidate` turns the browser's own checks off, so `isComplete` alone decides whether the form
 * can be sent. It defaults to true for forms that accept anything.
 */
function SmallForm<Values>({
  values,
  isComplete = true,
  submitLabel,
  children,
  ...dialog
}: SmallFormProps<Values>) {
  const t = useTranslation()
  return (
    <form
      noValidate
      className="grid gap-3"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        dialog.onSubmit(values)
      }}
    >
      {dialog.error && <Alert>{dialog.error}</Alert>}
      {children}
      <DialogFooter className="mt-2">
        <Button type="button" variant="outline" onClick={dialog.onClose}>
          {t('Cancel')}
        </Button>
        <Button type="submit" aria-busy={dialog.busy} disabled={dialog.busy || !isComplete}>
          {dialog.busy && <Spinner />}
          {submitLabel}
        </Button>
      </DialogFooter>
    </form>
  )
}

export type NewRegistrant = Record<'firstName' | 'lastName' | 'email' | 'phone', string>

/** Puts somebody on the list by hand. */
export function AddRegistrantDialog({ isOver, ...props }: DialogProps<NewRegistrant> & { isOver: boolean }) {
  const t = useTranslation()
  const [values, field, close] = useTexts(
    { firstName: '', lastName: '', email: '', phone: '' },
    props.onClose,
  )
  // The consequences differ once the event is over: a replay link instead of a seat and a join
  // link.
  const description = isOver
    ? t(
        'This event is over. If it has a replay, they can watch it, and with confirmation emails on, they are emailed its link.',
      )
    : t(
        'While seats are free, they take one right away, without approval. With confirmation emails on, they are emailed their join link.',
      )
  return (
    <TitledDialog title={t('Add registrant')} description={description} onClose={close}>
      <SmallForm
        {...props}
        onClose={close}
        values={values}
        isComplete={/\S@\S+\.\S/.test(values.email)}
        submitLabel={t('Add registrant')}
      >
        <div className="grid grid-cols-2 gap-3">
          <Input {...field('firstName', t('First name'))} maxLength={100} />
          <Input {...field('lastName', t('Last name'))} maxLength={100} />
        </div>
        <Input {...field('email', t('Email *'))} type="email" maxLength={254} />
        <Input {...field('phone', t('Phone (optional)'))} type="tel" maxLength={40} />
      </SmallForm>
    </TitledDialog>
  )
}

/** The host's private note about somebody. */
export function RegistrantNoteDialog({
  registrant,
  ...props
}: DialogProps<string> & { registrant: Registrant }) {
  const t = useTranslation()
  // The note is read when the dialog mounts; a later change to the registrant doesn't replace what
  // is being typed.
  const [{ note }, field, close] = useTexts({ note: noteOf(registrant) }, props.onClose)
  // Submits the bare string instead of an object. Without `isComplete` an empty note can be saved,
  // which is how a host clears one.
  return (
    <TitledDialog title={t('Note')} description={registrant.email ?? ''} onClose={close}>
      <SmallForm {...props} onClose={close} values={note} submitLabel={t('Save note')}>
        <Textarea
          {...field('note', t('Host-only note about this registrant...'))}
          rows={4}
          maxLength={2_000}
        />
      </SmallForm>
    </TitledDialog>
  )
}

export type RegistrantMessage = Record<'subject' | 'body', string>

/** A mail in the host's own words to some registrants. */
export function MessageRegistrantsDialog({
  count,
  ...props
}: DialogProps<RegistrantMessage> & { count: number }) {
  const t = useTranslation()
  const [values, field, close] = useTexts({ subject: '', body: '' }, props.onClose)
  const title = count === 1 ? t('Message 1 registrant') : t('Message {count} registrants', { count })
  // Blanks alone don't count as text, but what is sent keeps its spaces, as the check trims only
  // for itself.
  const isComplete = values.subject.trim() !== '' && values.body.trim() !== ''
  return (
    <TitledDialog title={title} description={t('Sends an email from your event’s sender.')} onClose={close}>
      <SmallForm {...props} onClose={close} values={values} isComplete={isComplete} submitLabel={t('Send')}>
        <Input {...field('subject', t('Subject'))} maxLength={200} />
        <Textarea {...field('body', t('Your message...'))} rows={6} maxLength={20_000} />
      </SmallForm>
    </TitledDialog>
  )
}
