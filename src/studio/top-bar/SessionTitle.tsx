/*
 * Shows the session's title as a plain heading, as a button, or as a text field while it is
 * edited. Every way out of the field goes through its blur, which calls `save`: the keys merely
 * prepare the text and then blur it. While a new title is on its way to the room it is shown
 * already, and a failed save brings back the stored one with a message.
 */
import { Pencil } from 'lucide-react'
import { useRef, useState, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { DEFAULT_SESSION_TITLE } from '@/lib/studio/sessionLabels'
import { toast } from '@/lib/toasts/toast'
import { useStudio, useStudioRole } from '../state/useStudio'

const LONGEST_TITLE = 200
const TITLE_CLASSES = 'text-sm font-semibold tracking-tight'

/**
 * React calls this with the field when it appears and with null when it goes. It stands outside
 * the component so that it stays the same function: a new one on each render would be called again
 * and select the text while somebody types.
 */
function takeFocus(field: HTMLInputElement | null): void {
  field?.focus()
  field?.select()
}

/** The session's title. Those who run the room edit it in place: Enter saves, Escape cancels. */
export function SessionTitle() {
  const t = useTranslation()
  const { room, entry } = useStudio()
  const { canManage } = useStudioRole()
  // An empty name counts as missing: the room's name comes first, then the one from the entry,
  // then the default title.
  const stored = useLive(room, ({ snapshot }) => snapshot?.sessionName) || entry.get().sessionName
  const [saving, setSaving] = useState<string | null>(null)
  const [isEditing, setIsEditing] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  const title = saving ?? (stored || DEFAULT_SESSION_TITLE)
  const shown = title === DEFAULT_SESSION_TITLE ? t(title) : title

  const save = async (draft: string) => {
    setIsEditing(false)
    const typed = draft.trim()
    // Compared with what was shown, so leaving the field untouched sends nothing, even for a
    // translated default.
    if (typed === shown) return
    // An emptied field or the translated default is stored as the untranslated constant, so each
    // reader sees it in their own language.
    const sessionName = typed === '' || typed === t(DEFAULT_SESSION_TITLE) ? DEFAULT_SESSION_TITLE : typed
    setSaving(sessionName)
    const { ok, error } = await room.get().emitSessionUpdate({ sessionName })
    setSaving(null)
    if (!ok) toast.error(t('The change was not saved'), { description: error })
  }
  const finishByKey = ({ key, currentTarget: field, nativeEvent }: KeyboardEvent<HTMLInputElement>) => {
    // During composition, Enter and Escape belong to the input method, not to the field.
    if (nativeEvent.isComposing || (key !== 'Enter' && key !== 'Escape')) return
    // Or the same press would go on to open the title again.
    nativeEvent.preventDefault()
    // With the old text back in the field, the `save` that follows the blur finds no change.
    if (key === 'Escape') field.value = shown
    // The blur ends editing, and `flushSync` draws the button at once. Without it,
    // `button.current` would still be null on the next line.
    flushSync(() => field.blur())
    button.current?.focus()
  }

  if (!canManage) return <h1 className={`truncate ${TITLE_CLASSES}`}>{shown}</h1>
  if (isEditing)
    return (
      <input
        ref={takeFocus}
        aria-label={t('Session title')}
        defaultValue={shown}
        maxLength={LONGEST_TITLE}
        className={`-mx-1.5 h-5 w-80 max-w-full rounded-md bg-field px-1.5 outline-2 outline-ring ${TITLE_CLASSES}`}
        onBlur={(event) => void save(event.target.value)}
        onKeyDown={finishByKey}
      />
    )
  return (
    <h1 className={`flex min-w-0 ${TITLE_CLASSES}`}>
      <button
        ref={button}
        type="button"
        title={t('Rename session')}
        className="group focus-ring -mx-1.5 flex min-w-0 items-center gap-2 rounded-md px-1.5 hover:bg-accent"
        onClick={() => setIsEditing(true)}
      >
        <span className="truncate">{shown}</span>
        <Pencil aria-hidden className="size-3 shrink-0 text-muted-foreground group-hover:text-foreground" />
      </button>
    </h1>
  )
}
