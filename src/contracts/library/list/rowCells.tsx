/*
 * Renders the cells of one library row: its name, recipients, source and status. The cells take a
 * LibraryRecord and branch on its kind, because a group, a copy, a template and an earlier upload
 * carry different fields. Helpers such as subtitleOf and sourceOf turn the row into words and get
 * the translator as an argument, since the hook is called only in the components.
 * CONTRACT_STATUS_LOOKS feeds both the badge and the tooltip of a group's progress. No state is
 * kept here: NameCell is told whether its group is unfolded and passes clicks to its caller.
 */
import {
  ChevronRight,
  FileCheck2,
  FilePen,
  FileSignature,
  FileStack,
  FileText,
  type LucideIcon,
} from 'lucide-react'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { isSignerRole } from '../../core/document/roles'
import {
  type GroupRow,
  type LibraryRecord,
  type LibraryStatus,
  lostSignerOf,
  namesInTurn,
  participantOf,
  progressOf,
} from '../rows/libraryRows'
import { shortDate } from './LibraryDate'

/**
 * Two keys do not match their labels: a draft row reads "Template" and an unfinished row reads
 * "Draft". The Record type makes the compiler demand an entry for every status. Labels pass
 * through t only when shown, so the table can be built outside a component.
 */
export const CONTRACT_STATUS_LOOKS: Record<LibraryStatus, { label: string; variant: BadgeProps['variant'] }> =
  {
    draft: { label: text('Template'), variant: 'secondary' },
    unfinished: { label: text('Draft'), variant: 'outline' },
    sent: { label: text('Sent'), variant: 'default' },
    changes_requested: { label: text('Changes requested'), variant: 'warning' },
    partially_signed: { label: text('Partially signed'), variant: 'default' },
    completed: { label: text('Completed'), variant: 'success' },
    expired: { label: text('Expired'), variant: 'destructive' },
    unknown: { label: text('Unknown status'), variant: 'outline' },
  }

/**
 * Only earlier rows carry the flag, so the kind is tested first; any other row gives false.
 */
const isMarkedByHand = (row: LibraryRecord) => row.kind === 'earlier' && row.isMarkedByHand

export function ContractStatusBadge({ row }: { row: LibraryRecord }) {
  const t = useTranslation()
  const { label, variant: usual } = CONTRACT_STATUS_LOOKS[row.status]
  // A contract that only the host says is signed keeps its label but loses the success look, so it
  // stands apart from one whose signatures were collected here.
  const variant = isMarkedByHand(row) ? 'secondary' : usual
  return (
    <Badge
      variant={variant}
      className={cn(variant === 'default' && 'border-primary/40 bg-primary/15 text-foreground')}
    >
      {t(label)}
    </Badge>
  )
}

/**
 * Singular and plural are separate phrases for the translator. Zero takes the plural: "0 Signers".
 */
const signerCount = (count: number, t: Translate) =>
  count === 1 ? t('{count} Signer', { count }) : t('{count} Signers', { count })

/** "2 of 3 signed". */
export const progressText = ({ signed, total }: { signed: number; total: number }, t: Translate) =>
  t('{count} of {total} signed', { count: signed, total })

/** What a row is called: inside a group by the person whose copy it is. */
export const nameOf = (row: LibraryRecord): string =>
  (row.kind === 'copy' && row.isInGroup && participantOf(row.copy)?.name) || row.title

/**
 * The order of the returns matters: once group, earlier and template are dealt with, the row can
 * only be a copy, and isInGroup and copy may be read.
 */
function subtitleOf(row: LibraryRecord, t: Translate): string {
  if (row.kind === 'group') return `${t('Group')} · ${signerCount(row.totalSigners, t)}`
  if (row.kind === 'earlier') return t('Earlier contract')
  if (row.kind === 'template') {
    // Only roles that isSignerRole accepts count, so two signers and one other recipient read as 2
    // signer roles.
    const count = row.recipients.filter(isSignerRole).length
    if (row.status === 'unfinished') return t('Not sent yet · Draft')
    return count === 1
      ? t('Reusable template · 1 signer role')
      : t('Reusable template · {count} signer roles', { count })
  }
  // In a group, nameOf already shows the person's name, so the address goes underneath. If
  // participantOf finds nobody, the copy falls through and shows its progress, like a copy that
  // stands alone.
  const participant = row.isInGroup && participantOf(row.copy)
  if (participant) return participant.email || t('No email on file')
  const progress = progressOf(row)
  if (!progress) return t('Signing progress unavailable')
  const signed = progressText(progress, t)
  // With three signers, one of whom has signed, this gives "Shared copy, 3 signers · 1 of 3
  // signed". A shared send with a single signer falls through to the plain progress.
  if (row.copy.groupId.startsWith('email-shared:') && progress.total > 1)
    return `${t('Shared copy, {count} signers', { count: progress.total })} · ${signed}`
  // A finished copy with two signers reads "Signed copy · 2 of 2 signed"; in any other status only
  // the progress is shown.
  return row.status === 'completed' ? `${t('Signed copy')} · ${signed}` : signed
}

