/*
 * Holds the data side of the folders: their type and colors, the query that lists them, and the
 * requests that save, delete and fill them. Saving leaves errors to its caller. Deleting and
 * moving catch them, show a toast and return a boolean instead. None of the writes touches the
 * cached list, so the caller has to read it again after a success.
 */
import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { describeFailure } from '@/components/actions/useAction'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { type Recording, recordingIdOf } from '../record/recording'
import { recordingDetailRequest, recordingPath } from '../record/recordingRequests'

/** Recordings and clips are sorted into the same folders. */
export interface RecordingFolder {
  id: string
  name: string
  color: string
}

/**
 * What the user can edit. The id travels in the path, not in the body.
 */
export type FolderFields = Omit<RecordingFolder, 'id'>

export const DEFAULT_RECORDING_FOLDER_COLOR = '#8B5CF6'

/**
 * Pairs of color and label. The labels are translated where the swatches are drawn, and as const
 * keeps each entry a pair instead of a loose array. The default is the first entry, so a new
 * folder starts with a swatch that is checked.
 */
export const RECORDING_FOLDER_COLORS = [
  [DEFAULT_RECORDING_FOLDER_COLOR, text('Purple')],
  ['#6366F1', text('Indigo')],
  ['#3B82F6', text('Blue')],
  ['#06B6D4', text('Cyan')],
  ['#14B8A6', text('Teal')],
  ['#22C55E', text('Green')],
  ['#84CC16', text('Lime')],
  ['#F59E0B', text('Amber')],
  ['#F97316', text('Orange')],
  ['#EF4444', text('Red')],
  ['#EC4899', text('Pink')],
  ['#64748B', text('Gray')],
] as const

/**
 * Shared by everyone who reads or refreshes the list; a key written differently would miss the
 * cached folders.
 */
export const FOLDERS_KEY = ['recording-folders'] as const

/**
 * Without an id this is the path of the whole list. An id is encoded so that it stays one segment:
 * "a/b" gives /recording/folders/a%2Fb.
 */
const folderPath = (id?: string) => `/recording/folders${id ? `/${encodeURIComponent(id)}` : ''}`

/**
 * Brings each entry into the shape of RecordingFolder. An empty color falls back to the default,
 * as FolderMark and the dialog need one to draw. The order of the answer is kept.
 */
export const readFolders = (answer: AnyRecord): RecordingFolder[] =>
  listOf(answer.folders)
    .map(recordOf)
    .map((folder) => ({
      id: recordingIdOf(folder),
      name: textOf(folder.name),
      color: textOf(folder.color) || DEFAULT_RECORDING_FOLDER_COLOR,
    }))

/** The user's folders, by name. */
export const useRecordingFolders = ({ enabled = true } = {}) =>
  useQuery({
    queryKey: FOLDERS_KEY,
    queryFn: async ({ signal }) => readFolders(await recordingDetailRequest(folderPath(), { signal })),
    refetchOnWindowFocus: true,
    enabled,
  })

/** Changes the folder with that id, or makes a new one. */
export const saveRecordingFolder = (body: FolderFields, id?: string) =>
  recordingDetailRequest(folderPath(id), { method: id ? 'PUT' : 'POST', body })

/** Asks, and deletes a folder. Returns whether it is gone. */
export async function deleteRecordingFolder({ id, name }: RecordingFolder): Promise<boolean> {
  const isSure = await confirmDialog({
    title: translate('Delete folder "{name}"?', { name }),
    description: text('Your recordings stay safe and will move back to All Recordings.'),
    subject: name,
    badge: text('Folder cleanup'),
    confirmLabel: text('Delete folder'),
    cancelLabel: text('Keep folder'),
    tone: 'danger',
    icon: 'folder',
  })
  // Nothing has been sent at this point, so a declined question needs no message.
  if (!isSure) return false
  try {
    await recordingDetailRequest(folderPath(id), { method: 'DELETE' })
    return true
  } catch (error) {
    // The log gets the raw error, while the toast gets a description meant for the user.
    logger.error('Delete folder failed:', error)
    toast.error(describeFailure(translate, error, translate('Failed to delete folder.')))
    return false
  }
}

/**
 * Moves a recording into a folder, or with null out of all, and says how it went. Returns whether
 * it moved.
 */
export async function moveRecordingToFolder(
  recording: Recording,
  folder: RecordingFolder | null,
): Promise<boolean> {
  // A missing folder becomes null, the value that stands for no folder both in this comparison and
  // in the request.
  const folderId = folder?.id ?? null
  // A move to where the recording already is sends nothing: "f1" to "f1" ends here, and so does
  // null to null. It returns false, so the caller does not read its list again.
  if (folderId === recording.folder_id) {
    toast.error(
      folder
        ? translate('Recording is already in this folder.')
        : translate('Recording already at root folder.'),
    )
    return false
  }
  try {
    // A folderId of null is sent as it is and takes the recording out of its folder.
    await recordingDetailRequest(recordingPath(recording.id, '/folder'), {
      method: 'PUT',
      body: { folderId },
    })
    toast.success(translate('Moved to {folder}', { folder: folder?.name ?? translate('All Recordings') }))
    return true
  } catch (error) {
    logger.error('Move failed:', error)
    toast.error(describeFailure(translate, error, translate('Failed to move recording.')))
    return false
  }
}
