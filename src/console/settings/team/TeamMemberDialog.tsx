/*
 * Runs the form that invites a person or edits a member, from its first values to the request.
 * `fillTeamForm` gives the starting values, each control changes them through `edit`, and `submit`
 * normalises, checks and sends them by way of `sendOnce` to the parent's `onSubmit`. The starting
 * values are kept beside the current ones, because the unsaved-work check, the list of changed
 * fields and the room ids at opening all depend on them. A successful request closes the dialog,
 * and a failed one is reported in the form with the entries kept.
 */
import { useState } from 'react'
import { type KeyHeader, useSendOnce } from '@/components/actions/useSendOnce'
import { changedFields } from '@/components/forms/changedFields'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { DialogFooter } from '@/components/ui/Dialog'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { SaveButton } from '../SettingsCard'
import {
  ADMIN_OF_ALL_ROOMS,
  checkTeamValues,
  describeTeamError,
  fillTeamForm,
  ROLE_EXPLANATIONS,
  ROLE_LABELS,
  type TeamInviteForm,
  type TeamMember,
  type TeamRoomSlot,
  type TeamValues,
  toTeamValues,
} from './teamMember'

interface RoomChoiceProps {
  slots: readonly TeamRoomSlot[]
  values: TeamInviteForm
  edit: (changes: Partial<TeamInviteForm>) => void
}

/**
 * Shows one of three things: the "all rooms" notice, a warning when there is no room, or the
 * checkboxes. Leaving the notice is one-way, as no control sets `retainAllRooms` back to true.
 * `fillTeamForm` selects every slot for a member of all rooms, so the checkboxes then start out
 * ticked.
 */
function RoomChoice({ slots, values: { roomIds, retainAllRooms, role }, edit }: RoomChoiceProps) {
  const t = useRoomTranslation()
  if (retainAllRooms) {
    return (
      <>
        <div className="flex items-center justify-between gap-2 rounded-lg border p-2 pl-3 text-sm">
          {t('All workspace rooms')}
          <Button type="button" variant="outline" size="sm" onClick={() => edit({ retainAllRooms: false })}>
            {t('Choose rooms')}
          </Button>
        </div>
        {role === 'admin' && <p className="mt-2 text-xs text-muted-foreground">{t(ADMIN_OF_ALL_ROOMS)}</p>}
      </>
    )
  }
  // With no slots nothing can be ticked, so `roomIds` stays empty and `checkTeamValues` refuses
  // the form with "Select at least one room."
  if (slots.length === 0)
    return <Alert severity="warning">{t('Create a room before assigning access.')}</Alert>
  return (
    <div className="relative max-h-52 overflow-y-auto rounded-lg border p-1">
      {slots.map(({ id, name }) => (
        <label
          key={id}
          className="flex min-h-9 cursor-pointer items-center gap-2.5 rounded-md px-2 text-sm wrap-anywhere hover:bg-accent"
        >
          <Checkbox
            checked={roomIds.includes(id)}
            onCheckedChange={(checked) =>
              edit({ roomIds: checked ? [...roomIds, id] : roomIds.filter((other) => other !== id) })
            }
          />
          {name}
        </label>
      ))}
    </div>
  )
}

interface TeamMemberDialogProps {
  /** Null for an invitation. */
  member: TeamMember | null
  /**
   * Used to find an email that is already in the team; edits skip that check.
   */
  team: readonly TeamMember[]
  slots: readonly TeamRoomSlot[]
  /** Gets all values of an invitation, and only the edited ones of a member. */
  onSubmit: (
    values: Partial<TeamValues>,
    headers: KeyHeader,
    openedRoomIds: readonly string[],
  ) => Promise<void>
  onClose: () => void
}

