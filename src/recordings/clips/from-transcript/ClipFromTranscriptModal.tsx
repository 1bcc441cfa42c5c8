/*
 * Lets a user tick transcript lines and makes one clip of the stretch they span. The dialog loads
 * the lines once, keeps the ticked line objects in a set, and derives from it the selection, the
 * summary and the draft that is saved. Both create buttons run the same action and differ only in
 * what follows: closing the dialog, or opening a second one that makes variants of the new clip.
 * The set that was last saved is remembered, so that leaving counts as losing work only when the
 * ticks have changed since.
 */
import { useQuery, type UseQueryResult } from '@tanstack/react-query'
import { FileText, Sparkles, TriangleAlert } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { describeFailure, useAction } from '@/components/actions/useAction'
import { useUnsavedWork } from '@/components/forms/useUnsavedWork'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Button } from '@/components/ui/Button'
import { ChoiceField } from '@/components/ui/ChoiceField'
import { DialogFooter } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { TextField } from '@/components/ui/TextField'
import { translate, useTranslation } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { formatMinuteClock } from '@/lib/time/formats'
import { toast } from '@/lib/toasts/toast'
import type { RecordingFolder } from '../../folders/recordingFolders'
import type { Recording } from '../../record/recording'
import { ClipDialog, FolderField, toggled } from '../clipControls'
import { PlatformName, UncroppedNote } from '../clipMarks'
import { createClip, type RepurposedClip, SHORT_FORM_PLATFORMS } from '../clipRecord'
import { RepurposeClipModal } from '../repurpose/RepurposeClipModal'
import {
  type ClipTranscriptEntry,
  draftOfLines,
  fetchClipTranscript,
  findSelectionFault,
  hasLinesBetween,
  lineClipRatioOf,
  type LineClipDetails,
  rangeOfLines,
} from './clipTranscript'
import { LinePicker } from './LinePicker'

/** The lines are read once for each opening: a second reading would drop the ticks. */
function useClipTranscript(recording: Recording) {
  // Ticks are held as references to the line objects of this result, so the data must stay put
  // while the dialog is open. A static stale time rules out background reloads, and a zero cache
  // time drops the lines on closing, so the next opening reads afresh.
  const transcript = useQuery({
    queryKey: ['clip-transcript', recording.id],
    queryFn: ({ signal }) => fetchClipTranscript(recording, signal),
    staleTime: 'static',
    gcTime: 0,
    retry: false,
  })
  // Reporting in an effect keyed on the error gives one log entry and one toast for a failure,
  // however often the dialog renders.
  useEffect(() => {
    if (!transcript.error) return
    logger.error('Failed to load transcript:', transcript.error)
    toast.error(translate('Failed to load transcript'))
  }, [transcript.error])
  return transcript
}

/**
 * Stands in for the picker while there are no lines, which can mean loading, failure or a
 * transcript that is empty.
 */
function NoLines({ transcript }: { transcript: UseQueryResult }) {
  const t = useTranslation()
  // This comes before the error check so that "Try again" shows the loader while the new request
  // runs.
  if (transcript.isFetching) return <LoaderScene variant="panel" />
  return transcript.isError ? (
    <EmptyState
      className="rounded-xl border"
      icon={TriangleAlert}
      title={t("Couldn't load the transcript for this recording.")}
      message={describeFailure(t, transcript.error, t('Failed to load transcript'))}
    >
      <Button variant="outline" onClick={() => void transcript.refetch()}>
        {t('Try again')}
      </Button>
    </EmptyState>
  ) : (
    <EmptyState
      className="rounded-xl border"
      icon={FileText}
      title={t('No transcript segments are available for this recording yet.')}
      message={t('Try the Manual Clip Editor to trim the recording directly.')}
    />
  )
}

interface DetailsProps {
  details: LineClipDetails
  folders: readonly RecordingFolder[]
  onChange: (details: LineClipDetails) => void
}

/**
 * Holds no state of its own: each edit hands back a full copy of the details with one field
 * replaced. Without folders the field is hidden, and the folder id keeps its initial empty value.
 */
function Details({ details, folders, onChange }: DetailsProps) {
  const t = useTranslation()
  return (
    <div className="grid gap-4 sm:auto-cols-fr sm:grid-flow-col">
      <TextField
        label={t('Clip Title')}
        maxLength={200}
        placeholder={t('Enter clip title...')}
        value={details.title}
        onChange={(typed) => onChange({ ...details, title: typed })}
      />
      <ChoiceField
        label={t('Platform')}
        value={details.platform}
        choices={SHORT_FORM_PLATFORMS.map((id) => [id, <PlatformName key={id} platform={id} />])}
        onChange={(platform) => onChange({ ...details, platform })}
      />
      {folders.length > 0 && (
        <FolderField
          label={t('Folder')}
          placeholder={t('Select folder...')}
          folders={folders}
          value={details.folderId}
          onChange={(folderId) => onChange({ ...details, folderId })}
        />
      )}
    </div>
  )
}

interface SummaryProps {
  lines: readonly ClipTranscriptEntry[]
  selected: readonly ClipTranscriptEntry[]
}

