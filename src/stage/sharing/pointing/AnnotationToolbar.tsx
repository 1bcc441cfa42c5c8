import { Eraser, MoveUpRight, Pen, Trash2, Type, WandSparkles, X, type LucideIcon } from 'lucide-react'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { STAGE_LEVELS, STAGE_VARIABLES } from '../../chrome'
import { ANNOTATION_COLORS } from './palettes'
import type { AnnotationTool } from './strokes'
import { Swatch } from './Swatch'

const ANNOTATION_TOOLS: readonly { id: AnnotationTool; label: string; icon: LucideIcon }[] = [
  { id: 'pen', label: text('Pen'), icon: Pen },
  { id: 'text', label: text('Text'), icon: Type },
  { id: 'arrow', label: text('Arrow'), icon: MoveUpRight },
  { id: 'vanishing', label: text('Vanishing pen'), icon: WandSparkles },
  { id: 'eraser', label: text('Eraser'), icon: Eraser },
]

function ToolButton({
  label,
  icon: Icon,
  isPressed,
  onClick,
}: {
  label: string
  icon: LucideIcon
  isPressed?: boolean
  onClick?: () => void
}) {
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      aria-pressed={isPressed}
      className="focus-ring grid size-11 shrink-0 place-items-center rounded-xl hover:bg-accent aria-pressed:bg-primary aria-pressed:text-primary-foreground motion-safe:transition motion-safe:active:scale-95"
      onClick={onClick}
    >
      <Icon aria-hidden className="size-4.5" />
    </button>
  )
}

const Divider = () => <span aria-hidden className="mx-1 h-6 w-px shrink-0 bg-border @max-2xl:hidden" />

interface AnnotationToolbarProps {
  tool: AnnotationTool
  onToolChange: (tool: AnnotationTool) => void
  color: string
  onColorChange: (hex: string) => void
  canClear?: boolean
  onClear?: () => void
  onExit: () => void
  /** Keeps clear of other controls at the stage's bottom edge. */
  raised?: boolean
  /** It stands under the stage in a row of its own, and covers nothing. */
  isInFlow?: boolean
}

/** Tools and colors for drawing, at the bottom of the stage. In a narrow place the colors have their own row. */
export function AnnotationToolbar({
  tool,
  onToolChange,
  color,
  onColorChange,
  canClear,
  onClear,
  onExit,
  raised,
  isInFlow,
}: AnnotationToolbarProps) {
  const t = useTranslation()
  const bottom = `calc(max(${raised ? '4.75rem' : '0.75rem'}, env(safe-area-inset-bottom)) + var(${STAGE_VARIABLES.bottom}, 0px))`
  return (
    <div
      role="toolbar"
      aria-label={t('Annotation tools')}
      className={cn(
        'mx-auto flex w-fit items-center rounded-2xl border bg-popover p-1 motion-safe:animate-rise @max-2xl:w-92 @max-2xl:flex-wrap @max-2xl:justify-between',
        isInFlow ? 'mt-2 max-w-full' : 'absolute inset-x-2 max-w-[calc(100%-1rem)] shadow-float',
      )}
      style={isInFlow ? undefined : { bottom, zIndex: STAGE_LEVELS.laser }}
    >
      {ANNOTATION_TOOLS.map(({ id, label, icon }) => (
        <ToolButton
          key={id}
          label={t(label)}
          icon={icon}
          isPressed={id === tool}
          onClick={() => onToolChange(id)}
        />
      ))}
      <Divider />
      <div className="flex items-center @max-2xl:order-last @max-2xl:w-full @max-2xl:justify-between @max-2xl:*:shrink">
        {ANNOTATION_COLORS.map(({ label, hex }) => (
          <Swatch
            key={hex}
            label={label}
            fill={hex}
            isChosen={hex === color}
            onChoose={() => onColorChange(hex)}
          />
        ))}
        {canClear && <ToolButton label={t('Clear all annotations')} icon={Trash2} onClick={onClear} />}
      </div>
      <Divider />
      <ToolButton label={t('Stop annotating')} icon={X} onClick={onExit} />
    </div>
  )
}
