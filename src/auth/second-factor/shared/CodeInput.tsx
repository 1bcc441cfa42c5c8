import { Input, type InputProps } from '@/components/ui/Input'
import { cn } from '@/lib/look/classNames'

export const CODE_LENGTH = 6

/** The digits of what was typed or pasted: codes arrive as "123 456" and "123-456" too. */
export const readCodeDigits = (typed: string): string => typed.replace(/\D/g, '').slice(0, CODE_LENGTH)

export interface CodeInputProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: string
  onCodeChange: (code: string) => void
}

/** The field for a 6-digit code. Phones and browsers offer the code of a text message in it. */
export function CodeInput({ className, onCodeChange, ...props }: CodeInputProps) {
  return (
    <Input
      type="text"
      inputMode="numeric"
      autoComplete="one-time-code"
      autoCapitalize="off"
      autoCorrect="off"
      spellCheck={false}
      enterKeyHint="go"
      onChange={(event) => onCodeChange(readCodeDigits(event.target.value))}
      className={cn(
        // Letter spacing also follows the last digit. The same space at the start centers the code.
        'h-14 pl-[0.4em] text-center font-mono text-2xl tracking-[0.4em] tabular-nums placeholder:text-muted-foreground/60 md:text-2xl',
        className,
      )}
      {...props}
    />
  )
}
