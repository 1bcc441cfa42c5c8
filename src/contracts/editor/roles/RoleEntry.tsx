/*
 * Draws one recipient of the signing order with its name, kind, assigned team member, buttons and
 * problems. It keeps no copy of the role: edits go up as draft updates made by editRole and
 * removeRoles, and moves go to the panel's handler with a role id and a target index. A drag
 * starts on the grip of one entry and ends on another, so the id crosses over in the drag data and
 * the receiving entry supplies the index. The only local state is whether a role is being dragged
 * over this entry.
 */
import { ArrowDown, ArrowUp, GripVertical, Trash2 } from 'lucide-react'
import { type DragEvent, useState } from 'react'
import type { ContractTemplateRole } from '@protocol/contracts/records'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { NativeSelectField } from '../../controls/labeledFields'
import { NativeSelect } from '../../controls/NativeSelect'
import { describeMissingMember, memberLabel, type useTeamMembers } from '../../pickers/useTeamMembers'
import { CommitInput } from '../CommitInput'
import type { SigningOrderProps } from './ContractSigningOrderPanel'
import { editRole, removeRoles } from './roleEdits'

/**
 * A type of its own lets an entry tell a dragged role from files, text or a dragged field. It must
 * stay in lower case, because browsers lower-case the type names they report and the comparison in
 * onDragOver is exact.
 */
const ROLE_DRAG_TYPE = 'application/x-contract-role'
const KIND_NAMES = { host: text('Host'), team: text('Host (Co-host)'), signer: text('Signer') }

interface RoleEntryProps extends SigningOrderProps {
  role: ContractTemplateRole
  index: number
  /**
   * Loaded once by the panel and shared by the entries.
   */
  team: ReturnType<typeof useTeamMembers>
  onMove: (roleId: string, index: number) => void
}

/**
 * Lets a team role be assigned to a member. An assignee who is not in the loaded list gets an
 * extra option, as the select would otherwise have no entry for its value and could not show that
 * somebody is assigned. That option waits until loading ends, because before then a missing member
 * means nothing.
 */
function SignedBy({ role, team, onChange }: RoleEntryProps) {
  const t = useTranslation()
  const { members, loading, failed } = team
  const assigned = role.memberUserId ?? ''
  return (
    <NativeSelectField
      label={t('Signed by')}
      help={
        failed &&
        t(
          "Couldn't load Settings > Team & Users. Only the workspace owner or an admin can assign Host team roles.",
        )
      }
      error={describeMissingMember(team, assigned, t)}
      value={assigned}
      disabled={loading}
      onChange={(memberUserId) => onChange(editRole(role.roleId, { memberUserId }))}
    >
      <option value="">{loading ? t('Loading team…') : t('Choose a team member')}</option>
      {members.map((member) => (
        <option key={member.userId} value={member.userId}>
          {memberLabel(member, t)}
        </option>
      ))}
      {!loading && assigned && !members.some(({ userId }) => userId === assigned) && (
        <option value={assigned}>{t('Current assignee')}</option>
      )}
    </NativeSelectField>
  )
}

/**
 * The arrows pass the neighbouring index and are disabled at the ends, so they never ask for a
 * position outside the list. A host has no remove button here, as the panel's switch does that
 * job.
 */
function RoleButtons({ role, index, draft, orderLocked, bindingsLocked, onMove, onChange }: RoleEntryProps) {
  const t = useTranslation()
  const { roleId, name } = role
  // Blocks removal while the role still has fields. removeRoles would delete those fields too, so
  // the user has to reassign or delete them first.
  const hasFields = draft.fields.some((field) => field.roleId === roleId)
  // Shared by the three icon buttons; the const assertion keeps the variant and size as literal
  // types.
  const look = { type: 'button', variant: 'ghost', size: 'icon', className: 'size-7' } as const
  return (
    <div className="flex">
      <Button
        {...look}
        aria-label={t('Move {name} up', { name })}
        disabled={orderLocked || index === 0}
        onClick={() => onMove(roleId, index - 1)}
      >
        <ArrowUp aria-hidden />
      </Button>
      <Button
        {...look}
        aria-label={t('Move {name} down', { name })}
        disabled={orderLocked || index === draft.recipients.length - 1}
        onClick={() => onMove(roleId, index + 1)}
      >
        <ArrowDown aria-hidden />
      </Button>
      {role.kind !== 'host' && !bindingsLocked && (
        <span
          className="flex"
          title={hasFields ? t('Reassign or delete this role’s fields before removing it') : t('Remove role')}
        >
          <Button
            {...look}
            aria-label={t('Remove {name} role', { name })}
            disabled={orderLocked || hasFields}
            onClick={() => onChange(removeRoles((one) => one.roleId === roleId))}
          >
            <Trash2 aria-hidden />
          </Button>
        </span>
      )}
    </div>
  )
}

/**
 * Returns two sets of props: `handle` for the grip that starts a drag and `target` for the whole
 * entry that receives one. Dropping the first role on the third entry calls onMove with the first
 * role's id and index 2.
 */