/** Invites somebody, or edits a member's name, role and rooms. It is filled once, when it is mounted. */
export default function TeamMemberDialog({ member, team, slots, onSubmit, onClose }: TeamMemberDialogProps) {
  const t = useRoomTranslation()
  const form = useForm()
  // After a lost answer, the newest team may already hold the invited person.
  const [teamAtOpening] = useState(team)
  // The initialiser runs on the first render alone, so a later refresh of `member` or `slots` does
  // not overwrite what was typed.
  const [initial] = useState(() => fillTeamForm(member, slots))
  // The rooms ticked at opening go along with the request, so the receiver can tell them from the
  // rooms chosen now.
  const send = (sent: Partial<TeamValues>, headers: KeyHeader) => onSubmit(sent, headers, initial.roomIds)
  const sendOnce = useSendOnce('team-member', send, () => {})
  const [values, setValues] = useState(initial)
  // Builds on the `values` of this render, so a second call in the same handler would undo the
  // first. A handler must pass all its changes at once, as the role choice does with `role` and
  // `retainAllRooms`.
  const edit = (changes: Partial<TeamInviteForm>) => setValues({ ...values, ...changes })
  // Compares identity, not content: `edit` makes a new object, so text that was typed and then
  // deleted still counts as unsaved work.
  const leave = useUnsavedWork(values !== initial)
  // Does nothing while a request runs. Success calls `onClose` directly instead, because saved
  // values need no unsaved-work check.
  const close = () => form.isBusy || void leave(onClose)
  const submit = async () => {
    const sent = toTeamValues(values)
    const fault = checkTeamValues(sent, member ? undefined : teamAtOpening)
    // A new name must not give back a role or rooms that were taken from the member meanwhile.
    const changes = member ? changedFields(sent, toTeamValues(initial)) : sent
    // The error handler is the second argument of `then`, so it reports a failed request but not
    // an error thrown by `onClose`.
    if (fault) form.report(fault)
    else
      await form.run(() =>
        sendOnce(changes).then(onClose, (error: unknown) =>
          form.report({ message: describeTeamError(error) }),
        ),
      )
  }
  // The one name serves as the input's name, its autofill hint and the key in `values`, which
  // works because "email" and "name" are also standard autofill words.
  const bind = (name: 'email' | 'name') => ({
    name,
    autoComplete: name,
    value: values[name],
    onChange: ({ target }: { target: HTMLInputElement }) => edit({ [name]: target.value }),
  })
  return (
    <TitledDialog
      title={member ? t('Edit Team Member') : t('Invite Team Member')}
      description={t('Choose the rooms and what this person can do in them.')}
      onClose={close}
    >
      <Form form={form} onSubmit={() => void submit()}>
        <fieldset disabled={form.isBusy} className="flex min-w-0 flex-col gap-4">
          {!member && (
            <Field label={t('Email Address')} error={form.errorOf('email')}>
              {(field) => <Input {...field} {...bind('email')} type="email" placeholder="sam@company.com" />}
            </Field>
          )}
          <Field label={t('Full Name')} error={form.errorOf('name')}>
            {(field) => <Input {...field} {...bind('name')} placeholder="Sam Rivera" />}
          </Field>
          <ChoiceField
            label={t('Role')}
            help={t(ROLE_EXPLANATIONS[values.role])}
            value={values.role}
            choices={Object.entries(ROLE_LABELS).map(([role, label]) => [role, t(label)] as const)}
            onChange={(role) => edit({ role: role === 'admin' ? role : 'cohost', retainAllRooms: false })}
          />
          <fieldset className="min-w-0">
            <legend className="mb-2 text-sm font-medium">{t('Assigned Rooms')}</legend>
            <RoomChoice {...{ slots, values, edit }} />
          </fieldset>
        </fieldset>
        <DialogFooter>
          <Button type="button" variant="outline" disabled={form.isBusy} onClick={close}>
            {t('Cancel')}
          </Button>
          <SaveButton isSaving={form.isBusy}>{member ? t('Save Changes') : t('Send Invitation')}</SaveButton>
        </DialogFooter>
      </Form>
    </TitledDialog>
  )
}
