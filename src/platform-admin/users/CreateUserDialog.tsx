/*
 * Offers staff a dialog that creates an account from a name, an email address and the choice
 * whether a password reset mail goes out. The dialog only frames the form, which keeps what is
 * typed in one state object and hands it whole to the request on submit. After a success the user
 * lists are refreshed and the text fields emptied, and nothing here closes the dialog, so the next
 * account can follow at once.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Plus, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/components/ui/Dialog'
import { Label } from '@/components/ui/Label'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { platformAdminApi } from '../client'
import { refreshUserLists } from './userQueries'

function NewUserForm() {
  const t = useTranslation()
  const cache = useQueryClient()
  const [form, setForm] = useState({ name: '', email: '', sendWelcome: false })
  const send = useSendOnce('user', platformAdminApi.createUser, () => refreshUserLists(cache))
  // A rejected request throws at the `await`, so the lists, the fields and the success toast below
  // are left alone and what was typed can be sent again.
  const create = useAction(async () => {
    const { resetEmailSent } = await send(form)
    refreshUserLists(cache)
    // Built on the state held at this moment, so a checkbox switched while the request ran keeps
    // its new value. The checkbox also carries over to the next account.
    setForm((held) => ({ ...held, name: '', email: '' }))
    // Goes by the server's answer, not by the checkbox: a mail that was asked for but not sent is
    // not reported as sent.
    toast.success(resetEmailSent ? t('Password reset email sent.') : t('User created'))
  })
  // Called as a plain function, not rendered as a component. A component defined in here would be
  // a new type on every render, so React would remount the input and the focus would be lost at
  // each key.
  const textField = (field: 'name' | 'email', label: string) => (
    <TextField
      label={label}
      autoComplete="off"
      inputMode={field === 'email' ? 'email' : undefined}
      placeholder={label}
      value={form[field]}
      onChange={(typed) => setForm({ ...form, [field]: typed })}
    />
  )
  return (
    <form
      className="flex flex-col gap-5"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault()
        void create.run()
      }}
    >
      {textField('name', t('Name'))}
      {textField('email', t('Email'))}
      <Label className="flex items-center gap-2.5">
        <Checkbox
          checked={form.sendWelcome}
          onCheckedChange={(isOn) => setForm({ ...form, sendWelcome: isOn === true })}
        />
        {t('Send password reset email')}
      </Label>
      <DialogFooter>
        <DialogClose asChild>
          <Button type="button" variant="outline">
            {t('Close')}
          </Button>
        </DialogClose>
        <Button type="submit" disabled={!form.name || !form.email || create.isBusy}>
          <Plus aria-hidden />
          {t('Create')}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** Adds an account. Its owner sets the password through a reset mail. */
export function CreateUserDialog() {
  const t = useTranslation()
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button>
          <UserPlus aria-hidden />
          {t('Create User')}
        </Button>
      </DialogTrigger>
      <DialogContent className="sm:max-w-md">
        <DialogHeader>
          <DialogTitle>{t('Create User')}</DialogTitle>
          <DialogDescription>{t('Add an Halvo Studio account.')}</DialogDescription>
        </DialogHeader>
        <NewUserForm />
      </DialogContent>
    </Dialog>
  )
}
