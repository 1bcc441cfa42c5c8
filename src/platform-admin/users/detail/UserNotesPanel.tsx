/*
 * Lists the staff notes on an account and lets staff add and delete them. The notes come from the
 * parent as a prop, and only the text being typed is kept here. Adding and deleting both go
 * through `useUserChange` with the id of the account.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { LONGEST_STAFF_NOTE, type StaffNote } from '@protocol/staff'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { TableRowAction } from '@/components/tables/TableRowAction'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../../client'
import { AdminSection } from '../../kit/cards'
import { AdminActionButton } from '../../kit/controls'
import { formatAdminDateTime } from '../../kit/formats'
import { useUserChange } from '../userQueries'
import { EntryFact, EntryList } from './EntryList'

interface UserNotesPanelProps {
  userId: string
  notes: readonly StaffNote[]
  canWrite: boolean
}

/** What staff have written down about an account. Its owner never sees it. */
export function UserNotesPanel({ userId, notes, canWrite }: UserNotesPanelProps) {
  const t = useTranslation()
  // Belongs to this panel until it is sent, and a failed request leaves it in the box.
  const [typed, setTyped] = useState('')
  // Spaces alone do not count as unsaved work, just as they do not enable the button for adding.
  useUnsavedWork(typed.trim() !== '')
  // The note is sent exactly as typed, with its line breaks and outer spaces; the list shows the
  // breaks too.
  const add = useUserChange(userId, () => platformAdminApi.addNote(userId, { note: typed }), t('Note added'))
  // One action serves all rows, so while a note is being deleted the delete buttons of the others
  // are disabled as well.
  const remove = useUserChange(
    userId,
    (noteId: string) => platformAdminApi.deleteNote(userId, noteId),
    t('Note deleted'),
  )
  // The box is emptied only if the note was added and the text is still the one that was sent. If
  // 'Called' is sent and it reads 'Called back' by the time the answer comes, the longer text
  // stays.
  return (
    <AdminSection title={t('CS Notes')}>
      <Textarea
        aria-label={t('Add note')}
        placeholder={t('Add note')}
        maxLength={LONGEST_STAFF_NOTE}
        disabled={!canWrite}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <AdminActionButton
        className="self-start"
        icon={Plus}
        label={t('Add note')}
        disabled={!canWrite || !typed.trim() || add.isBusy}
        onClick={() =>
          void add.run().then((isAdded) => isAdded && setTyped((now) => (now === typed ? '' : now)))
        }
      />
      <EntryList
        entries={notes}
        emptyLabel={t('No notes')}
        show={({ note, author, createdAt }) => (
          <>
            <p className="whitespace-pre-wrap">{note}</p>
            <EntryFact>
              {author?.name || author?.email || t('Admin')} - {formatAdminDateTime(createdAt)}
            </EntryFact>
          </>
        )}
        showEnd={({ id }) => (
          <TableRowAction
            iconOnly
            tone="danger"
            icon={Trash2}
            label={t('Delete note')}
            disabled={!canWrite || remove.isBusy}
            onClick={() => remove.run(id)}
          />
        )}
      />
    </AdminSection>
  )
}
