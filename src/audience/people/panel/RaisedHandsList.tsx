/*
 * Shows the raised hands as a numbered queue, with buttons to bring a person on stage or to lower
 * their hand. The list sorts the rows it is given and passes each `HandRow` its place, and presses
 * go back to the parent through callbacks. The queue shrinks when the parent passes fewer rows,
 * not at the press itself. Whether the section is folded is its one piece of own state.
 */
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useHasJustMoved } from '@/lib/time/useHasJustMoved'
import { isPlaceholderParticipantName } from '@/realtime/room/records/participants/displayNames'
import type { PeopleListRow } from '../roster/PeopleListRow'
import { SectionHeader } from './SectionHeader'

interface RaisedHandsListProps {
  raisedHands: readonly PeopleListRow[]
  /**
   * Ids of the rows with a running action. Such a row keeps its place in the queue but its buttons
   * are disabled, so the same action can't be sent twice.
   */
  pendingActionIds: readonly string[]
  /**
   * Without it no row has a "Stage" button. With it, the button still needs a person who can be
   * staged and isn't on stage yet.
   */
  onBringOnStage?: (row: PeopleListRow) => void
  onLowerHand: (row: PeopleListRow) => void
  onClearAll: () => void
}

/**
 * A hand without a time goes to the end of the queue. The number is finite on purpose of the
 * subtraction: two such hands give 0 and keep their order, where two infinities would give NaN.
 */
const raisedAt = ({ handRaisedAt }: PeopleListRow) => handRaisedAt ?? Number.MAX_SAFE_INTEGER

interface HandRowProps extends Pick<RaisedHandsListProps, 'onBringOnStage' | 'onLowerHand'> {
  row: PeopleListRow
  index: number
  isPending: boolean
}

function HandRow({ row, index, isPending, onBringOnStage, onLowerHand }: HandRowProps) {
  const t = useTranslation()
  // When a hand above is lowered, the rows move up and a press meant for one person could land on
  // the next, so a row that has just changed place is disabled for a while. The hook must stay on
  // the left of `||`; on the right it would be skipped for pending rows, and React needs the same
  // hooks on each render.
  const isDisabled = useHasJustMoved(index) || isPending
  return (
    <li className="flex items-center gap-1 py-1 pl-2">
      <span className="mr-2 grid size-6 shrink-0 place-items-center rounded-full bg-warning/15 text-xs font-semibold text-warning tabular-nums">
        {index + 1}
      </span>
      <span className="grow truncate text-sm">
        {isPlaceholderParticipantName(row.name) ? t('Participant') : row.name}
      </span>
      {onBringOnStage && !row.isOnStage && row.canBeStaged && (
        <Button variant="outline" size="sm" disabled={isDisabled} onClick={() => onBringOnStage(row)}>
          {t('Stage')}
        </Button>
      )}
      <Button variant="ghost" size="sm" disabled={isDisabled} onClick={() => onLowerHand(row)}>
        {t('Lower')}
      </Button>
    </li>
  )
}

/** Who wants to speak, the earliest first. */
export function RaisedHandsList({
  raisedHands,
  pendingActionIds,
  onBringOnStage,
  onLowerHand,
  onClearAll,
}: RaisedHandsListProps) {
  const t = useTranslation()
  const [isOpen, setIsOpen] = useState(true)
  // Comes after the hooks, which must run on every render. As the component stays mounted while it
  // shows nothing, a folded section is still folded when the next hand goes up.
  if (raisedHands.length === 0) return null
  const title = t('Raised hands ({count})', { count: raisedHands.length })
  // Sorts a copy, as the rows belong to the parent. Hands raised at 30, at 10 and at no known time
  // become 10, 30 and the unknown one, numbered 1, 2 and 3.
  const queue = raisedHands.toSorted((one, other) => raisedAt(one) - raisedAt(other))
  return (
    <section aria-label={title} className="mb-2 rounded-xl border bg-card p-1">
      <SectionHeader title={title} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)}>
        <Button variant="ghost" size="sm" onClick={onClearAll}>
          {t('Clear all')}
        </Button>
      </SectionHeader>
      <ol hidden={!isOpen}>
        {queue.map((row, index) => (
          <HandRow
            key={row.id}
            row={row}
            index={index}
            isPending={pendingActionIds.includes(row.id)}
            onBringOnStage={onBringOnStage}
            onLowerHand={onLowerHand}
          />
        ))}
      </ol>
    </section>
  )
}