function SelectionSummary({ lines, selected }: SummaryProps) {
  const t = useTranslation()
  // The length is that of the whole range, not the sum of the ticked lines. The count can
  // therefore be small while the duration is long, which the note about what was said between them
  // explains.
  const [count, length] = [selected.length, rangeOfLines(selected).duration_seconds]
  return (
    <p aria-live="polite" className="mr-auto text-sm text-muted-foreground tabular-nums max-sm:order-last">
      {count === 1 && t('1 segment selected')}
      {count > 1 && t('{count} segments selected', { count })}
      {length > 0 && ` ${t('· Duration: {value}', { value: formatMinuteClock(length) })}`}
      {hasLinesBetween(lines, selected) && (
        <span className="block text-foreground">{t('The clip also has what was said between them.')}</span>
      )}
    </p>
  )
}

interface ClipFromTranscriptModalProps {
  recording: Recording
  folders: readonly RecordingFolder[]
  /** A clip, or variants of it, were saved. */
  onClipCreated: () => void
  /**
   * Called directly after a plain creation, but by way of the unsaved work check when the user
   * cancels.
   */
  onClose: () => void
}

/** Makes a clip of the stretch that the ticked lines of the transcript span. */
export function ClipFromTranscriptModal({
  recording,
  folders,
  onClipCreated,
  onClose,
}: ClipFromTranscriptModalProps) {
  const t = useTranslation()
  const transcript = useClipTranscript(recording)
  // Membership goes by object identity, so only entries taken from the loaded transcript can
  // match.
  const [ticked, setTicked] = useState<ReadonlySet<ClipTranscriptEntry>>(new Set())
  /** The selection of which a clip was made last. */
  const [saved, setSaved] = useState<ReadonlySet<ClipTranscriptEntry> | null>(null)
  const [details, setDetails] = useState<LineClipDetails>({ title: '', platform: 'youtube', folderId: '' })
  const [toRepurpose, setToRepurpose] = useState<RepurposedClip | null>(null)
  // Each toggle builds a new set from the latest one. That keeps quick clicks from overwriting
  // each other, lets the callback stay the same between renders, and gives every change a new
  // identity to compare with `saved`.
  const toggle = useCallback(
    (line: ClipTranscriptEntry) => setTicked((before) => new Set(toggled([...before], line))),
    [],
  )
  // Compares the sets by identity, not by content: ticking a line after saving and unticking it
  // again still counts as unsaved. A typed title alone does not count.
  const leave = useUnsavedWork(ticked.size > 0 && ticked !== saved)
  const cancel = () => void leave(onClose)
  const lines = transcript.data ?? []
  // Filtering the transcript, rather than listing the set, puts the selection in transcript order
  // whatever order the lines were ticked in.
  const selected = lines.filter((line) => ticked.has(line))

  // The callback decides what happens with the new clip, and it runs only after a successful save.
  const create = useAction(async (goOn: (clip: RepurposedClip) => void) => {
    const fault = findSelectionFault(selected)
    // A selection that cannot become a clip is reported before any request is made, and the ticks
    // stay for the user to adjust.
    if (fault) return void toast.error(fault)
    try {
      const clip = await createClip(draftOfLines(recording, selected, details))
      // This is the set from the render in which the action was started. Lines ticked while the
      // request was running are in a newer set and so still count as unsaved.
      setSaved(ticked)
      toast.success(t('Clip created and queued for processing. It will appear in your clips list shortly.'))
      // The parent hears of the clip before the next step, since that step may close this dialog.
      onClipCreated()
      goOn(clip)
    } catch (error) {
      logger.error('Failed to create clip:', error)
      // The dialog stays open with its ticks and details, so the user can try again at once.
      toast.error(t('Failed to create clip'))
    }
  })
  // Shared by both create buttons, so one cannot start a second clip while the other is still at
  // work.
  const isOff = create.isBusy || selected.length === 0

  // The parent is told even when only some variants were saved, because those exist too; the
  // success message is kept for a full set. The parameter hides the `saved` state of the component
  // here.
  function reportVariants(saved: 'all' | 'some') {
    onClipCreated()
    if (saved === 'all') toast.success(t('Repurposed clips created!'))
  }

  return (
    <ClipDialog
      title={t('Create Clip from Transcript')}
      description={t('Select segments from the transcript to create your clip')}
      className="max-w-3xl"
      onClose={cancel}
    >
      {lines.length > 0 ? (
        <LinePicker lines={lines} ticked={ticked} onToggle={toggle} />
      ) : (
        <NoLines transcript={transcript} />
      )}
      {!transcript.isPending && <Details details={details} folders={folders} onChange={setDetails} />}
      {!transcript.isPending && lineClipRatioOf(details.platform) !== '16:9' && <UncroppedNote />}
      <DialogFooter className="sm:flex-wrap sm:items-center">
        <SelectionSummary lines={lines} selected={selected} />
        <Button variant="ghost" onClick={cancel}>
          {t('Cancel')}
        </Button>
        <Button variant="outline" disabled={isOff} onClick={() => void create.run(setToRepurpose)}>
          <Sparkles aria-hidden />
          {t('Create & Repurpose')}
        </Button>
        <Button disabled={isOff} onClick={() => void create.run(() => onClose())}>
          {t('Create Clip')}
        </Button>
      </DialogFooter>
      {toRepurpose && (
        <RepurposeClipModal
          sourceClip={toRepurpose}
          onRepurposed={reportVariants}
          onClose={() => setToRepurpose(null)}
        />
      )}
    </ClipDialog>
  )
}
