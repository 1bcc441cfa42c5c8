import { Check, Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Input, type InputProps } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'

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

/** For a link that has to be made, or switched on, before it can be copied; any other takes the `CopyButton`. */
export function CopyLinkButton({ isCopied, onCopy }: { isCopied: boolean; onCopy: () => unknown }) {
  const t = useTranslation()
  return (
    <Button type="button" variant="outline" onClick={() => void onCopy()}>
      {isCopied ? <Check aria-hidden className="text-success" /> : <Copy aria-hidden />}
      {isCopied ? t('Copied!') : t('Copy')}
    </Button>
  )
}
