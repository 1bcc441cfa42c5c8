/*
 * Shows what is visible in the room but has no card in the library: the room's own button and the
 * stray live elements. It holds no state; each row hands its action to a callback, and a row goes
 * away only when the parent passes new props. With nothing to show it renders nothing at all.
 */
import { Eye, ExternalLink } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { customButtonStyle } from '@/lib/studio/customButtonStyle'
import { elementKey, type LibraryElement } from '../../records/common/elementRecord'

export interface RoomButtonProps {
  /** The settings of the room's own button in the top bar. */
  roomButton?: unknown
  /**
   * Also decides whether the button is listed: without this callback its row is left out, even if
   * `roomButton` is given.
   */
  onRemoveRoomButton?: () => void
}

interface InYourRoomListProps extends RoomButtonProps {
  /** Live elements that the library does not hold. */
  strays: readonly LibraryElement[]
  /**
   * Gets the whole element, not just its key.
   */
  onTakeOff: (element: LibraryElement) => void
}

/**
 * Shared by the button's row and the stray rows, so that both kinds look alike.
 */
const ROW_CLASSES = 'flex items-center gap-2 rounded-xl border bg-card pl-3'

/** Other things that the room shows: its button, and live elements that the library lacks. */
export function InYourRoomList({ roomButton, onRemoveRoomButton, strays, onTakeOff }: InYourRoomListProps) {
  const t = useTranslation()
  // Falsy when there is no callback or when customButtonStyle yields nothing for the settings.
  // Otherwise it carries the text and style with which the row imitates the button.
  const button = onRemoveRoomButton && customButtonStyle(roomButton)
  // Keeps the heading from standing over an empty section.
  if (!button && strays.length === 0) return null
  // The section itself is marked as stray only when strays are all it holds. Beside a button, the
  // mark is on the stray rows alone.
  return (
    <section
      aria-label={t('In your room')}
      className={button ? 'element-room' : 'element-room element-stray'}
    >
      <h3 className="flex items-center gap-1.5 px-1 text-xs font-medium text-muted-foreground">
        <Eye aria-hidden className="size-3.5" />
        {t('In your room')}
      </h3>
      {button && (
        <div className={ROW_CLASSES}>
          <div className="flex min-w-0 flex-1 flex-col items-start gap-1 py-2">
            <span
              className="flex max-w-full items-center gap-1 rounded-md px-2 py-0.5 text-xs font-medium"
              style={button.style}
            >
              <ExternalLink aria-hidden className="size-3 shrink-0" />
              <span className="truncate">{button.text}</span>
            </span>
            <span className="text-xs text-muted-foreground">{t('Room button · top bar')}</span>
          </div>
          <Button
            variant="ghost"
            size="sm"
            className="h-11"
            aria-label={t('Remove the {text} button', { text: button.text })}
            onClick={onRemoveRoomButton}
          >
            {t('Remove')}
          </Button>
        </div>
      )}
      {strays.map((element) => {
        // An empty name falls back as well as a missing one, so the label of the Take off button
        // always names something.
        const name = element.name || t('Untitled element')
        // The type is part of the key, so elements of different types stay apart even if their
        // element keys are equal.
        return (
          <div key={`${element.type}:${elementKey(element)}`} className={`${ROW_CLASSES} element-stray`}>
            <div className="min-w-0 flex-1 py-2">
              <p className="truncate text-sm font-medium">{name}</p>
              <p className="text-xs text-muted-foreground">{t('Live, not in your elements')}</p>
            </div>
            <Button
              variant="ghost"
              size="sm"
              className="h-11"
              aria-label={t('Take {name} off stage', { name })}
              onClick={() => onTakeOff(element)}
            >
              {t('Take off')}
            </Button>
          </div>
        )
      })}
    </section>
  )
}