/**
 * Partial on purpose: a status without an entry gets FileSignature in NameCell.
 */
const ICONS: Partial<Record<LibraryStatus, LucideIcon>> = {
  draft: FileStack,
  unfinished: FilePen,
  completed: FileCheck2,
}

/**
 * Shared by the group's button and the plain tile of other rows, so both take the same space
 * before the name.
 */
const TILE_CLASSES =
  'grid size-9 shrink-0 place-items-center rounded-lg border bg-muted/60 text-muted-foreground'

/**
 * isExpanded matters only for a group; other rows ignore it.
 */
interface NameCellProps {
  row: LibraryRecord
  isExpanded: boolean
  /** Unfolds a group; opens the details of any other row. */
  onOpen: () => void
}

/**
 * The name is a button in every row and calls onOpen. A group adds a chevron button with the same
 * handler, and that one tells assistive technology whether the copies are unfolded. The chevron's
 * label uses the group's title, so several groups can be told apart by ear.
 */
export function NameCell({ row, isExpanded, onOpen }: NameCellProps) {
  const t = useTranslation()
  const { title } = row
  // An earlier upload shows FileText whatever its status. A group draws the chevron in place of
  // this icon.
  const Icon = row.kind === 'earlier' ? FileText : (ICONS[row.status] ?? FileSignature)
  return (
    <div className="flex items-center gap-3">
      {row.kind === 'group' ? (
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-label={
            isExpanded ? t('Collapse copies of {title}', { title }) : t('Expand copies of {title}', { title })
          }
          className={cn(TILE_CLASSES, 'focus-ring hover:text-foreground')}
          onClick={onOpen}
        >
          <ChevronRight
            aria-hidden
            className={cn('size-4 transition-transform', isExpanded && 'rotate-90')}
          />
        </button>
      ) : (
        <span
          className={cn(
            TILE_CLASSES,
            row.kind === 'copy' && row.isInGroup && 'border-transparent bg-transparent @min-[44rem]:ml-5',
          )}
        >
          <Icon aria-hidden className="size-4" />
        </span>
      )}
      <div className="min-w-0">
        <button
          type="button"
          className="focus-ring block rounded-sm text-left font-medium hover:underline"
          onClick={onOpen}
        >
          <span className="line-clamp-2">{nameOf(row)}</span>
        </button>
        <p className="line-clamp-2 text-xs text-muted-foreground">{subtitleOf(row, t)}</p>
      </div>
    </div>
  )
}

export function RecipientsCell({ row }: { row: LibraryRecord }) {
  const t = useTranslation()
  // A group's own recipients list is empty, so without this return it would read "No signers on
  // file".
  if (row.kind === 'group') return signerCount(row.totalSigners, t)
  const names = row.recipients.filter(isSignerRole).map(({ name }) => name)
  // Co-hosts get their own lines below the signers, one for each recipient whose roleKind is team.
  const coHosts = row.recipients.filter(({ roleKind }) => roleKind === 'team')
  return (
    <div className="min-w-0">
      <p className={cn('line-clamp-2', names.length === 0 && 'text-muted-foreground')}>
        {names.join(', ') || t('No signers on file')}
      </p>
      {coHosts.map(({ name }, index) => (
        <p key={index} className="truncate text-xs text-muted-foreground">
          {t('with {name} (Co-host)', { name })}
        </p>
      ))}
    </div>
  )
}

/**
 * Gives the tag and the words as a pair, so both come from the same branch and cannot disagree.
 */
function sourceOf(row: LibraryRecord, t: Translate): [tag: string, words: string] {
  if (row.kind === 'earlier') return [t('FILE'), t('Earlier upload')]
  // A template may have been sent many times.
  if (row.kind === 'template')
    return [t('TEMPLATE'), row.status === 'unfinished' ? t('Not sent yet') : t('Ready to send')]
  // A group has no copy of its own, so its first copy answers for the source and the date.
  const { sourceContext, sourceName, groupId, sentAt, updatedAt } =
    row.kind === 'group' ? row.first : row.copy
  // The session is checked before the group id, so a copy with a sourceContext is tagged LIVE
  // whatever its id starts with.
  if (sourceContext) return [t('LIVE'), sourceName || t('Live session')]
  // Matches ids that start with "email:" or "email-shared:", such as "email:1". Those show the day
  // they were sent, or of the last update when sentAt is missing; the rest read "Signing link".
  const isMailed = /^email(-shared)?:/.test(groupId)
  return [
    t('LINK'),
    isMailed ? t('Sent {date}', { date: shortDate(sentAt ?? updatedAt) }) : t('Signing link'),
  ]
}

