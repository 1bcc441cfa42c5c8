import { type ComponentProps, createContext, use } from 'react'
import { cn } from '@/lib/look/classNames'
import { FIELD_CLASSES } from './fieldClasses'

export interface InputProps extends ComponentProps<'input'> {
  /** Lets the field grow with what it holds instead of keeping its one height. */
  autoHeight?: boolean
}

/** False where people use one browser after the other: it lists what earlier ones have typed. */
export const AutofillContext = createContext(true)

/**
 * Browsers don't respect "off" for a password: into that of a room or a clip, they fill the one that somebody has for
 * this site. They leave a field for a code alone.
 */
const NO_SAVED_PASSWORD = 'one-time-code'

/** A one-line field. `aria-invalid` gives it the looks of a wrong one. */
export function Input({ type, autoComplete, autoHeight = false, className, ...props }: InputProps) {
  const filledWith = use(AutofillContext) ? autoComplete : 'off'
  return (
    <input
      type={type}
      className={cn(
        FIELD_CLASSES,
        'px-3 py-1 text-ellipsis placeholder:text-muted-foreground pointer-coarse:min-h-11',
        'file:mr-3 file:h-full file:border-0 file:bg-transparent file:text-sm file:font-medium file:text-foreground',
        autoHeight ? 'min-h-9' : 'h-9',
        className,
      )}
      {...props}
      autoComplete={type === 'password' && filledWith === 'off' ? NO_SAVED_PASSWORD : filledWith}
    />
  )
}
