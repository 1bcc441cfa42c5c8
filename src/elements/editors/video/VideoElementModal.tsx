/*
 * Runs a two-step editor for a video: first its name and file, then its playback. useElementDraft
 * holds the draft, the current step and the error, and useVideoSource changes the same draft when
 * a file is uploaded, picked, linked or removed. Both steps and the preview read that one draft,
 * so an edit shows up in all of them. Saving checks the draft again, sends the host back to the
 * first step if something is missing, and otherwise passes the draft on to the editor's save.
 */
import { Video } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { translateErrorMessage } from '@/lib/language/errorText'
import { text, useTranslation } from '@/lib/language/translate'
import { readVideo, VIDEO_MAX_UPLOAD_MB, type VideoPayload } from '../../records/media/video'
import { durationChip, EmptyPreview, FilePreview, NameField, SourceCard } from '../clips/clipParts'
import { withSoundTrim } from '../clips/useClipSource'
import type { ElementEditorProps } from '../router/ElementEditorProps'
import { ElementFileField } from '../shared/files/ElementFileField'
import { translateLabels } from '../shared/translateLabels'
import { useElementDraft, type ElementDraft } from '../shared/useElementDraft'
import { ElementWizardShell } from '../wizard/ElementWizardShell'
import { DisplayStep, VIDEO_DISPLAY_MODES } from './DisplayStep'
import { useVideoSource, type VideoSource } from './useVideoSource'
import { VideoPreviewPlayer, VideoSourcePlayer } from './videoPreviews'

/**
 * The order matters: the modal shows SourceStep at index 0 and DisplayStep at any other index, and
 * a failed save returns to index 0.
 */
const STEPS = [
  { id: 'source', label: text('Source'), description: text('Name it and choose its file') },
  { id: 'playback', label: text('Playback'), description: text('Choose how it plays') },
]

/**
 * Warns that an upload is in use but did not get into the media library. It renders nothing when
 * there is no such upload for the draft's current file.
 */
function UnlistedAlert({ unlisted, retryListing }: VideoSource) {
  const t = useTranslation()
  if (!unlisted) return null
  // The button is disabled during a retry, and retryListing itself also returns early if one is
  // under way. The outcome arrives through the source's state, so the promise is not awaited.
  const retry = (
    <Button
      type="button"
      variant="outline"
      size="sm"
      disabled={unlisted.isRetrying}
      onClick={() => void retryListing()}
    >
      {unlisted.isRetrying ? t('Retrying…') : t('Retry')}
    </Button>
  )
  // The held message is translated first, and the general sentence stands in when that gives no
  // text.
  return (
    <Alert severity="warning" action={retry}>
      {translateErrorMessage(t, unlisted.message) ||
        t('Library registration failed again. Please try again.')}
    </Alert>
  )
}

/**
 * Connects the file field to the source hook: uploads, library picks and typed addresses each have
 * their own handler there, and all of them end up in the draft. The card for the chosen file
 * appears only when the source says so, and its replace action is left out when the source does
 * not allow replacing.
 */
function SourceStep({
  editor: { draft, patch },
  source,
}: {
  editor: ElementDraft<VideoPayload>
  source: VideoSource
}) {
  const t = useTranslation()
  // Joined with line breaks into one hint for the upload area. The size limit comes from the same
  // constant that the upload rules use, so the text and the check agree.
  const hints = [
    t('Required before you can continue.'),
    t('MP4, MOV, WebM . Max {size}MB', { size: VIDEO_MAX_UPLOAD_MB }),
    t('Or switch to URL and validate a direct video file link.'),
  ]
  return (
    <>
      <UnlistedAlert {...source} />
      <NameField
        label={t('Video Name *')}
        placeholder={t('e.g., Intro Video')}
        value={draft.name}
        onChange={(name) => patch({ name })}
      />
      <ElementFileField
        {...source.tabs}
        upload={source.upload}
        uploadLabel={t('Click to upload video')}
        uploadHint={hints.join('\n')}
        library={{ kind: 'video', description: t('Select from your uploaded videos') }}
        address={{
          placeholder: t('YouTube, Vimeo, or direct video link'),
          help: t(
            'Paste a YouTube or Vimeo link and it will play right in the room, or use a direct MP4/MOV/WebM URL.',
          ),
          initial: source.typedAddress,
          check: source.checkAddress,
        }}
        onLibraryPick={source.pick}
        card={(replace) =>
          source.isCardShown && (
            <SourceCard
              media={<VideoSourcePlayer video={draft} />}
              facts={draft.file_size}
              onReplace={source.canReplace ? replace : undefined}
              onRemove={source.remove}
            />
          )
        }
      />
    </>
  )
}

function VideoPreview({ video }: { video: VideoPayload }) {
  const t = useTranslation()
  if (!video.file_url)
    return <EmptyPreview icon={Video}>{t('Upload or paste a video URL to see a preview here')}</EmptyPreview>
  // The draft stores the mode's value, such as 'pip', and the lookup turns it into the label
  // 'Picture in Picture' before translation. An unknown mode gives an empty label instead of an
  // error.
  const mode = VIDEO_DISPLAY_MODES.find(({ value }) => value === video.display_mode)?.label ?? ''
  return (
    <FilePreview
      name={video.name || t('Untitled Video')}
      chips={[durationChip(video.duration), video.file_size, t(mode)]}
    >
      <VideoPreviewPlayer video={video} />
    </FilePreview>
  )
}

/**
 * Returns the first thing that keeps the video from being saved, or null when it is ready. The
 * name is checked before the file, so a draft lacking both reports the name. A name made only of
 * spaces counts as missing.
 */
function faultOf({ name, file_url }: VideoPayload): string | null {
  if (!name.trim()) return text('Please enter a name for the video.')
  return file_url ? null : text('Please upload a video or enter a valid URL.')
}

/** Creates or edits a video that plays on stage. */
export default function VideoElementModal(props: ElementEditorProps) {
  const t = useTranslation()
  const editor = useElementDraft(props, { read: readVideo })
  const source = useVideoSource(editor)
  const { draft, step } = editor
  // Worked out anew on each render, so the wizard's button follows the typing without any stored
  // validity flag.
  const fault = faultOf(draft)

  // The check is repeated here because canProceed looks at the fault only on the first step. A
  // host who opens the second step with an incomplete draft is taken back to where the missing
  // field can be filled in.
  const save = () => {
    if (fault) {
      editor.setStep(0)
      editor.setError(fault)
      return
    }
    // Gives an unlisted upload another chance to enter the library. It does nothing if no upload
    // is waiting, and it is not awaited, so saving does not depend on how long the library takes.
    void source.retryListing()
    editor.save(withSoundTrim(draft))
  }
  // Going on is blocked on the first step while the draft has a fault, and on both steps while a
  // file is uploading.
  return (
    <ElementWizardShell
      {...editor.shell}
      title={editor.isEditing ? t('Edit Video Element') : t('Add Video Element')}
      icon={Video}
      accentColor="#7c3aed"
      steps={translateLabels(t, STEPS)}
      canProceed={(step > 0 || !fault) && !source.upload.isUploading}
      previewMode="raw"
      preview={<VideoPreview video={draft} />}
      onSave={save}
    >
      {step === 0 ? <SourceStep editor={editor} source={source} /> : <DisplayStep editor={editor} />}
    </ElementWizardShell>
  )
}
