/*
 * Draws the controls for color, tip and tool, and answers a press with a complete new `ToolChoice`
 * through `onChoose`. It holds no state: `choice` and `open` come from the owner and change there.
 * The same three groups form a bar on large screens and a tray on compact ones, where `TrayToggle`
 * opens the tray and shows the current tool.
 */
import { ChevronUp, Trash2 } from 'lucide-react'
import type { Ref } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { type ToolChoice, WHITEBOARD_PALETTE, WHITEBOARD_TIP_SIZES, WHITEBOARD_TOOLS } from './drawingTools'

interface ChoiceProps {
  choice: ToolChoice
  onChoose: (choice: ToolChoice) => void
}

interface WhiteboardToolbarProps extends ChoiceProps {
  compact: boolean
  /** Whether the compact tray is open. */
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Given to hosts only. */
  onClearRequest?: () => void
  /**
   * Lets `useHostActions` put the focus back on the clear button. It stays empty where that button
   * is not drawn.
   */
  clearButtonRef: Ref<HTMLButtonElement>
}

const Dot = ({ size, color }: { size: number; color: string }) => (
  <span
    className="rounded-full ring-1 ring-white/30"
    style={{ width: size, height: size, background: color }}
  />
)

/**
 * Picking a color while a tool with `isEraser` is active also switches to the pencil, since those
 * tools use no color. With the remover active, a press on Mint gives the pencil in Mint at the
 * same size; with the text tool active, the text tool stays.
 */
function Colors({ choice, onChoose }: ChoiceProps) {
  const t = useTranslation()
  // While erasing, no color shows as pressed, though the choice still remembers one. Colors are
  // compared by identity, so `selectedColor` must be an entry of the palette itself and not a
  // copy.
  const { isEraser } = WHITEBOARD_TOOLS[choice.activeTool]
  return (
    <div className="hv-board-group">
      {WHITEBOARD_PALETTE.map((color) => (
        <button
          key={color.hex}
          type="button"
          aria-label={t('Use {name} pen', { name: t(color.name) })}
          aria-pressed={!isEraser && color === choice.selectedColor}
          className="hv-board-button hv-board-color focus-ring"
          onClick={() =>
            onChoose({ ...choice, selectedColor: color, ...(isEraser && { activeTool: 'pencil' }) })
          }
        >
          <Dot size={20} color={color.hex} />
        </button>
      ))}
    </div>
  )
}

/**
 * One size serves the pencil, the text and the eraser, and `whiteboardToolSettings` converts it
 * for the tool in use. The dots are drawn larger than the tip so that the smallest can be seen: 3,
 * 6, 10 and 16 become 8, 10, 14 and 20 pixels.
 */
function Tips({ choice, onChoose }: ChoiceProps) {
  const t = useTranslation()
  return (
    <div className="hv-board-group">
      {WHITEBOARD_TIP_SIZES.map((size) => (
        <button
          key={size}
          type="button"
          aria-label={
            choice.activeTool === 'eraser'
              ? t('Use {size}px eraser tip', { size })
              : t('Use {size}px pen tip', { size })
          }
          aria-pressed={size === choice.selectedPenSize}
          className="hv-board-button focus-ring"
          onClick={() => onChoose({ ...choice, selectedPenSize: size })}
        >
          <Dot
            size={Math.max(8, size + 4)}
            color={size === choice.selectedPenSize ? 'white' : choice.selectedColor.hex}
          />
        </button>
      ))}
    </div>
  )
}

/**
 * The buttons follow the order in which `WHITEBOARD_TOOLS` is written. `Object.entries` gives its
 * keys as plain strings, hence the cast. The clear button is no tool: it leaves the choice alone
 * and just passes the request on.
 */
function Tools({ choice, onChoose, onClearRequest, clearButtonRef }: WhiteboardToolbarProps) {
  const t = useTranslation()
  return (
    <div className="hv-board-group hv-board-tools">
      {Object.entries(WHITEBOARD_TOOLS).map(([tool, { Icon, label, name, tooltip, isEraser }]) => (
        <button
          key={tool}
          type="button"
          title={t(tooltip)}
          aria-label={t(name)}
          aria-pressed={tool === choice.activeTool}
          data-eraser={isEraser || undefined}
          className="hv-board-button focus-ring"
          onClick={() => onChoose({ ...choice, activeTool: tool as ToolChoice['activeTool'] })}
        >
          <Icon aria-hidden className="size-4" />
          <span>{t(label)}</span>
        </button>
      ))}
      {onClearRequest && (
        <button
          ref={clearButtonRef}
          type="button"
          aria-label={t('Clear whiteboard canvas')}
          className="hv-board-button focus-ring hover:text-destructive"
          onClick={onClearRequest}
        >
          <Trash2 aria-hidden className="size-4" />
          <span>{t('Clear')}</span>
        </button>
      )}
    </div>
  )
}

/**
 * The disc shows the chosen color with the tip as a white dot, or the tool's icon on white for
 * tools with `isEraser`. The dot is capped to fit the disc: size 16 would give 20 pixels and is
 * drawn at 18, while size 3 is raised to 8.
 */
function TrayToggle({ choice, open, onOpenChange }: WhiteboardToolbarProps) {
  const t = useTranslation()
  const { Icon, label, isEraser } = WHITEBOARD_TOOLS[choice.activeTool]
  return (
    <button
      type="button"
      aria-label={open ? t('Hide drawing tools') : t('Show drawing tools')}
      aria-expanded={open}
      aria-controls="whiteboard-tool-tray"
      className="hv-board-toggle focus-ring"
      onClick={() => onOpenChange(!open)}
    >
      <span
        className="grid size-9 place-items-center rounded-full text-slate-900"
        style={{ background: isEraser ? 'white' : choice.selectedColor.hex }}
      >
        {isEraser ? (
          <Icon aria-hidden className="size-4" />
        ) : (
          <Dot size={Math.min(18, Math.max(8, choice.selectedPenSize + 4))} color="white" />
        )}
      </span>
      {t(label)}
      <ChevronUp aria-hidden className={cn('size-4 transition-transform', open && 'rotate-180')} />
    </button>
  )
}

/** Colors, tips and tools: a floating bar, or on small screens a tray behind one button. */
export function WhiteboardToolbar(props: WhiteboardToolbarProps) {
  const t = useTranslation()
  const { compact, open } = props
  // A closed tray stays in the page, and `inert` keeps focus and presses away from its buttons.
  // The bar ignores `open`. The tray's id must match `aria-controls` in `TrayToggle`.
  return (
    <>
      <div
        id="whiteboard-tool-tray"
        role="toolbar"
        aria-label={t('Whiteboard drawing controls')}
        inert={compact && !open}
        data-studio-top-notice={compact ? undefined : ''}
        className={compact ? 'hv-board-tray' : 'hv-board-bar'}
      >
        <Colors {...props} />
        <Tips {...props} />
        <Tools {...props} />
      </div>
      {compact && <TrayToggle {...props} />}
    </>
  )
}
