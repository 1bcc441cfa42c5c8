/*
 * Connects three clip dialogs to the app: each gets the caller's props, and a callback that has
 * the lists of clips read again once something was made. Folders and navigation are added where a
 * dialog needs them.
 */
import { useNavigate } from 'react-router'
import { useRecordingFolders } from '../folders/recordingFolders'
import type { ClipToolProps } from '../recordingPlaces'
import { CLIPS_PAGE_PATH, createClip, useRefreshClips } from './clipRecord'
import { ManualClipEditor } from './editor/ManualClipEditor'
import { ClipFromTranscriptModal } from './from-transcript/ClipFromTranscriptModal'
import { AIClipGeneratorModal } from './generator/AIClipGeneratorModal'

export function ManualClipTool(props: ClipToolProps) {
  const refresh = useRefreshClips()
  const folders = useRecordingFolders().data
  // The editor gets the promise, so a failed save reaches it and skips the refresh. It resolves
  // without waiting for the lists to be read.
  return <ManualClipEditor {...props} folders={folders} onSave={(draft) => createClip(draft).then(refresh)} />
}

export function GeneratorClipTool(props: ClipToolProps) {
  const navigate = useNavigate()
  const refresh = useRefreshClips()
  return (
    <AIClipGeneratorModal
      {...props}
      onClipsGenerated={refresh}
      onViewClips={() => void navigate(CLIPS_PAGE_PATH)}
    />
  )
}

export function TranscriptClipTool(props: ClipToolProps) {
  const refresh = useRefreshClips()
  // An empty list stands in until the folders have loaded.
  const folders = useRecordingFolders().data ?? []
  return <ClipFromTranscriptModal {...props} folders={folders} onClipCreated={refresh} />
}
