/*
 * Turns a member's status into a coloured, translated badge by way of one lookup table.
 */
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import type { ClientMember } from './membersApi'

/**
 * Labels are translated at render, since the hook cannot run at module level. The lookup has no
 * fallback, so a new status needs its entry here.
 */
const MEMBER_STATUSES = {
  active: { label: text('Active'), variant: 'success' },
  waiting: { label: text('No account yet'), variant: 'secondary' },
  paused: { label: text('Paused'), variant: 'warning' },
  disabled: { label: text('Disabled'), variant: 'destructive' },
  flagged: { label: text('Flagged'), variant: 'warning' },
  suspended: { label: text('Suspended'), variant: 'destructive' },
  removed: { label: text('Removed'), variant: 'outline' },
} as const

export function MemberStatusBadge({ status }: Pick<ClientMember, 'status'>) {
  const t = useTranslation()
  const { label, variant } = MEMBER_STATUSES[status]
  return <Badge variant={variant}>{t(label)}</Badge>
}
