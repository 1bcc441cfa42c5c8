/*
 * Shows the entries of a list as cards and edits one at a time in a form below them. The form
 * works on a draft kept in local state, so the list stays as it is until the form is submitted.
 * Submitting passes the draft to the list, whose update brings the new cards back through useLive.
 * The caller supplies the card layout, the extra fields and the texts, which lets roles and
 * categories share this code.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react'
import { useState, type FormEvent, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Input } from '@/components/ui/Input'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { focusOnMount } from '../panel/focusOnMount'
import type { EditableList } from './RolesAndCategories'

/**
 * What the editor itself reads of an entry. One marked isSystem is shown without Edit and Delete
 * buttons.
 */
interface Named {
  id: string
  name: string
  color: string
  isSystem?: boolean
}

interface EntryEditorProps<Entry extends Named> {
  list: EditableList<Entry>
  /** What a new entry starts as. */
  blank: Entry
  /**
   * Shown as they are, so the caller passes them already translated.
   */
  words: Record<'add' | 'new' | 'edit' | 'create' | 'name', string>
  /**
   * For a system entry, buttons is false, which React renders as nothing.
   */
  renderCard: (entry: Entry, buttons: ReactNode) => ReactNode
  /** The fields besides name and color. */
  renderFields: (draft: Entry, change: (fields: Partial<Entry>) => void) => ReactNode
}

/** The cards of a list, and under them the form that adds or changes one. */
export function EntryEditor<Entry extends Named>({
  list,
  blank,
  words,
  renderCard,
  renderFields,
}: EntryEditorProps<Entry>) {
  const t = useTranslation()
  const entries = useLive(list)
  // Null while the form is closed. An empty id marks a new entry, and it also decides the form's
  // heading and the text of its submit button.
  const [draft, setDraft] = useState<Entry | null>(null)
  // Merges into the draft of the current render. Two calls in one event would both start from that
  // draft and the second would undo the first, so fields that change together belong in one call.
  const change = (fields: Partial<Named> | Partial<Entry>) => setDraft(draft && { ...draft, ...fields })
  // Keeps the browser from submitting the form itself, which would reload the page. A name of
  // nothing but spaces is ignored here too, and the form stays open. The list replaces the entry
  // with the draft's id, or adds one if that id is empty.
  const save = (event: FormEvent) => {
    event.preventDefault()
    if (!draft?.name.trim()) return
    list.save(draft)
    setDraft(null)
  }
  // Closes the form if it was editing the deleted entry. Saving that draft afterwards would match
  // no id in the list and change nothing.
  const remove = (id: string) => {
    list.delete(id)
    if (draft?.id === id) setDraft(null)
  }
  // Edit puts its entry in place of an open draft, whose unsaved changes are lost.
  const buttonsOf = (entry: Entry) => (
    <>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Edit {name}', { name: entry.name })}
        onClick={() => setDraft(entry)}
      >
        <Pencil aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Delete {name}', { name: entry.name })}
        onClick={() => remove(entry.id)}
      >
        <Trash2 aria-hidden />
      </Button>
    </>
  )
  // The form's key is the draft's id: going from one entry to another mounts a new form and runs
  // the name field's ref again, while typing keeps the same form and its focus.
  return (
    <div className="grid grid-cols-1 gap-3">
      <ul className="grid grid-cols-1 gap-2">
        {entries.map((entry) => (
          <li key={entry.id} className="rounded-xl border bg-card py-1.5 pr-1.5 pl-3">
            {renderCard(entry, !entry.isSystem && buttonsOf(entry))}
          </li>
        ))}
      </ul>
      {draft ? (
        <form key={draft.id} className="grid gap-4 rounded-xl border border-primary/50 p-4" onSubmit={save}>
          <h3 className="text-sm font-semibold">{draft.id ? words.edit : words.new}</h3>
          <div className="flex gap-2">
            <Input
              ref={focusOnMount}
              maxLength={40}
              aria-label={words.name}
              placeholder={words.name}
              value={draft.name}
              onChange={({ target }) => change({ name: target.value })}
            />
            <Input
              type="color"
              aria-label={t('Color')}
              className="w-12 shrink-0 p-1"
              value={draft.color}
              onChange={({ target }) => change({ color: target.value })}
            />
          </div>
          {renderFields(draft, change)}
          <div className="flex justify-end gap-2">
            <Button type="button" variant="ghost" onClick={() => setDraft(null)}>
              {t('Cancel')}
            </Button>
            <Button type="submit" disabled={!draft.name.trim()}>
              {draft.id ? t('Save Changes') : words.create}
            </Button>
          </div>
        </form>
      ) : (
        <Button variant="outline" onClick={() => setDraft(blank)}>
          <Plus aria-hidden />
          {words.add}
        </Button>
      )}
    </div>
  )
}
