/*
 * Turns a drag or an arrow key on a handle into one call of onReorder with a new array. Both ways
 * end in move, which checks the target before it reports anything. The list keeps no order of its
 * own: it draws the items it is given, so a move shows only once the owner passes the new order
 * back.
 */
import { Draggable, Droppable } from '@hello-pangea/dnd'
import { GripVertical } from 'lucide-react'
import type { KeyboardEvent, ReactNode } from 'react'
import { SortContext } from '@/components/sorting/SortContext'
import { useTranslation } from '@/lib/language/translate'

interface SortableListProps<Item> {
  id: string
  items: readonly Item[]
  /**
   * Gets the whole list in its new order, as a copy; the array in items is not changed.
   */
  onReorder: (items: Item[]) => void
  /** Draws one item, with the handle by which it is moved. */
  children: (item: Item, handle: ReactNode) => ReactNode
}

const KEY_STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

/** A list whose items are put in order by dragging, or with the arrow keys on their handle. */
export function SortableList<Item extends { id: string; name: string }>({
  id,
  items,
  onReorder,
  children,
}: SortableListProps<Item>) {
  const t = useTranslation()

  // A drop outside the list has no destination, so the target arrives as undefined. The default
  // then makes it equal to the start, and nothing is reported.
  function move(from: number, to = from) {
    const item = items[from]
    // A target beyond either end has no item, so an arrow up at index 0 (target -1) does nothing.
    // The target counts in the list after removal: moving A from 0 to 2 in A, B, C first leaves B,
    // C, then gives B, C, A.
    if (item && to !== from && items[to]) onReorder(items.toSpliced(from, 1).toSpliced(to, 0, item))
  }

  function step(event: KeyboardEvent, index: number) {
    const by = KEY_STEPS[event.key]
    // While an item is lifted with the space bar, the drag library handles the arrow keys.
    if (!by || event.defaultPrevented) return
    // Without this the arrow key would also scroll the page.
    event.preventDefault()
    move(index, index + by)
  }

  return (
    <SortContext onDragEnd={({ source, destination }) => move(source.index, destination?.index)}>
      <Droppable droppableId={id}>
        {(list) => (
          <ul ref={list.innerRef} {...list.droppableProps}>
            {items.map((item, index) => (
              <Draggable key={item.id} draggableId={item.id} index={index}>
                {({ innerRef, draggableProps, dragHandleProps }) => (
                  <li ref={innerRef} {...draggableProps} className="pb-2">
                    {children(
                      item,
                      <span
                        role="button"
                        tabIndex={0}
                        {...dragHandleProps}
                        title={t('Drag to reorder')}
                        aria-label={t('Reorder {name}', { name: item.name })}
                        className="focus-ring grid h-9 w-6 shrink-0 place-items-center rounded-md text-muted-foreground pointer-coarse:size-11"
                        onKeyDown={(event) => step(event, index)}
                      >
                        <GripVertical aria-hidden className="size-4" />
                      </span>,
                    )}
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
