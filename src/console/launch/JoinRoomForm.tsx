/*
 * A form that takes a room name or link, looks it up and goes to the path it finds. Submitting
 * hands the text to `useRoomLookup`, whose `lookup` state drives the button, the error and the
 * ARIA attributes. On success its callback navigates, after `applyGuestIntent` has adjusted the
 * path to the checkbox.
 */
import { ArrowRight } from 'lucide-react'
import { useId, useRef, useState, type FormEvent } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { ErrorText } from '@/components/ui/ErrorText'
import { Input } from '@/components/ui/Input'
import { useRoomLookup } from '@/entry/links/room-lookup/useRoomLookup'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { applyGuestIntent } from './applyGuestIntent'

/** Enters a room by its name or by a pasted link. */
export function JoinRoomForm({ help }: { help: string }) {
  const t = useRoomTranslation()
  const navigate = useNavigate()
  // Links the field to the note below it, so a screen reader announces the help text, or the error
  // that takes its place.
  const noteId = useId()
  const [typed, setTyped] = useState('')
  // Read when the answer comes: the box may be ticked while the lookup runs.
  const asGuest = useRef(false)
  // The guest choice lives in a ref for this callback. With state, a lookup started earlier could
  // see the value from the render that started it.
  const { lookup, find, cancel } = useRoomLookup(
    t,
    (path) => void navigate(applyGuestIntent(path, asGuest.current)),
  )
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page, ending the
    // lookup.
    event.preventDefault()
    // Trimmed here only, so the field keeps what was typed. Blank input doesn't get this far
    // through the button, which is disabled for it.
    void find(typed.trim())
  }
  return (
    <form className="flex flex-col gap-2" onSubmit={submit}>
      <div className="flex gap-2">
        <Input
          value={typed}
          className="h-11"
          placeholder={t('Room name, e.g. {sample}', { sample: 'nilo' })}
          aria-label={t('Room name or link')}
          aria-describedby={noteId}
          aria-invalid={lookup.at === 'failed'}
          aria-busy={lookup.at === 'checking'}
          autoComplete="off"
          autoCorrect="off"
          autoCapitalize="none"
          spellCheck={false}
          enterKeyHint="go"
          onChange={(event) => {
            setTyped(event.target.value)
            // A lookup belongs to the text it was started with. Without this, a late answer for
            // the old text could take the user away while a new name is being typed.
            cancel()
          }}
        />
        <Button type="submit" variant="outline" className="h-11" disabled={!typed.trim()}>
          {lookup.at === 'checking' ? t('Finding…') : t('Enter')}
          {lookup.at !== 'checking' && <ArrowRight aria-hidden />}
        </Button>
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2 text-xs text-muted-foreground">
        <div id={noteId}>
          {lookup.at === 'failed' ? <ErrorText role="alert">{lookup.reason}</ErrorText> : help}
        </div>
        <label className="flex items-center gap-2 py-1">
          <Checkbox onCheckedChange={(isChecked) => (asGuest.current = isChecked === true)} />
          {t('Join as a guest (attendee view, no host controls)')}
        </label>
      </div>
    </form>
  )
}
