/*
 * Shows a form that creates one member and hands the result to the caller's list. Submitting goes
 * through form.run, which calls create; that reads and checks the fields, sends them, passes the
 * new member to add and closes the dialog. Leaving without submitting takes another path, through
 * close, which takes unsaved input into account.
 */
import { useId, useState } from 'react'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { text, useTranslation } from '@/lib/language/translate'
import { createClientMember } from './membersApi'
import type { AddingProps } from './useMembers'

/**
 * The names must match those that create reads. The label is taken out and translated when
 * rendering, and the remaining properties go to the input as they are.
 */
const FIELDS = [
  { label: text('Name *'), name: 'name', type: 'text', placeholder: 'Sam Rivera', maxLength: 50 },
  { label: text('Email *'), name: 'email', type: 'email', placeholder: 'sam@example.com' },
  { label: text('Phone'), name: 'phone', type: 'tel', placeholder: '+1 555 000 0000' },
]

export function AddMemberDialog({ add, readAgain, onClose }: AddingProps) {
  const t = useTranslation()
  const createOnce = useSendOnce('client-member', createClientMember, readAgain)
  const form = useForm()
  const mailId = useId()
  const [sendWelcomeEmail, setSendWelcomeEmail] = useState(false)
  // Turns true at the first input and stays so, even if the user erases the text again.
  const [isFilledIn, setIsFilledIn] = useState(false)
  const leave = useUnsavedWork(isFilledIn)
  // Does nothing while the form is busy, so the dialog cannot be dismissed in the middle of a
  // request.
  const close = () => form.isBusy || void leave(onClose)
  const create = async () => {
    // Trimming makes a name of only spaces empty, so the check below rejects it. Phone and notes
    // may stay empty.
    const read = (field: string) => form.read(field).trim()
    const member = { name: read('name'), email: read('email'), phone: read('phone'), notes: read('notes') }
    if (!member.name || !member.email)
      return form.report({ message: text('Please enter both a name and email.') })
    // The member is added and the dialog closed only after the request succeeds; a failure skips
    // both and keeps the input. It calls onClose directly because isFilledIn is still true, and
    // close would treat the saved input as unsaved.
    add([await createOnce({ ...member, sendWelcomeEmail })])
    onClose()
  }
  return (
    <TitledDialog
      title={t('Add Member')}
      description={t('Create New Member')}
      onInput={() => setIsFilledIn(true)}
      onClose={close}
    >
      <Form
        form={form}
        className="gap-4"
        onSubmit={() => void form.run(create, text('Failed to add member.'))}
      >
        {FIELDS.map(({ label, ...input }) => (
          <Field key={input.name} label={t(label)}>
            {(field) => <Input {...field} {...input} autoComplete="off" />}
          </Field>
        ))}
        <TextAreaField label={t('Notes')} name="notes" rows={3} />
        <div className="flex items-start gap-2.5 text-sm">
          <Checkbox
            id={mailId}
            className="mt-0.5"
            aria-describedby={`${mailId}-help`}
            checked={sendWelcomeEmail}
            onCheckedChange={(checked) => setSendWelcomeEmail(checked === true)}
          />
          <div>
            <label htmlFor={mailId}>{t('Send password reset email')}</label>
            <p id={`${mailId}-help`} className="text-xs text-muted-foreground">
              {t(
                'They hear of their account only by this email. You can also send it later, from their row.',
              )}
            </p>
          </div>
        </div>
        <DialogFooter>
          <Button type="button" variant="outline" disabled={form.isBusy} onClick={close}>
            {t('Cancel')}
          </Button>
          <Button type="submit" disabled={form.isBusy}>
            {form.isBusy ? t('Creating...') : t('Create Member')}
          </Button>
        </DialogFooter>
      </Form>
    </TitledDialog>
  )
}