/** Where a contract came from: a tag in capitals, and a few words. */
export function ContractSourceLabel({ row }: { row: LibraryRecord }) {
  const t = useTranslation()
  // The words can be cut off in a narrow column, so they are repeated in the title attribute.
  const [tag, words] = sourceOf(row, t)
  return (
    <span className="inline-flex max-w-full min-w-0 flex-wrap items-center gap-x-2 gap-y-0.5 text-muted-foreground @max-[44rem]:justify-end">
      <span className="shrink-0 rounded border px-1.5 text-[0.625rem]/4.5 font-semibold tracking-wider">
        {tag}
      </span>
      <span className="truncate" title={words}>
        {words}
      </span>
    </span>
  )
}

export function SourceCell({ row }: { row: LibraryRecord }) {
  const t = useTranslation()
  // A copy inside a group sits below a row that already names the source, so it only says that it
  // shares it.
  if (row.kind !== 'copy' || !row.isInGroup) return <ContractSourceLabel row={row} />
  return (
    <span className="text-muted-foreground">
      {row.copy.sourceContext ? t('Same session') : t('Same send')}
    </span>
  )
}

function GroupProgress({ row }: { row: GroupRow }) {
  const t = useTranslation()
  // The bar's width is signed over total: 1 of 4 gives 25%. A total of 0 is divided as 1, which
  // leaves the bar empty instead of giving an invalid width.
  const { signedCount: signed, totalSigners: total, status } = row
  // Without a groupSummary both counts are 0 and their notes stay hidden.
  const { expired = 0, newLinkRequested = 0 } = row.first.groupSummary ?? {}
  return (
    <>
      <span title={t(CONTRACT_STATUS_LOOKS[status].label)} className="text-xs font-medium tabular-nums">
        {progressText({ signed, total }, t)}
      </span>
      <span
        role="progressbar"
        aria-label={t('Signers who have signed')}
        aria-valuemin={0}
        aria-valuemax={total}
        aria-valuenow={signed}
        className="h-1 w-28 overflow-hidden rounded-full bg-foreground/10"
      >
        <span
          className={cn(
            'block h-full transition-[width]',
            status === 'completed' ? 'bg-success' : 'bg-primary',
          )}
          style={{ width: `${(100 * signed) / (total || 1)}%` }}
        />
      </span>
      {(status === 'completed' || status === 'changes_requested') && <ContractStatusBadge row={row} />}
      {expired > 0 && (
        <span className="text-xs text-destructive">{t('{count} expired', { count: expired })}</span>
      )}
      {newLinkRequested > 0 && <span className="text-xs text-warning">{t('New link requested')}</span>}
    </>
  )
}

/** A longer list says less than the count beside it. */
const MAX_NAMED = 3

/**
 * Stacks the badge or group progress with the notes that apply. The notes are independent, so one
 * row can show several, such as a lost signer and a failed PDF.
 */
export function StatusCell({ row }: { row: LibraryRecord }) {
  const t = useTranslation()
  const lostSigner = lostSignerOf(row)
  // Names appear for one to three people; with four or more the line is left out entirely.
  const names = namesInTurn(row)
  // Null for other kinds, so the optional chaining below skips the notes on links and the final
  // PDF.
  const copy = row.kind === 'copy' ? row.copy : null
  return (
    <div className="flex flex-col items-end gap-1.5 @min-[44rem]:items-start">
      {row.kind === 'group' ? <GroupProgress row={row} /> : <ContractStatusBadge row={row} />}
      {names.length > 0 && names.length <= MAX_NAMED && (
        <span className="line-clamp-2 text-xs wrap-anywhere text-muted-foreground">
          {t('Waiting for {names}.', { names: names.join(', ') })}
        </span>
      )}
      {lostSigner && (
        <span className="text-xs wrap-anywhere text-warning">
          {t('{name} has left your team and can no longer sign. Send this contract again.', {
            name: lostSigner,
          })}
        </span>
      )}
      {isMarkedByHand(row) && <span className="text-xs text-muted-foreground">{t('Marked by hand')}</span>}
      {copy?.linkRequestedAt && <span className="text-xs text-warning">{t('New link requested')}</span>}
      {copy?.artifactStatus === 'failed' && (
        <span className="text-xs text-destructive">{t('Final PDF couldn’t be made')}</span>
      )}
    </div>
  )
}
