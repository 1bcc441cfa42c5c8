import { Search, X } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { Input } from './Input'

export interface SearchFieldProps {
  value: string
  onChange: (value: string) => void
  placeholder: string
  /** Its name for screen readers, where the placeholder is none. */
  label?: string
  className?: string
}

/** A search box with a button that empties it. */
export function SearchField({
  value,
  onChange,
  placeholder,
  label = placeholder,
  className,
}: SearchFieldProps) {
  const t = useTranslation()
  const field = useRef<HTMLInputElement>(null)
  function clear() {
    onChange('')
    field.current?.focus()
  }
  return (
    <div className={cn('relative min-w-0', className)}>
      <Search
        aria-hidden
        className="pointer-events-none absolute top-1/2 left-3 size-4 -translate-y-1/2 text-muted-foreground"
      />
      <Input
        ref={field}
        type="search"
        className={cn('pl-9 [&::-webkit-search-cancel-button]:hidden', value && 'pr-9')}
        aria-label={label}
        placeholder={placeholder}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {value && (
        <button
          type="button"
          aria-label={t('Clear search')}
          className="focus-ring absolute inset-y-0 right-0 grid w-9 place-items-center rounded-lg text-muted-foreground hover:text-foreground"
          onClick={clear}
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </div>
  )
}
