/*
 * Renders one row for each recipient of the copy, in the order the view lists them. The view is
 * the sole input: for each row a signature is looked up by role id, and its formatted time decides
 * how the whole row looks. Nothing is fetched or stored here, so the list changes when the caller
 * passes a newer view.
 */
import { Check, Clock } from 'lucide-react'
import type { ContractRecipientView } from '@protocol/contracts/records'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatMoment } from '@/lib/time/formats'
import { getRoleKindLabel } from '../../core/document/roles'
import { signatureOf } from '../session/viewRules'

/** Who signs this copy, in signing order, and who has. */
export function SignerList({ view }: { view: ContractRecipientView }) {
  const t = useTranslation()
  return (
    <ol className="grid gap-3.5">
      {view.recipients.map((recipient) => {
        const { roleId, name } = recipient
        const signedAt = signatureOf(view, roleId)?.signedAt
        // The icon, the colors and the second line all hang on this one value, so a row can't show
        // a check mark beside "Not signed yet".
        const date = formatMoment(signedAt)
        const Icon = date ? Check : Clock
        return (
          <li key={roleId} className="flex items-center gap-3">
            <span
              className={cn(
                'grid size-8 shrink-0 place-items-center rounded-full',
                date ? 'bg-success/10 text-success' : 'bg-secondary text-muted-foreground',
              )}
            >
              <Icon aria-hidden className="size-4" />
            </span>
            <div className="min-w-0">
              <p className="font-medium wrap-anywhere">
                {roleId === view.recipientRoleId ? t('{name} (you)', { name }) : name}
              </p>
              <p className="text-xs text-muted-foreground">
                {t(getRoleKindLabel(recipient))} · {date ? t('Signed {date}', { date }) : t('Not signed yet')}
              </p>
            </div>
          </li>
        )
      })}
    </ol>
  )
}
