/*
 * Builds the buttons of a single registrant row from its settled status, and exports the helper
 * that turns consequences into the attributes of a confirming button, which the bulk bar shares.
 * The status is mapped to a group, and the group decides which buttons appear. Direct operations
 * go through `actions.onOne`, while links, messages and notes open a dialog through
 * `actions.open`.
 */
import {
  Ban,
  CalendarCheck,
  CalendarX,
  Check,
  Link2,
  MailPlus,
  MessageSquare,
  StickyNote,
  Trash2,
} from 'lucide-react'
import { RowActions, TableRowAction } from '@/components/tables/TableRowAction'
import { useTranslation } from '@/lib/language/translate'
import {
  approveLabel,
  type Consequences,
  removalConsequences,
  turnAwayConsequences,
} from '../model/confirmations'
import { displayNameOf, emailKeyOf, groupOfStatus, noteOf, type Registrant } from '../model/registrant'
import { settledStatusOf } from '../model/registrantRunner'
import type { Panel } from './panel'

/** The attributes of a button that spells out its consequences and asks first. */
export const askingFirst = ({ label, ...question }: Consequences, { onConfirmClose }: Panel) =>
  ({ label, tone: 'danger', confirmation: { ...question, onConfirmClose } }) as const

/** The buttons of one row: those that its status allows. */
export function RegistrantActions({ registrant, panel }: { registrant: Registrant; panel: Panel }) {
  const t = useTranslation()
  const { actions, isManual, isFull, pending } = panel
  const email = emailKeyOf(registrant)
  // The old status counts while a change is under way, so the buttons don't switch before the
  // server's answer has settled.
  const status = settledStatusOf(registrant, pending)
  const group = groupOfStatus(status)
  const who = displayNameOf(registrant)
  const act = actions.onOne(registrant)
  // `isBusy` locks all rows, `pending` just this one, and for longer: the runner clears the busy
  // flag once the request ends, but releases the row only after the list has loaded again and
  // another 400 ms have passed. A row without an email key stays locked, as operations and pending
  // changes are tracked by that key.
  const disabled = panel.isBusy || !email || pending.has(email) || registrant.optimisticMark !== undefined
  // Spread first in each button, so that later attributes win: an existing note changes the tone
  // to 'active', and removal changes it to 'danger'.
  const small = { disabled, iconOnly: true, tone: 'ghost' } as const
  const hasNote = noteOf(registrant) !== ''
  // Group 'in' gets link, resend, attendance and turning away; 'waiting' gets approval and turning
  // away; 'other' gets neither approval nor turning away. Message, note and removal show for every
  // group. A full webinar blocks approval only, and the reason sits on the wrapping span.
  return (
    <RowActions className="gap-0.5">
      {group !== 'in' && group !== 'other' && (
        // A disabled button shows no tooltip of its own.
        <span
          className="mr-1"
          title={isFull ? t('No free seat. Cancel or remove a registration to make room.') : undefined}
        >
          <TableRowAction
            label={approveLabel(status, group, isManual)}
            icon={Check}
            tone="success"
            alwaysShowLabel
            disabled={disabled || isFull}
            onClick={act.approve}
          />
        </span>
      )}
      {group === 'in' && (
        <>
          <TableRowAction
            {...small}
            label={t('Copy join link')}
            icon={Link2}
            onClick={() => actions.open({ kind: 'link', registrant })}
          />
          <TableRowAction {...small} label={t('Resend confirmation')} icon={MailPlus} onClick={act.resend} />
          <TableRowAction
            {...small}
            label={t(registrant.attended_live ? 'Mark as no-show' : 'Mark as attended')}
            icon={registrant.attended_live ? CalendarX : CalendarCheck}
            className={registrant.attended_live ? undefined : 'hover:text-success'}
            onClick={act.toggleAttendance}
          />
        </>
      )}
      {(group === 'waiting' || group === 'in') && (
        <TableRowAction
          {...askingFirst(turnAwayConsequences(who, group, isManual), panel)}
          icon={group === 'in' ? Ban : undefined}
          iconOnly={group === 'in'}
          disabled={disabled}
          onClick={act.turnAway}
        />
      )}
      <TableRowAction
        {...small}
        label={t('Message')}
        icon={MessageSquare}
        onClick={() => actions.open({ kind: 'message', emails: [email] })}
      />
      <TableRowAction
        {...small}
        label={t(hasNote ? 'Edit note' : 'Add note')}
        icon={StickyNote}
        tone={hasNote ? 'active' : 'ghost'}
        onClick={() => actions.open({ kind: 'note', registrant })}
      />
      <TableRowAction
        {...small}
        {...askingFirst(removalConsequences(who, group), panel)}
        icon={Trash2}
        onClick={act.remove}
      />
    </RowActions>
  )
}
