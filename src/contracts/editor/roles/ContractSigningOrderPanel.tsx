/*
 * Shows the recipients of a contract draft as an ordered list and lets the user reorder them, add
 * signers and switch the host's own signature on or off. The draft belongs to the parent: each
 * edit is handed up as a function from draft to draft, mostly built by the role edit helpers. Two
 * locks narrow what can be done: one freezes the order, the other fixes who the people are. Moves
 * from an entry's arrows and from dropping both end in the same handler, which also announces the
 * move and restores focus.
 */
import { useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { SwitchRow } from '@/components/ui/SwitchRow'
import { text, useTranslation } from '@/lib/language/translate'
import { type ContractDraft, moveContractRole } from '../../core/document/contractDraft'
import type { DraftUpdate } from '../../core/document/editHistory'
import type { ContractProblem } from '../../core/document/validateContract'
import { useTeamMembers } from '../../pickers/useTeamMembers'
import { EditorPanel } from '../EditorPanel'
import { addHost, addSigner, hasRoomForRole, removeRoles } from './roleEdits'
import { RoleEntry } from './RoleEntry'

export interface SigningOrderProps {
  draft: ContractDraft
  /**
   * Takes a function that receives a draft and returns the next one, so an edit builds on the
   * draft it is given and not on the one in these props.
   */
  onChange: (update: DraftUpdate) => void
  issues: readonly ContractProblem[]
  disabled: boolean
  /** Somebody has signed. */
  orderLocked?: boolean
  /** The copy was sent: its people stay who they are. */
  bindingsLocked?: boolean
}

/**
 * The lock comes first, because with a locked order the sequential setting can no longer be
 * changed here.
 */
function orderHint({ draft, orderLocked }: SigningOrderProps) {
  if (orderLocked) return text('Signing order is locked because a recipient has signed.')
  return draft.settings.sequential
    ? text('Each recipient signs after the previous recipient.')
    : text('All recipients can sign at the same time.')
}

/**
 * Chooses among three cases: the host signs, only team roles sign on the host's side, or neither
 * does.
 */
function hostHint({ recipients }: ContractDraft) {
  if (recipients.some(({ kind }) => kind === 'host'))
    return text(
      'Turn this off for a contract only Participants sign. They still get the finished signed PDF.',
    )
  return recipients.some(({ kind }) => kind === 'team')
    ? text(
        'You do not sign, but your host team roles below still do. The finished signed PDF goes to each of them.',
      )
    : text('Only Participants sign. The finished signed PDF goes to each of them.')
}

/** Who signs, and in which order. */
export function ContractSigningOrderPanel(props: SigningOrderProps) {
  const { draft, onChange, orderLocked, bindingsLocked } = props
  const t = useTranslation()
  // The argument is false for a sent copy, where no entry offers a choice of team member.
  const team = useTeamMembers(!bindingsLocked)
  const list = useRef<HTMLOListElement>(null)
  const [announcement, setAnnouncement] = useState('')
  const doesHostSign = draft.recipients.some(({ kind }) => kind === 'host')

  // `index` is the target position counted from zero, while the announcement counts from one:
  // moving to index 0 is read out as position 1.
  const move = (roleId: string, index: number) => {
    const role = draft.recipients.find((one) => one.roleId === roleId)
    // Guards both ways in, arrows and drops. An id that belongs to no recipient of this draft is
    // ignored.
    if (!role || orderLocked) return
    onChange((next) => moveContractRole(next, roleId, index))
    setAnnouncement(t('{name} moved to position {position}.', { name: role.name, position: index + 1 }))
    // Waits a frame so that React can draw the new order first; by then the child at `index`
    // should be the moved entry. Focus goes to its first enabled input or button, since the arrow
    // just pressed may now be disabled at the end of the list. For a sent copy the name input is
    // disabled, so a button gets the focus.
    requestAnimationFrame(() =>
      list.current?.children[index]?.querySelector<HTMLElement>('input:enabled, button:enabled')?.focus(),
    )
  }

  // Switching the host off also deletes the host's fields, because removeRoles drops both.
  // Switching it on needs room for one more role, whereas switching it off does not.
  return (
    <EditorPanel
      title={t('Signing order')}
      disabled={props.disabled}
      hint={
        bindingsLocked
          ? t(
              'Recipients are fixed for this sent copy. You can change their signing order before the first signature.',
            )
          : t("Roles are reusable. Add each signer's actual name and email when sending.")
      }
    >
      <SwitchRow
        label={t('Sign in order')}
        hint={t(orderHint(props))}
        checked={draft.settings.sequential}
        disabled={orderLocked}
        onChange={(sequential) =>
          onChange((next) => ({ ...next, settings: { ...next.settings, sequential } }))
        }
      />
      {!bindingsLocked && (
        <SwitchRow
          label={t('Host signs this contract')}
          hint={t(hostHint(draft))}
          checked={doesHostSign}
          disabled={orderLocked || (!doesHostSign && !hasRoomForRole(draft))}
          onChange={(isOn) => onChange(isOn ? addHost : removeRoles(({ kind }) => kind === 'host'))}
        />
      )}
      <ol ref={list} className="grid gap-2">
        {draft.recipients.map((role, index) => (
          <RoleEntry {...props} key={role.roleId} role={role} index={index} team={team} onMove={move} />
        ))}
      </ol>
      <Button
        type="button"
        variant="outline"
        disabled={orderLocked || bindingsLocked || !hasRoomForRole(draft)}
        onClick={() => onChange(addSigner)}
      >
        {t('+ Add role')}
      </Button>
      <p className="relative text-xs text-muted-foreground">
        {t(
          'Participants each get their own copy, unless you send one shared copy by link. On stage, host team roles (such as a co-host or second agent) sign once for all copies. Sent by link, they sign each copy.',
        )}
        <output className="sr-only">{announcement}</output>
      </p>
    </EditorPanel>
  )
}
