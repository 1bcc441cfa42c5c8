/*
 * Lets staff edit an account's profile, role and tags, each part with its own request and its own
 * right. Profile and tags collect edits in a draft until they are saved, while a role is sent as
 * soon as it is chosen. Both drafts are settled only after a successful save, so a failed one
 * leaves the edits in place.
 */
import type { FormEvent } from 'react'
import type { PlatformAdminUser } from '@protocol/staff'
import { useDraft } from '@/components/forms/useDraft'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { text, useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../../client'
import { AdminSection } from '../../kit/cards'
import { AdminSelect } from '../../kit/controls'
import { STAFF_ROLE_LABELS } from '../../kit/formats'
import { useUserChange } from '../userQueries'

/**
 * `as const` keeps the field names as literal types, so that they can index the draft's values. A
 * field added here must also go into the draft below.
 */
const PROFILE_FIELDS = [
  ['name', text('Name')],
  ['email', text('Email')],
  ['username', text('Username')],
  ['phone', text('Phone')],
  ['companyName', text('Company')],
] as const

interface AccountProps {
  user: PlatformAdminUser
  canWrite: boolean
}

function UserProfileForm({
  user: { id, name, email, username, phone, companyName },
  canWrite,
}: AccountProps) {
  const t = useTranslation()
  // The email address is in the draft only to be displayed: its field is disabled for everyone.
  const draft = useDraft({ name, email, username, phone, companyName })
  // Untouched fields are left out: the customer may have changed them meanwhile.
  const save = useUserChange(id, () => platformAdminApi.updateProfile(id, draft.changes))
  // `run` gives a truthy result on success; otherwise `settle` is skipped and the changes stay
  // unsaved in the form.
  async function submit(event: FormEvent) {
    event.preventDefault()
    if (await save.run()) draft.settle(draft.changes)
  }
  return (
    <form
      className="grid grid-cols-1 items-end gap-4 @sm:grid-cols-2"
      onSubmit={(event) => void submit(event)}
    >
      {PROFILE_FIELDS.map(([field, label]) => (
        <TextField
          key={field}
          label={t(label)}
          autoComplete="off"
          disabled={!canWrite || field === 'email'}
          value={draft.values[field]}
          onChange={(typed) => draft.edit({ [field]: typed })}
        />
      ))}
      {canWrite && (
        <Button type="submit" disabled={save.isBusy}>
          {save.isBusy ? t('Saving…') : t('Save profile')}
        </Button>
      )}
    </form>
  )
}

function RoleField({ user, canAppoint }: { user: PlatformAdminUser; canAppoint: boolean }) {
  const t = useTranslation()
  // 'none' exists only in this menu, for an account without a staff role. It is sent as `isAdmin:
  // false` with 'admin' as the role beside it; any other choice is sent unchanged with `isAdmin:
  // true`.
  const change = useUserChange(user.id, (choice: string) =>
    platformAdminApi.updateAdminRole(user.id, {
      isAdmin: choice !== 'none',
      adminRole: choice === 'none' ? 'admin' : choice,
    }),
  )
  // The menu shows the role of the loaded user and not the one just clicked, so a failed change
  // leaves the old role standing.
  return (
    <Field label={t('Admin role')}>
      {(attributes) => (
        <AdminSelect
          {...attributes}
          disabled={!canAppoint}
          value={user.adminRole || 'none'}
          onChange={(choice) => void change.run(choice)}
          options={[
            ['none', t('User')],
            ...[...STAFF_ROLE_LABELS].map(([role, label]) => [role, t(label)] as const),
          ]}
        />
      )}
    </Field>
  )
}

/**
 * 'vip, , beta ' becomes ['vip', 'beta']: spaces around a tag and empty parts go, while duplicates
 * and upper case stay.
 */
const readTags = (typed: string) =>
  typed
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean)

function UserTagsEditor({ user, canWrite }: AccountProps) {
  const t = useTranslation()
  const tags = user.tags.join(', ')
  /** `opened` is what stood there at the first edit. */
  const draft = useDraft({ typed: tags, opened: tags })
  // Each edit passes `opened` along again, which fixes it in the draft. Were only `typed` edited,
  // a refetch could move the starting point under the edits.
  const { typed, opened } = draft.values
  // Reads the tags afresh before writing, as the request replaces the whole list. Say 'a, b' was
  // opened, 'a, c' typed, and the server now has a, b and d: comparing typed with opened shows
  // that b was removed and c added here, while d came from somebody else. If the answer holds no
  // user, the loaded one serves instead.
  const save = useUserChange(user.id, async () => {
    const { user: newest = user } = await platformAdminApi.user(user.id)
    await platformAdminApi.updateTags(
      user.id,
      layEditsOver([...newest.tags], readTags(typed), readTags(opened)),
    )
  })
  // `typed` and `opened` are the values at the moment of submitting, so text typed during the
  // request is not passed off as saved.
  async function submit(event: FormEvent) {
    event.preventDefault()
    if (await save.run()) draft.settle({ typed, opened })
  }
  return (
    <form className="flex items-end gap-2" onSubmit={(event) => void submit(event)}>
      <TextField
        label={t('Tags')}
        className="flex-1"
        disabled={!canWrite}
        value={typed}
        onChange={(value) => draft.edit({ typed: value, opened })}
      />
      {canWrite && (
        <Button type="submit" variant="outline" disabled={save.isBusy}>
          {t('Save')}
        </Button>
      )}
    </form>
  )
}

/** Profile, staff role and tags of an account. */
export function AccountSection({ canAppoint, ...props }: AccountProps & { canAppoint: boolean }) {
  const t = useTranslation()
  return (
    <AdminSection title={t('Account')}>
      <UserProfileForm {...props} />
      <hr />
      <RoleField user={props.user} canAppoint={canAppoint} />
      <UserTagsEditor {...props} />
    </AdminSection>
  )
}
