import { Plus } from 'lucide-react'
import { type Ref, use, useEffect, useEffectEvent, useState } from 'react'
import { recordOf } from '@protocol/fields'
import { OxaLiveProvider } from '../../live/session/oxaPresence'

interface WorkspaceAddFieldProps {
  /** Also the field's accessible name. */
  placeholder: string
  /** A text that the room refuses, or never gets, comes back into the field. */
  onAdd: (text: string) => unknown
  maxLength?: number
  ref?: Ref<HTMLInputElement>
}

/** One line in which Enter adds an entry. When the assistant's visit ends, as with the next guest, it adds what was typed. */
export function WorkspaceAddField({ placeholder, onAdd, maxLength = 300, ref }: WorkspaceAddFieldProps) {
  const [draft, setDraft] = useState('')
  const { store } = use(OxaLiveProvider)
  const readVisit = () => store.get().state?.oxaSessionId
  const [visitId] = useState(readVisit)
  const addLast = useEffectEvent(() => {
    if (draft.trim() && readVisit() !== visitId) void onAdd(draft.trim())
  })
  useEffect(() => () => addLast(), [])
  async function add(words: string) {
    setDraft('')
    const answer = recordOf(await onAdd(words))
    if (answer.ok === false) setDraft((typed) => typed || words)
  }
  return (
    <form
      className="flex items-center gap-2 rounded-lg border border-dashed border-input px-2.5 text-muted-foreground transition-colors focus-within:border-solid focus-within:border-ring focus-within:bg-field hover:bg-field"
      onSubmit={(event) => {
        event.preventDefault()
        if (draft.trim()) void add(draft.trim())
      }}
    >
      <Plus aria-hidden className="size-4 shrink-0" />
      <input
        ref={ref}
        className="h-9 min-w-0 flex-1 bg-transparent text-sm text-foreground outline-none placeholder:text-muted-foreground pointer-coarse:h-11 pointer-coarse:text-base"
        aria-label={placeholder}
        placeholder={placeholder}
        maxLength={maxLength}
        enterKeyHint="done"
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
      />
    </form>
  )
}
