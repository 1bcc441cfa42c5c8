/*
 * Lists what the assistant was asked to do in a meeting and how each request ended.
 * `OxaCommandList` cuts the list to a first batch until the user asks for the rest, and
 * `CommandRow` draws one request. The row takes its badge from the outcome table and its second
 * line from `describeCommand`, which reads the same table to avoid saying the outcome twice.
 * Requests with the source `dm` show neither their words nor their outcome.
 */
import { Check, Lock, type LucideIcon, MessageCircle, Mic } from 'lucide-react'
import { useState } from 'react'
import type { OxaCommand, OxaCommandOutcome } from '@protocol/oxa/records'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatTimeOfDay } from '@/lib/time/formats'
import { translateOxaLine } from '../../face/oxaLines'

const OXA_COMMANDS_SHOWN = 12
const UNDER_WAY = 'border-cyan-500/30 bg-cyan-500/12 text-cyan-700 dark:text-cyan-300'

/**
 * Partial on purpose: an outcome without an entry gets no badge. The labels stay untranslated
 * here, since `describeCommand` compares results with them, and go through `t` only when drawn.
 */
const OXA_COMMAND_OUTCOMES: Partial<Record<OxaCommandOutcome, BadgeProps & { label: string }>> = {
  done: { label: text('Done'), variant: 'success' },
  partial: { label: text('Partly done'), variant: 'warning' },
  declined: { label: text('Declined'), variant: 'outline' },
  unanswered: { label: text('Not answered'), variant: 'warning' },
  failed: { label: text("Didn't work"), variant: 'destructive' },
  waiting: { label: text('Waiting for an answer'), className: UNDER_WAY },
  running: { label: text('Working on it'), className: UNDER_WAY },
  unconfirmed: { label: text('Not confirmed'), variant: 'warning' },
}

const SOURCE_ICONS: Partial<Record<OxaCommand['source'], LucideIcon>> = { voice: Mic, dm: Lock, ui: Check }

/** The line under a request: its result or, if that only repeats the outcome, the steps. */
export function describeCommand(
  { result = '', resultLine, outcome, steps = [] }: OxaCommand,
  t: Translate,
): string {
  // Strips Markdown signs wherever they stand, so `**Done.**` becomes `Done.` before it is
  // compared or shown.
  const words = result.replace(/[*_`#>]+/g, '').trim()
  // Case and one final full stop are ignored, so `Done.` equals the label `Done`. `Cancelled.`
  // needs its own check because the label of that outcome is `Declined`.
  const repeatsOutcome =
    words.replace(/\.$/, '').toLowerCase() === OXA_COMMAND_OUTCOMES[outcome]?.label.toLowerCase() ||
    (outcome === 'declined' && words === 'Cancelled.')
  // `resultLine` replaces the words on screen, but `result` alone decides whether there is
  // anything to show: with an empty `result`, a `resultLine` is not used.
  if (words && !repeatsOutcome) return translateOxaLine(resultLine || words, t)
  // Steps stand in for a result only when the request succeeded; after another outcome they could
  // read as if the work had been done.
  if (outcome !== 'done') return ''
  return steps
    .map((step) => translateOxaLine(step, t))
    .filter(Boolean)
    .join(' · ')
}

function OxaCommandOutcomeChip({ outcome }: { outcome: OxaCommandOutcome }) {
  const t = useTranslation()
  // The empty object covers an outcome missing from the table: `label` is then undefined and
  // nothing is drawn.
  const { label, ...look } = OXA_COMMAND_OUTCOMES[outcome] ?? {}
  return label && <Badge {...look}>{t(label)}</Badge>
}

function CommandRow({ command }: { command: OxaCommand }) {
  const t = useTranslation()
  // The source decides what the row reveals. `dm` gives just a fixed phrase besides asker and
  // time, `ui` shows its first step or else its text, and the others quote the text as it was
  // asked.
  const { source, askerName, at, outcome, steps } = command
  const Icon = SOURCE_ICONS[source] ?? MessageCircle
  return (
    <li className="flex gap-3 py-3 text-sm first:pt-0 last:pb-0">
      <span
        className={cn(
          'grid size-7 shrink-0 place-items-center rounded-full',
          outcome === 'failed' ? 'bg-destructive/15 text-destructive' : 'bg-highlight/15 text-primary',
        )}
      >
        <Icon aria-hidden className="size-3.5" />
      </span>
      <div className="min-w-0 flex-1 wrap-anywhere">
        <div className="flex min-h-5.5 items-center justify-between gap-2">
          <p className="truncate text-xs text-muted-foreground">
            {[askerName, formatTimeOfDay(at)].filter(Boolean).join(' · ')}
          </p>
          {source !== 'dm' && <OxaCommandOutcomeChip outcome={outcome} />}
        </div>
        {source === 'dm' ? (
          <i className="text-muted-foreground">{t('Private request')}</i>
        ) : (
          <>
            <p className="empty:hidden">
              {source === 'ui'
                ? translateOxaLine(steps?.[0] ?? command.text, t)
                : command.text && `“${command.text}”`}
            </p>
            <p className="mt-0.5 line-clamp-3 text-xs text-muted-foreground empty:hidden">
              {describeCommand(command, t)}
            </p>
          </>
        )}
      </div>
    </li>
  )
}

/** Every request that the assistant handled in a meeting, and how it went. */
export function OxaCommandList({ commands }: { commands: readonly OxaCommand[] }) {
  const t = useTranslation()
  const [showsAll, setShowsAll] = useState(false)
  // The cut keeps the front of the list, so showing all appends rows and the index keys of those
  // already drawn stay valid. With 15 requests, 12 show at first and the button offers all 15;
  // with 12 or fewer there is no button.
  const shown = showsAll ? commands : commands.slice(0, OXA_COMMANDS_SHOWN)
  return (
    <>
      <ol className="divide-y">
        {shown.map((command, index) => (
          <CommandRow key={index} command={command} />
        ))}
      </ol>
      {shown.length < commands.length && (
        <Button variant="outline" size="sm" className="mt-4 w-full" onClick={() => setShowsAll(true)}>
          {t('Show all {count}', { count: commands.length })}
        </Button>
      )}
    </>
  )
}
