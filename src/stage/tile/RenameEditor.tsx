/*
 * Lets somebody edit their own name in place and hands the cleaned result to onRename. Submitting
 * the form runs the rename through useAction, which supplies the busy state and the error text.
 * Success closes the editor through onClose, while a refusal leaves it open with the draft intact.
 */
import { Check, X } from 'lucide-react'
import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import type { StageSurroundings } from './StageSurroundings'

export type Rename = NonNullable<StageSurroundings['onRenameSelfParticipant']>

const BUTTON =
  'focus-ring grid size-7 shrink-0 place-items-center rounded-md disabled:opacity-50 pointer-coarse:size-10'

interface RenameEditorProps {
  fullName: string
  onRename: Rename
  onClose: () => void
}

/** Takes the place of the own name tag while the name is changed. */
export function RenameEditor({ fullName, onRename, onClose }: RenameEditorProps) {
  const t = useTranslation()
  const inputRef = useRef<HTMLInputElement>(null)
  // The full name is just the starting value. A name that changes elsewhere during editing does
  // not overwrite the draft.
  const [draft, setDraft] = useState(fullName)
  // Cleaned anew at each render, so the check for an empty name and the saved value agree: '  Ada
  // Cruz ' is sent as 'Ada Cruz'.
  const name = cleanDisplayName(draft)
  const rename = async () => {
    const outcome = await onRename(name)
    // Brings the permitted answers into one form: false becomes { ok: false }, and no answer
    // becomes { ok: undefined }.
    const { ok, error } = typeof outcome === 'object' ? outcome : { ok: outcome }
    // Compares with false on purpose, since an undefined ok means that the name was accepted.
    // Throwing is how a refusal reaches useAction as a failure.
    if (ok === false) throw new Error(error ?? '')
  }
  const options = { failed: t('Name could not be saved.'), showsErrorInPlace: true, onDone: onClose }
  const { run, isBusy: isSaving, error } = useAction(rename, options)

  // Runs on opening and again when saving ends. The input is disabled during the save and cannot
  // hold the focus, so after a refusal it gets the focus back with its text selected.
  useEffect(() => {
    if (isSaving) return
    inputRef.current?.focus()
    inputRef.current?.select()
  }, [isSaving])

  function save(event: FormEvent) {
    // Keeps the browser from submitting the form itself, which would load the page again.
    event.preventDefault()
    // An unchanged name closes the editor without a request. An empty one does nothing, and the
    // editor stays open.
    if (name === fullName) onClose()
    else if (name) void run()
  }
  const closeOnEscape = ({ key }: KeyboardEvent) => key === 'Escape' && onClose()

  return (
    <form
      data-participant-rename-editor=""
      className="pointer-events-auto rounded-lg border bg-stage/95 p-1 shadow-float"
      onSubmit={save}
    >
      <div className="flex items-center gap-1">
        <input
          ref={inputRef}
          aria-label={t('Rename {fullName}', { fullName })}
          value={draft}
          maxLength={60}
          disabled={isSaving}
          className="h-7 w-44 min-w-0 rounded-md bg-white/10 px-2 text-sm outline-none focus:ring-1 focus:ring-ring pointer-coarse:h-10 pointer-coarse:text-base"
          onChange={({ target }) => setDraft(target.value)}
          onKeyDown={closeOnEscape}
        />
        <button
          type="submit"
          aria-label={t('Save participant name')}
          disabled={isSaving || !name}
          className={`${BUTTON} bg-primary`}
        >
          {isSaving ? <Spinner className="size-4" /> : <Check aria-hidden className="size-4" />}
        </button>
        <button
          type="button"
          aria-label={t('Cancel participant rename')}
          disabled={isSaving}
          className={`${BUTTON} hover:bg-white/10`}
          onClick={onClose}
        >
          <X aria-hidden className="size-4" />
        </button>
      </div>
      {error && (
        <p role="alert" className="max-w-60 px-1 pt-1 text-xs text-destructive">
          {error}
        </p>
      )}
    </form>
  )
}
