/*
 * Lets rows be sorted by dragging. SortableRows wraps the items in one drop area and hands each
 * row's handle props to the render function, which places them on a DragHandle. The order lives
 * with the caller: a drop only calls onReorder, and the rows go back unless items then come in the
 * new order.
 */
import { Draggable, Droppable, type DraggableProvidedDragHandleProps } from '@hello-pangea/dnd'
import { GripVertical } from 'lucide-react'
import type { ReactNode } from 'react'
import { SortContext } from '@/components/sorting/SortContext'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { withMoved } from '../../records/common/folderRules'

/** Null where the list cannot be sorted. */
export type DragHandleProps = DraggableProvidedDragHandleProps | null

export function DragHandle({
  handle,
  label,
  className,
}: {
  handle: DragHandleProps
  label: string
  className?: string
}) {
  const t = useTranslation()
  // Null in step with the handle, so a row that cannot be dragged gets neither label nor tooltip,
  // just a faded grip. Spread after the handle's props, so these words win.
  const words = handle && { 'aria-label': label, title: t('Drag to reorder') }
  return (
    <span
      {...handle}
      {...words}
      className={cn(
        'focus-ring grid h-8 w-5 shrink-0 place-items-center rounded text-muted-foreground',
        !handle && 'opacity-25',
        className,
      )}
    >
      <GripVertical aria-hidden className="size-3.5" />
    </span>
  )
}

/** A short list low on the page would otherwise scroll away from under the row that is dragged. */
const SCROLL_AT_THE_EDGE = { startFromPercentage: 0.05, maxScrollAtPercentage: 0.01 }

interface SortableListProps<Item> {
  id: string
  items: readonly Item[]
  /**
   * Serves as React key and as draggable id, so it must be unique in the list and must not depend
   * on the position.
   */
  keyOf: (item: Item) => string
  /** Gets all items in their new order. Without it nothing can be dragged. */
  onReorder?: (items: Item[]) => void
  children: (item: Item, handle: DragHandleProps) => ReactNode
}

/** Rows that can be dragged into another order by their handles. */
export function SortableRows<Item>({ id, items, keyOf, onReorder, children }: SortableListProps<Item>) {
  // Fewer than two items, or no onReorder, disables dragging, and the library then gives a null
  // handle. The placeholder keeps the list's height while a row is lifted out of it.
  return (
    <SortContext
      autoScrollerOptions={SCROLL_AT_THE_EDGE}
      onDragEnd={({ source, destination }) => {
        // The destination is null when the row is dropped outside the list. In [a, b, c], dragging
        // a to the end gives source 0 and destination 2; a drop at the old place reports nothing.
        if (destination && destination.index !== source.index)
          onReorder?.(withMoved(items, source.index, destination.index))
      }}
    >
      <Droppable droppableId={id}>
        {(list) => (
          <ul ref={list.innerRef} {...list.droppableProps}>
            {items.map((item, index) => (
              <Draggable
                key={keyOf(item)}
                draggableId={keyOf(item)}
                index={index}
                isDragDisabled={!onReorder || items.length < 2}
              >
                {(row, { isDragging }) => (
                  <li
                    ref={row.innerRef}
                    {...row.draggableProps}
                    className={cn(isDragging && 'rounded-lg bg-popover shadow-float')}
                  >
                    {children(item, row.dragHandleProps)}
                  </li>
                )}
              </Draggable>
            ))}
            {list.placeholder}
          </ul>
        )}
      </Droppable>
    </SortContext>
  )
}
