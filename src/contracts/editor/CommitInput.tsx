import { type ComponentProps, useState } from 'react'
import { Input } from '@/components/ui/Input'

interface CommitInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: string | number | undefined
  /** A number input commits only texts that read as a number. */
  onCommit: (typed: string) => void
}

/** An input that changes the draft when it is left or Enter is pressed, so that a whole word is one step to undo. */
export function CommitInput({ value = '', onCommit, ...input }: CommitInputProps) {
  const [typing, setTyping] = useState<{ over: string | number; typed: string } | null>(null)
  const shown = typing?.over === value ? typing.typed : String(value)
  const commit = () => {
    setTyping(null)
    const isUsable = input.type !== 'number' || (shown.trim() !== '' && Number.isFinite(Number(shown)))
    if (isUsable && shown !== String(value)) onCommit(shown)
  }
  return (
    <Input
      autoComplete="off"
      {...input}
      value={shown}
      onChange={(event) => setTyping({ over: value, typed: event.target.value })}
      onBlur={commit}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
        event.preventDefault()
        event.currentTarget.blur()
      }}
    />
  )
}

/** Commits what is being typed, before the thing that it belongs to goes away. */
export function commitTyping(): void {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
}
