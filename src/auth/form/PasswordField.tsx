/*
 * Wraps DoorField with a button that switches the input between hidden and readable text. Labels,
 * errors and the value pass straight through; the only state kept here is whether the password is
 * shown.
 */
import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { DoorField, type DoorFieldProps } from './DoorField'

/**
 * The button takes up end and the switch decides type, so callers can't set either. autoComplete
 * is taken out to come back as required, with just two values.
 */
export interface PasswordFieldProps extends Omit<DoorFieldProps, 'end' | 'type' | 'autoComplete'> {
  autoComplete: 'current-password' | 'new-password'
}

/** A password that can be looked at while it is typed. */
export function PasswordField(props: PasswordFieldProps) {
  const t = useTranslation()
  const [isShown, setIsShown] = useState(false)
  // The icon shows what a press will do, not the present state, and so matches the button's label.
  const Icon = isShown ? EyeOff : Eye
  return (
    <DoorField
      {...props}
      type={isShown ? 'text' : 'password'}
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      end={
        <button
          type="button"
          disabled={props.disabled}
          aria-label={isShown ? t('Hide password') : t('Show password')}
          onClick={() => setIsShown(!isShown)}
          className="focus-ring grid size-11 place-items-center rounded-lg text-muted-foreground transition-colors hover:text-foreground disabled:opacity-50"
        >
          <Icon aria-hidden className="size-4.5" />
        </button>
      }
    />
  )
}
