/*
 * Draws a controlled text input with an icon, and a clear button while there is text. Typing and
 * clearing both go through onChange, and the parent must hand the new text back as value.
 */
import { Search, X } from 'lucide-react'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

export interface SearchFieldProps {
  /**
   * An empty string hides the clear button and also drops the right padding that keeps long text
   * from running under it.
   */
  value: string
  /**
   * Gets the bare text, not the event; the clear button calls it with an empty string.
   */
  onChange: (value: string) => void
  /** Also its name for screen readers. */
  placeholder: string
  /**
   * Goes on the outer box, to which the icon and the button are pinned, and not on the input.
   */
  className?: string
}

/** A search box with a button that empties it. */
export function SearchField({ value, onChange, placeholder, className }: SearchFieldProps) {
  const t = useTranslation()
  return (
    <div className={cn('relative min-w-0', className)}>
      <Search
        aria-hidden
        className="pointer-events-none absolute top-1/2 left-3 size-4 -translate-y-1/2 text-muted-foreground"
      />
      <Input
        role="searchbox"
        className={cn('pl-9', value && 'pr-9')}
        aria-label={placeholder}
        placeholder={placeholder}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {value && (
        <button
          type="button"
          aria-label={t('Clear search')}
          className="focus-ring absolute inset-y-0 right-0 grid w-9 place-items-center rounded-lg text-muted-foreground hover:text-foreground"
          onClick={() => onChange('')}
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </div>
  )
}
