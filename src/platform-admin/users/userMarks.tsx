/*
 * Draws the small marks that describe an account: a badge for its status and chips for its tags,
 * with repeated tags shown once.
 */
import type { PlatformAdminUserRow } from '@protocol/staff'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { platformStatusTone } from '../kit/formats'

/**
 * A status that is missing here is shown by its raw word.
 */
const STATUS_LABELS = new Map<string, string>([
  ['active', text('Active')],
  ['paused', text('Paused')],
  ['disabled', text('Disabled')],
  ['suspended', text('Suspended by their agency')],
])

/** Whether an account can be used. Being disabled outranks its status word. */
export function UserStatusBadge({ user, prefix }: { user: PlatformAdminUserRow; prefix?: string }) {
  const t = useTranslation()
  // Label and tone both follow this derived status, so a disabled account whose status is still
  // "active" looks disabled in both.
  const status = user.isDisabled ? 'disabled' : user.status
  const label = t(STATUS_LABELS.get(status) ?? status)
  return <Badge variant={platformStatusTone(status)}>{prefix ? `${prefix} · ${label}` : label}</Badge>
}

/** Tags as chips. */
export const TagChips = ({ tags }: { tags: readonly string[] }) => (
  <span className="inline-flex flex-wrap gap-1">
    {[...new Set(tags)].map((tag) => (
      <Badge key={tag} variant="outline">
        {tag}
      </Badge>
    ))}
  </span>
)
