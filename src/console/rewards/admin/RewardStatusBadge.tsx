/*
 * Turns the status text of a withdrawal or transaction into a tinted badge with an icon and a
 * translated label.
 */
import { Check, Clock, X } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { accentOf } from '../activityLooks'

/**
 * Stands apart from the map because it is also the fallback.
 */
const PENDING = { label: text('Pending'), Icon: Clock, accent: 'text-warning' }

/**
 * Labels are only marked with text() here and translated by t() at render, when the language is
 * known.
 */
const LOOKS = new Map([
  ['processing', { label: text('Processing'), Icon: Clock, accent: accentOf('attend') }],
  ['completed', { label: text('Completed'), Icon: Check, accent: 'text-success' }],
  ['confirmed', { label: text('Confirmed'), Icon: Check, accent: 'text-success' }],
  ['withdrawn', { label: text('Withdrawn'), Icon: Check, accent: 'text-muted-foreground' }],
  ['rejected', { label: text('Rejected'), Icon: X, accent: 'text-destructive' }],
])

/** The classes of a badge that is tinted in the color of its text. */
export const tinted = (accent: string) => cn('border-current/30 bg-current/12', accent)

/** The state of a withdrawal or a transaction. */
export function RewardStatusBadge({ status }: { status: string }) {
  const t = useTranslation()
  // The map has no 'pending' key, so that status lands on the fallback, as does a status that is
  // not listed.
  const { label, Icon, accent } = LOOKS.get(status) ?? PENDING
  return (
    <Badge variant="outline" className={tinted(accent)}>
      <Icon aria-hidden />
      {t(label)}
    </Badge>
  )
}
