import { useState, type CSSProperties, type UIEvent } from 'react'
import { STREAM_KEY_FIELD_ATTRIBUTES } from '@/components/fields/streamKeyFieldAttributes'
import { Input, type InputProps } from '@/components/ui/Input'
import { cn } from '@/lib/look/classNames'

export interface StreamKeyInputProps extends Omit<InputProps, 'type' | 'value'> {
  value?: string
  /** Shows the key instead of dots. */
  revealed?: boolean
}

/** Switches off the browser's own masking, which would cover the field a second time. */
const UNMASKED = { WebkitTextSecurity: 'none' } as CSSProperties

const HIDDEN_TEXT =
  'font-mono text-transparent caret-foreground selection:bg-transparent selection:text-transparent'

const dotsFor = (value: string): string => value.replace(/./gsu, '•')

/**
 * A field for a stream key. It is a text field and not a password field, because browsers offer to save passwords and
 * fill them in; the dots are drawn over the invisible key and follow it when it scrolls.
 */
export function StreamKeyInput({
  revealed = false,
  value = '',
  style,
  className,
  disabled,
  onScroll,
  ...props
}: StreamKeyInputProps) {
  const [scrolledPx, setScrolledPx] = useState(0)
  const isMasked = !revealed && value !== ''

  const followScroll = (event: UIEvent<HTMLInputElement>) => {
    setScrolledPx(event.currentTarget.scrollLeft)
    onScroll?.(event)
  }

  return (
    <div className="relative min-w-0">
      <Input
        {...STREAM_KEY_FIELD_ATTRIBUTES}
        {...props}
        type="text"
        value={value}
        disabled={disabled}
        onScroll={followScroll}
        style={{ ...style, ...UNMASKED }}
        className={cn(
          'transition-[border-color,background-color,box-shadow]',
          className,
          isMasked && HIDDEN_TEXT,
        )}
      />
      {isMasked && (
        <div
          aria-hidden="true"
          className={cn(
            'px-3 py-1 text-base md:text-sm',
            className,
            'pointer-events-none absolute inset-0 flex h-auto items-center border border-transparent bg-transparent font-mono whitespace-pre shadow-none',
            disabled && 'opacity-50',
          )}
        >
          <div className="min-w-0 flex-1 overflow-hidden">
            <span className="inline-block" style={{ transform: `translateX(${-scrolledPx}px)` }}>
              {dotsFor(value)}
            </span>
          </div>
        </div>
      )}
    </div>
  )
}

StreamKeyInput.displayName = 'StreamKeyInput'
