/*
 * Lets the host move people between draft rooms, by dragging or through a menu. A row of
 * `MemberList` puts the person's `odId` into the drag data, and the `DropCard` under the pointer
 * reads it back and calls `draft.assign`; the menu calls the same method directly. Neither
 * component keeps a list of people: the draft changes, and new `people` come in as props. The
 * place is a room id, or null for those without a room, in both ways of moving.
 */
import { ArrowRightLeft } from 'lucide-react'
import { useState, type ComponentProps } from 'react'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { BreakoutDraft } from '../draft/BreakoutDraft'
import type { BreakoutCandidate } from '../draft/distribution'
import { Initial, RoomDot } from './roomParts'

/**
 * A type of its own tells these drags from files, links or selected text. It must stay in lower
 * case, because the browser lowercases the types it stores and `includes` compares exactly.
 */
const DRAGGED_PERSON = 'application/x-breakout-person'

/**
 * Names a place in the draft, both as the target of a drop and as the present place of the people
 * in a list.
 */
interface DraftMember {
  draft: BreakoutDraft
  /** Null for the unassigned. */
  roomId: string | null
}

/** A card on which people can be dropped. */
export function DropCard({ draft, roomId, className, ...props }: DraftMember & ComponentProps<'section'>) {
  const [isOver, setIsOver] = useState(false)
  // `props` is spread after the drag handlers, so a caller that passes its own `onDrop` or
  // `onDragOver` replaces the one here.
  return (
    <section
      className={cn(
        'flex min-w-0 flex-col gap-2 rounded-xl border bg-card p-3 transition-colors',
        className,
        isOver && 'border-primary bg-primary/10',
      )}
      onDragOver={(event) => {
        // During a drag the browser reveals the types but not the data, so this test can't look at
        // the person's id.
        if (!event.dataTransfer.types.includes(DRAGGED_PERSON)) return
        // An element refuses drops unless its dragover is cancelled; without this line `onDrop`
        // would not fire.
        event.preventDefault()
        // Set again on each dragover, since a dragleave also bubbles up when the pointer merely
        // crosses from one child to another and would otherwise leave the card unlit.
        setIsOver(true)
      }}
      onDragLeave={() => setIsOver(false)}
      onDrop={(event) => {
        // A drop isn't followed by a dragleave, so the highlight has to be taken off here, before
        // the early return.
        setIsOver(false)
        if (!event.dataTransfer.types.includes(DRAGGED_PERSON)) return
        event.preventDefault()
        draft.assign(event.dataTransfer.getData(DRAGGED_PERSON), roomId)
      }}
      {...props}
    />
  )
}

/**
 * Offers the same moves as dragging. The present room is listed but disabled, which keeps the
 * order and the dots the same as on the cards, and "Unassigned" appears just for somebody who has
 * a room.
 */
function MoveChoices({ draft, roomId, odId }: DraftMember & { odId: string }) {
  const t = useTranslation()
  const { rooms } = useLive(draft.seating)
  return (
    <>
      {rooms.map(({ id, name }, index) => (
        <DropdownMenuItem key={id} disabled={id === roomId} onSelect={() => draft.assign(odId, id)}>
          <RoomDot index={index} />
          {name}
        </DropdownMenuItem>
      ))}
      {roomId && (
        <DropdownMenuItem onSelect={() => draft.assign(odId, null)}>{t('Unassigned')}</DropdownMenuItem>
      )}
    </>
  )
}

interface MemberListProps extends DraftMember {
  people: readonly BreakoutCandidate[]
  emptyText: string
}

/** The people of one place. Each can be dragged elsewhere, or moved by a menu with a finger or the keyboard. */
export function MemberList({ people, emptyText, ...place }: MemberListProps) {
  const t = useTranslation()
  // The placeholder keeps the minimum height of the list, so an empty place still offers an area
  // to drop on.
  if (people.length === 0) {
    return (
      <p className="grid min-h-16 grow place-items-center rounded-lg border border-dashed p-3 text-center text-xs text-muted-foreground">
        {emptyText}
      </p>
    )
  }
  return (
    <ul className="flex max-h-64 min-h-16 grow flex-col gap-1 overflow-y-auto">
      {people.map(({ odId, name }) => (
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- Its menu does the same by keyboard.
        <li
          key={odId}
          draggable
          className="flex cursor-grab items-center gap-2 rounded-lg bg-foreground/6 py-1 pr-1 pl-2 text-sm"
          onDragStart={({ dataTransfer }) => {
            // Stored under the private type alone, with no plain text, so dropping a person on a
            // text field inserts nothing.
            dataTransfer.setData(DRAGGED_PERSON, odId)
            dataTransfer.effectAllowed = 'move'
          }}
        >
          <Initial name={name} className="size-6" />
          <span className="grow truncate">{name}</span>
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button
                variant="ghost"
                size="icon"
                aria-label={t('Move {name}', { name })}
                className="size-7 text-muted-foreground"
              >
                <ArrowRightLeft aria-hidden className="size-3.5" />
              </Button>
            </DropdownMenuTrigger>
            <DropdownMenuContent align="end">
              <MoveChoices {...place} odId={odId} />
            </DropdownMenuContent>
          </DropdownMenu>
        </li>
      ))}
    </ul>
  )
}
