/*
 * Renders the one dialog that is open over the clip library, chosen by the name in the open
 * request. Playing, repurposing and sharing pass the clip straight to their dialogs. Editing and
 * generating first read recordings from the server, and show nothing until that read has settled.
 * Changes made through editing, generating or repurposing end in a refresh of the clips, so the
 * library behind the dialog catches up.
 */
import { useQuery } from '@tanstack/react-query'
import { isRecord, listOf, recordOf } from '@protocol/fields'
import { changedFields } from '@/components/forms/changedFields'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { apiClient } from '@/lib/api/apiClient'
import { isFinalRefusal } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { useRecordingFolders } from '../../folders/recordingFolders'
import { RecordingVideoPlayer } from '../../player/RecordingVideoPlayer'
import { isViewOnly, normalizeRecording } from '../../record/recording'
import { LIBRARY_KEY, recordingDetailRequest, recordingPath } from '../../record/recordingRequests'
import { type ClipDraft, createClip, type RepurposedClip, useRefreshClips } from '../clipRecord'
import { openClipForm, toClipDraft } from '../editor/clipForm'
import { ManualClipEditor } from '../editor/ManualClipEditor'
import { AIClipGeneratorModal } from '../generator/AIClipGeneratorModal'
import { RepurposeClipModal } from '../repurpose/RepurposeClipModal'
import { ClipShareDialog } from '../sharing/ClipShareDialog'
import type { ClipDialogName } from './ClipCard'

/**
 * The server applies this limit before the filtering in fetchOwnRecordings, so fewer recordings
 * may be offered.
 */
const OFFERED_RECORDINGS = 100

/**
 * The name decides whether there is a clip: "generate" starts from no clip, each other dialog
 * needs one.
 */
export type OpenDialog = { name: ClipDialogName; clip: RepurposedClip } | { name: 'generate' }

/** Opens once the clip's recording is read. Where that is gone, the clip is edited without a picture. */
function EditClip({ clip, onClose }: { clip: RepurposedClip; onClose: () => void }) {
  const t = useTranslation()
  const refresh = useRefreshClips()
  const folders = useRecordingFolders().data
  // With gcTime 0 the answer is dropped when the dialog closes, so the next opening reads the
  // recording anew.
  const recording = useQuery({
    queryKey: ['clip-recording', clip.recording_id],
    // The answer has two good outcomes: a recording, or null when the server refuses for good.
    // Undefined is left to mean "not read yet", which the check below relies on.
    queryFn: ({ signal }) =>
      recordingDetailRequest(recordingPath(clip.recording_id ?? ''), { signal }).then(
        (answer) => normalizeRecording(recordOf(answer.recording)),
        (failure: unknown) => {
          // Only a final refusal becomes null. Other failures are thrown on, so that they reach
          // the dialog with its retry button.
          if (isFinalRefusal(failure)) return null
          throw failure
        },
      ),
    gcTime: 0,
    // The address of its video expires after some hours.
    refetchOnWindowFocus: true,
    // Whoever has pressed "Edit" reads at once that it failed.
    retry: false,
  })
  // Once the editor is open it stays: a later read that fails must not take what was typed.
  if (recording.data === undefined) {
    // The count of errors stays above zero while a retry runs, so the failure dialog remains with
    // its busy button instead of vanishing. Before the first error nothing is shown.
    if (recording.errorUpdateCount === 0) return null
    return (
      <TitledDialog title={t('Edit Clip')} onClose={onClose}>
        <ReadFailure
          message={t('Could not load this recording')}
          onRetry={recording.refetch}
          isRetrying={recording.isFetching}
        />
      </TitledDialog>
    )
  }
  /** What a colleague has changed meanwhile stays: an older trim would have the clip cut again. */
  async function save(draft: ClipDraft, stored?: RepurposedClip) {
    // The baseline comes from the clip as it was when the dialog opened, and the update gets the
    // differences between it and the draft. Without a stored clip the whole draft is created as a
    // new one.
    const subject = { clip, recording: recording.data }
    const opened = toClipDraft(openClipForm(subject), subject)
    await (stored
      ? apiClient.entities.RepurposedClip.update(stored.id, changedFields(draft, opened))
      : createClip(draft))
    // Not reached when the request fails: the rejection goes to the editor, which is still open.
    refresh()
  }
  return (
    <ManualClipEditor
      clip={clip}
      recording={recording.data}
      folders={folders}
      onSave={save}
      onClose={onClose}
    />
  )
}

async function fetchOwnRecordings(signal: AbortSignal) {
  const answer = await recordingDetailRequest(
    `/recording/user/list?videoOnly=1&limit=${OFFERED_RECORDINGS}`,
    { signal },
  )
  // Filtering follows normalizing because the status and the view-only check are read from the
  // normalized recording.
  return listOf(answer.recordings)
    .filter(isRecord)
    .map((record) => normalizeRecording(record))
    .filter((recording) => recording.status === 'ready' && !isViewOnly(recording))
}

function GenerateClips({ onClose }: { onClose: () => void }) {
  const refresh = useRefreshClips()
  // The key lies under LIBRARY_KEY, so invalidating that prefix refreshes this list as well.
  const recordings = useQuery({
    queryKey: [...LIBRARY_KEY, 'to clip'],
    queryFn: ({ signal }) => fetchOwnRecordings(signal),
  })
  // After a failed read the query is no longer pending, and the modal opens with recordings
  // undefined.
  if (recordings.isPending) return null
  return (
    <AIClipGeneratorModal
      recordings={recordings.data}
      onClipsGenerated={refresh}
      onViewClips={onClose}
      onClose={onClose}
    />
  )
}

/** The dialog that is open over the library. */
export default function LibraryDialog({ open, onClose }: { open: OpenDialog; onClose: () => void }) {
  const refresh = useRefreshClips()
  // Testing the name narrows the type, which is what makes open.clip available in the other cases.
  switch (open.name) {
    case 'generate':
      return <GenerateClips onClose={onClose} />
    case 'play':
      return <RecordingVideoPlayer isOpen kind="clip" recording={open.clip} onClose={onClose} />
    case 'edit':
      return <EditClip clip={open.clip} onClose={onClose} />
    case 'repurpose':
      return <RepurposeClipModal sourceClip={open.clip} onRepurposed={refresh} onClose={onClose} />
    case 'share':
      return <ClipShareDialog clip={open.clip} onClose={onClose} />
  }
}
