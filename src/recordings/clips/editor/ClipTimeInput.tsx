import { useEffect, useState } from 'react'
import { Input, type InputProps } from '@/components/ui/Input'
import { cn } from '@/lib/look/classNames'
import { formatMinuteClock } from '@/lib/time/formats'
import { parseClipTime } from './trim'

interface ClipTimeInputProps extends Omit<InputProps, 'value'> {
  /** In seconds. */
  value: number
  onCommit: (seconds: number) => void
}

/** A field for a time. It counts when the field is left, but not if it is invalid or at Escape. */
export function ClipTimeInput({ value, onCommit, className, ...input }: ClipTimeInputProps) {
  const [editing, setEditing] = useState<{ field: HTMLInputElement; typed?: string } | null>(null)
  const shown = formatMinuteClock(value)
  const field = editing?.field

  useEffect(() => {
    if (!field) return
    // The window gets Escape before the dialog, which listens on the document and would close.
    const dropTyped = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      field.value = shown
      field.blur()
    }
    window.addEventListener('keydown', dropTyped, true)
    return () => window.removeEventListener('keydown', dropTyped, true)
  }, [field, shown])

  function commit(typed: string) {
    setEditing(null)
    const seconds = parseClipTime(typed)
    if (typed !== shown && !Number.isNaN(seconds)) onCommit(seconds)
  }

  return (
    <Input
      {...input}
      inputMode="numeric"
      className={cn('w-18 text-center font-medium tabular-nums', className)}
      value={editing?.typed ?? shown}
      onChange={({ target }) => setEditing({ field: target, typed: target.value })}
      onFocus={({ target }) => {
        setEditing({ field: target })
        target.select()
      }}
      onBlur={({ target }) => commit(target.value)}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
    />
  )
}
