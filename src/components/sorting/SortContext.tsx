/*
 * Wraps the drag-and-drop context and turns its start, update and end events into translated
 * announcements. Only the end of a drag is also passed on to the caller, who does the actual
 * reordering.
 */
import { DragDropContext, type DragDropContextProps } from '@hello-pangea/dnd'
import { useTranslation } from '@/lib/language/translate'

interface SortContextProps extends Pick<
  DragDropContextProps,
  'onDragEnd' | 'autoScrollerOptions' | 'children'
> {}

/**
 * Goes around lists that people can sort. It explains the keys to screen readers, and tells them
 * each move, in the page's language.
 */
export function SortContext({ onDragEnd, ...props }: SortContextProps) {
  const t = useTranslation()
  // Indexes count from 0, but people are told places from 1: index 0 is place 1.
  const placeOf = ({ index }: { index: number }) => ({ place: index + 1 })
  return (
    <DragDropContext
      {...props}
      dragHandleUsageInstructions={t(
        'Press Space to pick this up, the arrow keys to move it, Space to put it down and Escape to cancel.',
      )}
      onDragStart={({ source }, { announce }) => announce(t('Picked up at place {place}.', placeOf(source)))}
      onDragUpdate={({ destination }, { announce }) =>
        announce(destination ? t('Now at place {place}.', placeOf(destination)) : t('Not over a list.'))
      }
      onDragEnd={(drop, provided) => {
        const { destination, reason, source } = drop
        provided.announce(
          destination && reason === 'DROP'
            ? t('Put down at place {place}.', placeOf(destination))
            : t('Back at place {place}.', placeOf(source)),
        )
        // Called after a cancelled drag or a drop outside the lists too, so the caller must check
        // the destination before moving anything.
        onDragEnd(drop, provided)
      }}
    />
  )
}
