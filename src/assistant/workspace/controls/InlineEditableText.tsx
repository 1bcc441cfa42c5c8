import { type KeyboardEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { recordOf } from '@protocol/fields'
import { cn } from '@/lib/look/classNames'

interface InlineEditableTextProps {
  value: string | undefined
  /**
   * Without it the text can't be edited. It is called only with a text that is new and not empty.
   * If the room refuses the text, or never gets it, the field opens with it the next time.
   */
  onSave?: (text: string) => unknown
  label: string
  multiline?: boolean
  placeholder?: string
  maxLength?: number
  className?: string
}

function takeFocus(field: HTMLInputElement | HTMLTextAreaElement | null) {
  field?.focus()
  field?.select()
}

/**
 * A text that turns into a field when it is pressed. Enter and leaving save it, also when the field goes because the next
 * guest's visit begins. Escape does not.
 */
export function InlineEditableText({
  value = '',
  onSave,
  label,
  multiline = false,
  placeholder = '',
  maxLength = 400,
  className,
}: InlineEditableTextProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const id = useId()
  const button = useRef<HTMLButtonElement>(null)
  /**
   * The text at the opening of the field; null while it is closed. Browsers report a blur when the
   * field is taken away, and that one must not save.
   */
  const opened = useRef<string | null>(null)
  const refused = useRef('')
  const saveTyped = useEffectEvent(() => finish(draft))
  useEffect(() => () => saveTyped(), [])
  const textClasses = cn('min-w-0 text-left whitespace-pre-wrap wrap-anywhere', className)

  if (!onSave) return <span className={cn('block', textClasses)}>{value || placeholder}</span>

  async function save(words: string) {
    const answer = recordOf(await onSave?.(words))
    if (answer.ok === false) refused.current = words
  }

  function finish(typed: string | null) {
    const before = opened.current
    if (before === null) return
    opened.current = null
    refused.current = ''
    setDraft(null)
    const own = typed?.trim()
    // Somebody else may have changed the text meanwhile. Who has typed nothing keeps that.
    if (!own || own === before.trim()) return
    const both = `${value}\n${own}`
    const keepsBoth = multiline && value !== before && value !== own && both.length <= maxLength
    void save(keepsBoth ? both : own)
  }

  function onKeyDown(event: KeyboardEvent) {
    const isSave = event.key === 'Enter' && !(multiline && event.shiftKey)
    if (event.nativeEvent.isComposing || (!isSave && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    flushSync(() => finish(isSave ? draft : null))
    button.current?.focus()
  }

  if (draft === null)
    return (
      <button
        ref={button}
        type="button"
        aria-label={label}
        // The label hides the text from screen readers; this reads it out after the label.
        aria-describedby={id}
        className={cn(
          'focus-ring -mx-1 block cursor-text rounded px-1 hover:bg-current/8',
          textClasses,
          !value && 'opacity-70',
        )}
        onClick={() => {
          opened.current = value
          setDraft(refused.current || value)
        }}
      >
        <span id={id}>{value || placeholder}</span>
      </button>
    )

  const Field = multiline ? 'textarea' : 'input'
  return (
    <Field
      ref={takeFocus}
      rows={multiline ? 3 : undefined}
      aria-label={label}
      className={cn(
        '-mx-1 block w-[calc(100%+0.5rem)] min-w-0 resize-none rounded bg-current/8 px-1 ring-1 ring-current/40 outline-none',
        className,
      )}
      maxLength={maxLength}
      value={draft}
      onChange={({ target }) => setDraft(target.value)}
      onKeyDown={onKeyDown}
      onBlur={() => finish(draft)}
    />
  )
}
