/*
 * Lets the viewer change a message in its card. The text and the people picked for it are local
 * state that starts from the message, and saving hands both to saveEdit. Closing clears
 * chat.editing, which brings the normal body back, and asks the composer to take the focus. Cancel
 * and Escape close without saving, while a refused save leaves the editor open with its text.
 */
import { useEffect, useRef, useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { MentionField } from '../mentions/MentionField'
import type { Mentioned } from '../mentions/mentions'
import { useChat } from '../panel/useChat'
import { saveEdit } from './changeMessage'
import type { ChatMessage } from './chatMessage'

/** The text of one's own message, open for a change. It closes when the room has taken the change. */
export function MessageEditor({ message }: { message: ChatMessage }) {
  const t = useTranslation()
  const chat = useChat()
  const field = useRef<HTMLTextAreaElement>(null)
  const [text, setText] = useState(message.message)
  // saveEdit looks for these people only, so those whom the message already mentions have to be in
  // the list to survive the edit.
  const [mentions, setMentions] = useState<readonly Mentioned[]>(message.mentions ?? [])
  useEffect(() => {
    field.current?.focus()
    field.current?.setSelectionRange(field.current.value.length, field.current.value.length)
  }, [])

  // An attachment may stand without text, but a message with neither cannot be saved.
  const hasContent = text.trim() !== '' || !!message.image || !!message.file
  function close() {
    // A save can end after another message was opened for editing. Closing then would shut that
    // editor and pull the focus away from it.
    if (chat.editing.get() !== message.id) return
    chat.editing.set(null)
    chat.composer.focusWanted.emit()
  }
  const save = useAction(async () => {
    // An unchanged text closes the editor without a request.
    if (text === message.message || (await saveEdit(chat, message, text, mentions))) close()
  })
  return (
    <div className="relative flex flex-col gap-2">
      <MentionField
        ref={field}
        aria-label={t('Edit message')}
        value={text}
        className="rounded-lg border border-ring bg-field px-2.5 py-2"
        onChange={(typed, picked) => {
          setText(typed)
          // The newest pick goes first because findMentions keeps the first of several people with
          // the same name: of two called Ana, the one just picked is meant.
          if (picked) setMentions([picked, ...mentions])
        }}
        onSubmit={() => hasContent && void save.run()}
        onEscape={close}
      />
      <div className="flex justify-end gap-2">
        <Button variant="ghost" size="sm" onClick={close}>
          {t('Cancel')}
        </Button>
        <Button size="sm" disabled={save.isBusy || !hasContent} onClick={() => void save.run()}>
          {t('Save')}
        </Button>
      </div>
    </div>
  )
}
