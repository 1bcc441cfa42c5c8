/*
 * Holds the building blocks of the captions panel: a row layout, a switch and the choice of text
 * size. They are controlled by their caller, so a click or key only reports the wish, and the look
 * changes when new props arrive. The button classes are shared with the voice buttons, hence the
 * styles for both `aria-checked` and `aria-pressed`.
 */
import type { LucideIcon } from 'lucide-react'
import { useId, type KeyboardEvent, type ReactNode } from 'react'
import { Switch } from '@/components/ui/Switch'
import { useTranslation } from '@/lib/language/translate'
import { CAPTION_TEXT_SIZES, normalizeCaptionTextSize } from '../captionPreferences'

/** The look of a button that is one of a few choices. */
export const CHOICE_CLASSES =
  'focus-ring min-h-9 rounded-lg border px-3 text-sm text-muted-foreground transition-colors hover:bg-accent disabled:opacity-50 pointer-coarse:min-h-11 ' +
  'aria-checked:border-primary aria-checked:bg-primary/20 aria-checked:text-foreground aria-pressed:border-primary aria-pressed:bg-primary/20 aria-pressed:text-foreground'

/**
 * How far each arrow key moves the chosen size; right and down go forward.
 */
const SIZE_STEPS: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }

interface RowProps {
  icon: LucideIcon
  title: string
  hint?: string
  children: ReactNode
}

/** One setting: icon, title and hint, and its control at the end. */
export function CaptionsPanelRow({ icon: Icon, title, hint, children }: RowProps) {
  return (
    <div className="flex items-center gap-3">
      <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-primary/15 text-highlight max-sm:hidden">
        <Icon aria-hidden className="size-4.5" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="text-sm font-medium">{title}</p>
        {hint && <p className="text-xs text-muted-foreground">{hint}</p>}
      </div>
      {children}
    </div>
  )
}

interface ToggleProps {
  on: boolean
  label: string
  /**
   * Is not told the new state by its type, so the caller works it out from its own.
   */
  onClick: () => void
  disabled?: boolean
}

export function CaptionsPanelToggle({ on, label, onClick, disabled }: ToggleProps) {
  return <Switch checked={on} aria-label={label} disabled={disabled} onCheckedChange={onClick} />
}

interface SizeProps {
  value: string
  onChange: (size: string) => void
  /** The description is only read out. */
  compact?: boolean
}

/**
 * Behaves as one radio group: only the chosen size can be reached with Tab, and the arrow keys
 * move between sizes.
 */
export function CaptionTextSizeControl({ value, onChange, compact = false }: SizeProps) {
  const t = useTranslation()
  const id = useId()
  // The entry of `CAPTION_TEXT_SIZES` itself, not its value, because it is compared by identity
  // and looked up with `indexOf` below.
  const chosen = normalizeCaptionTextSize(value)
  const stepByKey = (event: KeyboardEvent<HTMLButtonElement>) => {
    const step = SIZE_STEPS[event.key]
    // Other keys, such as Tab and Enter, keep their normal effect.
    if (!step) return
    event.preventDefault()
    const { length } = CAPTION_TEXT_SIZES
    // Adding the length keeps the sum from going negative. With four sizes, left from the first
    // gives (0 - 1 + 4) % 4 = 3, the last, and right from the last gives (3 + 1 + 4) % 4 = 0.
    const next = (CAPTION_TEXT_SIZES.indexOf(chosen) + step + length) % length
    onChange((CAPTION_TEXT_SIZES[next] ?? chosen).value)
    // Focus has to follow the choice, as the button just left drops out of the Tab order. This
    // relies on the group holding one button per size, in the order of the list.
    event.currentTarget.parentElement?.querySelectorAll('button')[next]?.focus()
  }
  return (
    <div className="flex flex-col gap-2">
      <p id={id} className="text-sm font-medium">
        {t('Caption text size')}
      </p>
      <div
        role="radiogroup"
        aria-labelledby={id}
        aria-describedby={`${id}-hint`}
        className="grid grid-cols-2 gap-2"
      >
        {CAPTION_TEXT_SIZES.map((size) => (
          <button
            key={size.value}
            type="button"
            role="radio"
            aria-checked={size === chosen}
            tabIndex={size === chosen ? 0 : -1}
            className={CHOICE_CLASSES}
            onClick={() => onChange(size.value)}
            onKeyDown={stepByKey}
          >
            {t(size.label)}
          </button>
        ))}
      </div>
      <p id={`${id}-hint`} className={compact ? 'sr-only' : 'text-xs text-muted-foreground'}>
        {t('Only changes captions on your screen. Remembered on this device.')}
      </p>
    </div>
  )
}