function useRoleDrag({ role, index, onMove, disabled, orderLocked }: RoleEntryProps) {
  const [isOver, setIsOver] = useState(false)
  const handle = {
    draggable: !disabled && !orderLocked,
    onDragStart({ dataTransfer, currentTarget }: DragEvent) {
      dataTransfer.setData(ROLE_DRAG_TYPE, role.roleId)
      // Shows the whole entry under the pointer instead of just the grip. The offsets place the
      // pointer 16 pixels from its left edge and 28 from its top.
      dataTransfer.setDragImage(currentTarget.closest('li') ?? currentTarget, 16, 28)
    },
  }
  const target = {
    onDragOver(event: DragEvent) {
      // Only the type names can be read during a drag; the data itself becomes readable on drop.
      // Other drags are left alone, so this entry neither lights up for them nor accepts them.
      if (!event.dataTransfer.types.includes(ROLE_DRAG_TYPE)) return
      // Marks the entry as a place to drop. Without it the browser would not send the drop event.
      event.preventDefault()
      setIsOver(true)
    },
    // Also runs when the pointer passes onto a child of the entry, but the next dragover switches
    // the highlight back on.
    onDragLeave: () => setIsOver(false),
    onDrop(event: DragEvent) {
      // Keeps the browser from handling the dropped data in its own way.
      event.preventDefault()
      // No dragleave follows a drop, so the highlight has to be cleared here.
      setIsOver(false)
      onMove(event.dataTransfer.getData(ROLE_DRAG_TYPE), index)
    },
  }
  return { handle, target, isOver }
}

/** One role in the signing order. */
export function RoleEntry(props: RoleEntryProps) {
  const { role, index, draft, bindingsLocked } = props
  const t = useTranslation()
  const { handle, target, isOver } = useRoleDrag(props)
  // Goes through editRole, so changing a team role to a signer also clears its member.
  const edit = (patch: Partial<ContractTemplateRole>) => props.onChange(editRole(role.roleId, patch))
  // Used for both the field count and the signature badge. An optional signature field does not
  // satisfy the badge: it disappears only once the role has a signature field that is required.
  const fields = draft.fields.filter(({ roleId }) => roleId === role.roleId)
  // Problems are matched by role id. Any match also turns the border red and marks the name input
  // as invalid.
  const problems = props.issues.filter(({ key }) => key === role.roleId)
  // The circle shows its number only when signing is sequential and is otherwise just a spot of
  // the role's color. The email row depends on the role having an email, so a role fresh from
  // newRole starts without it. A sent copy hides the kind and member selects and disables the name
  // and email.
  return (
    <li
      {...target}
      className={cn(
        'grid min-w-0 gap-2 rounded-xl border p-2.5 transition-colors',
        problems.length > 0 && 'border-destructive/60',
        isOver && 'border-ring bg-primary/10',
      )}
    >
      <div className="flex items-center gap-2">
        <span
          {...handle}
          aria-hidden
          className="-m-1 cursor-grab py-2 text-muted-foreground pointer-coarse:hidden"
        >
          <GripVertical className="size-4" />
        </span>
        <span
          className="grid size-6 shrink-0 place-items-center rounded-full text-xs font-semibold text-white tabular-nums"
          style={{ background: role.color }}
        >
          {draft.settings.sequential && index + 1}
        </span>
        <CommitInput
          aria-label={t('Role name {value}', { value: index + 1 })}
          aria-invalid={problems.length > 0}
          maxLength={200}
          disabled={bindingsLocked}
          value={role.name}
          onCommit={(name) => edit({ name })}
        />
      </div>
      {role.kind !== 'host' && !bindingsLocked && (
        <NativeSelect
          aria-label={t('Type')}
          value={role.kind}
          onChange={({ target: { value } }) => edit({ kind: value === 'team' ? 'team' : 'signer' })}
        >
          <option value="signer">{t(KIND_NAMES.signer)}</option>
          <option value="team">{t(KIND_NAMES.team)}</option>
        </NativeSelect>
      )}
      {role.kind === 'team' && !bindingsLocked && <SignedBy {...props} />}
      {role.email && (
        <Field label={bindingsLocked ? t('Recipient email') : t('Template email (optional)')}>
          {(attributes) => (
            <CommitInput
              {...attributes}
              type="email"
              disabled={bindingsLocked}
              value={role.email}
              onCommit={(email) => edit({ email })}
            />
          )}
        </Field>
      )}
      <div className="flex items-center justify-between gap-2">
        <p className="text-xs text-muted-foreground">
          {t(KIND_NAMES[role.kind])},{' '}
          {fields.length === 1 ? t('1 field') : t('{count} fields', { count: fields.length })}
        </p>
        <RoleButtons {...props} />
      </div>
      {!fields.some(({ type, required }) => type === 'signature' && required) && (
        <Badge variant="warning" className="w-fit">
          {t('Needs a signature field')}
        </Badge>
      )}
      {problems.map(({ message, sentence, values }) => (
        <ErrorText key={message} className="text-xs">
          {t(sentence, values)}
        </ErrorText>
      ))}
    </li>
  )
}
