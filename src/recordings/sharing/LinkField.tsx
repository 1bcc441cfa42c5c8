import type { ReactNode } from 'react'
import { Input, type InputProps } from '@/components/ui/Input'

/** An address to copy, with its buttons. It selects itself, for browsers that refuse the clipboard. */
export function LinkField({ children, ...input }: InputProps & { children?: ReactNode }) {
  return (
    <div className="flex gap-2">
      <Input
        readOnly
        className="min-w-0 flex-1 truncate font-mono md:text-xs"
        onFocus={({ currentTarget }) => currentTarget.select()}
        onClick={({ currentTarget }) => currentTarget.select()}
        {...input}
      />
      {children}
    </div>
  )
}
