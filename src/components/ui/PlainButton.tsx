import { useState, type ComponentProps, type MouseEvent } from 'react'

const ignorePress = (event: MouseEvent) => {
  event.preventDefault()
  event.stopPropagation()
}

/**
 * A button without a look. One that is disabled while the keyboard is on it, most often by its own press, keeps the
 * focus and ignores presses. Browsers take the focus from a disabled button, and people who use a keyboard or a
 * screen reader would be back at the top of the page.
 */
export function PlainButton({ disabled, onFocus, onBlur, ...props }: ComponentProps<'button'>) {
  const [hasKeyboard, setHasKeyboard] = useState(false)
  const keepsFocus = disabled && hasKeyboard
  const whileDisabled = { 'aria-disabled': true, onClick: ignorePress, onKeyDown: undefined }
  return (
    <button
      {...props}
      {...(keepsFocus ? whileDisabled : { disabled })}
      onFocus={(event) => {
        setHasKeyboard(event.currentTarget.matches(':focus-visible'))
        onFocus?.(event)
      }}
      onBlur={(event) => {
        setHasKeyboard(false)
        onBlur?.(event)
      }}
    />
  )
}
