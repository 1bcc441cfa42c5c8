/*
 * Offers a button that opens a small form for a meeting link or code, and looks up what is entered
 * there. The outer box holds only whether the form is open, while `useRoomLookup` holds the
 * progress and outcome of the search. A submit passes the trimmed text to `find`, the lookup's
 * state comes back as a busy label or an error, and typing calls `cancel`. A path that the hook
 * hands back is opened with a full page load.
 */
import { ChevronDown, Video } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { FieldErrorText } from '@/components/ui/FieldErrorText'
import { Input } from '@/components/ui/Input'
import { useRoomLookup } from '@/entry/links/room-lookup/useRoomLookup'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

function GuestJoinForm({ id }: { id: string }) {
  const t = useTranslation()
  const field = useRef<HTMLInputElement>(null)
  const { lookup, find, cancel } = useRoomLookup(t, (path) => window.location.assign(path))
  const isChecking = lookup.at === 'checking'
  // An empty string stands for no error, and also switches off `aria-invalid` and
  // `aria-describedby` on the field.
  const error = lookup.at === 'failed' ? lookup.reason : ''
  const errorId = `${id}-error`

  // The form mounts only when the box is opened, so this puts the cursor in the field right after
  // that click.
  useEffect(() => field.current?.focus(), [])

  return (
    <form
      id={id}
      noValidate
      className="mt-3 flex flex-col gap-2 text-left motion-safe:animate-rise"
      onSubmit={(event) => {
        event.preventDefault()
        field.current?.focus()
        // The field is uncontrolled, so its text is read from the element at submit. Blanks around
        // a pasted link are dropped.
        void find(field.current?.value.trim() ?? '')
      }}
    >
      <div className="flex gap-2">
        <Input
          ref={field}
          name="room"
          aria-label={t('Room link or code')}
          placeholder={t('Room link or code')}
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          aria-invalid={!!error || undefined}
          aria-describedby={error ? errorId : undefined}
          aria-busy={isChecking || undefined}
          onInput={cancel}
          className="h-11 px-3.5"
        />
        <Button type="submit" variant="outline" className="h-11">
          {isChecking ? t('Finding…') : t('Join Meeting')}
        </Button>
      </div>
      <FieldErrorText id={errorId} role="alert">
        {error}
      </FieldErrorText>
      <p className="text-xs text-muted-foreground">
        {t('No account needed. You can sign in any time to host.')}
      </p>
    </form>
  )
}

/** Lets somebody who only has a meeting link go straight there. */
export function GuestJoinBox() {
  const t = useTranslation()
  // Ties the button's `aria-controls` to the form, which also derives the id of its error text
  // from it.
  const id = useId()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div className="w-full text-center">
      <Button
        variant="ghost"
        wrap
        aria-expanded={isOpen}
        aria-controls={id}
        className="text-muted-foreground hover:text-foreground"
        onClick={() => setIsOpen(!isOpen)}
      >
        <Video aria-hidden />
        {t('Have a meeting link? Join as guest')}
        <ChevronDown aria-hidden className={cn('transition-transform', isOpen && 'rotate-180')} />
      </Button>
      {isOpen && <GuestJoinForm id={id} />}
    </div>
  )
}
