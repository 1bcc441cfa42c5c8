/*
 * Turns a selection of registrants into a bar of bulk actions. The selected rows are grouped by
 * their settled status, and the size of each group decides which buttons are enabled and what the
 * confirmations are told. Approving, resending, turning away and removing pass the whole selection
 * to `actions.onMany`, while a message only opens a dialog with the email keys. The bar keeps no
 * state: selection, busy flag and pending statuses come from the panel.
 */
import { Ban, Check, MailPlus, MessageSquare, Trash2, X } from 'lucide-react'
import type { RegistrantAction } from '@protocol/registrants'
import { TableRowAction } from '@/components/tables/TableRowAction'
import { useTranslation } from '@/lib/language/translate'
import { bulkRemovalConsequences, bulkTurnAwayConsequences } from '../model/confirmations'
import { emailKeyOf, groupOfStatus, type Registrant } from '../model/registrant'
import { settledStatusOf } from '../model/registrantRunner'
import type { Panel } from './panel'
import { askingFirst } from './RegistrantActions'

interface BulkBarProps {
  panel: Panel
  selected: readonly Registrant[]
  /** The rows of the page that is shown, and those of all pages. */
  shown: readonly Registrant[]
  matching: readonly Registrant[]
}

/** What can be done with everybody who is selected. */
export function BulkBar({ panel, selected, shown, matching }: BulkBarProps) {
  const t = useTranslation()
  const { actions, isManual, isBusy, selection } = panel
  // Uses the status from before a change under way, so a row that is just being approved stays in
  // its old group until the runner releases it.
  const groups = selected.map((one) => groupOfStatus(settledStatusOf(one, panel.pending)))
  const [waiting = 0, seated = 0] = ['waiting', 'in'].map(
    (group) => groups.filter((one) => one === group).length,
  )
  // Compares row objects, not emails: `selected` and `shown` must share the same objects, or a
  // visible row counts as hidden.
  const hidden = selected.filter((one) => !shown.includes(one)).length
  // With 10 selected, 3 waiting and 5 seated, `other` is 2. `hidden` overlaps these groups and is
  // not part of the sum.
  const counts = { waiting, in: seated, other: selected.length - waiting - seated, hidden }
  // Rows without an email key are left out, because the selection is looked up by that key.
  const selectable = matching.filter(emailKeyOf)
  // `isOfUse` needs just one fitting row: with 5 selected, approving is enabled at 4 seated and
  // disabled at 5. The rows that don't fit are still passed on.
  const running = (action: RegistrantAction, isOfUse: boolean) => ({
    alwaysShowLabel: true,
    disabled: isBusy || !isOfUse,
    onClick: () => actions.onMany(action, selected, isManual),
  })
  return (
    <div className="flex flex-wrap items-center gap-1.5 rounded-xl border border-primary/40 bg-primary/10 p-2 motion-safe:animate-fade-in">
      <div className="mr-auto flex flex-wrap items-center gap-2 max-sm:w-full">
        <TableRowAction
          label={t('Clear selection')}
          icon={X}
          iconOnly
          tone="ghost"
          onClick={() => actions.select(selected, false)}
        />
        <span className="font-medium tabular-nums">{t('{count} selected', { count: selected.length })}</span>
        {selectable.some((one) => !selection.has(emailKeyOf(one))) && (
          <TableRowAction
            label={t('Select all {count}', { count: selectable.length })}
            tone="ghost"
            className="text-highlight"
            onClick={() => actions.select(selectable, true)}
          />
        )}
      </div>
      <TableRowAction
        {...running('approve', seated < selected.length)}
        label={t(isManual ? 'Approve' : 'Register{#others}')}
        icon={Check}
        tone="success"
      />
      <TableRowAction {...running('resend', seated > 0)} label={t('Resend confirmation')} icon={MailPlus} />
      <TableRowAction
        label={t('Message')}
        icon={MessageSquare}
        alwaysShowLabel
        disabled={isBusy}
        onClick={() => actions.open({ kind: 'message', emails: selected.map(emailKeyOf) })}
      />
      <TableRowAction
        {...running('turn_away', waiting + seated > 0)}
        {...askingFirst(bulkTurnAwayConsequences(counts, isManual), panel)}
        icon={Ban}
      />
      <TableRowAction
        {...running('remove', true)}
        {...askingFirst(bulkRemovalConsequences(counts), panel)}
        icon={Trash2}
      />
    </div>
  )
}
