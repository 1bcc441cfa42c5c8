/*
 * Gives a recording's card its row of buttons and its menu. Which of them appear follows from the
 * recording's status, from whether there is something to watch and from whether the user may
 * change it. The work is done by the helpers for deleting, moving, downloading and sharing, which
 * report their own results. After a successful delete or move the card calls onChanged, since it
 * keeps no copy of the recording.
 */
import { Check, Download, Ellipsis, Library, Link2, Play, RefreshCw, Settings2, Trash2 } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { useTranslation } from '@/lib/language/translate'
import { CreateClipMenu } from '../CreateClipMenu'
import { deleteRecording } from '../files/deleteRecording'
import { downloadRecordingFile, showDownloadOutcome } from '../files/downloads'
import { FolderMark } from '../folders/FolderRail'
import { moveRecordingToFolder, type RecordingFolder } from '../folders/recordingFolders'
import { isViewOnly, type Recording } from '../record/recording'
import { recordingPagePath } from '../record/recordingRequests'
import { useBriefly } from '../sharing/useBriefly'
import { copyCardLink } from './copyCardLink'

export interface CardProps {
  recording: Recording
  folders: readonly RecordingFolder[]
  /** Staff look at a customer's library: every action is disabled. */
  isAccountView: boolean
  /**
   * Called by the sharing button, and also handed to copyCardLink, which may need the sharing
   * settings instead of copying.
   */
  onOpenSharing: (recording: Recording) => void
  /** Reads the list again. */
  onChanged: () => Promise<unknown>
}

/**
 * The common look of the secondary buttons, spread into each of them.
 */
const QUIET = { variant: 'ghost', size: 'sm' } as const

/**
 * Used by the buttons and by the menu, each with its own action state. A declined or failed delete
 * gives false, and && then skips reading the list again.
 */
function useDelete({ recording, onChanged }: CardProps) {
  const t = useTranslation()
  return useAction(async () => (await deleteRecording(t, recording)) && onChanged())
}

function CopyLinkButton({ recording, onOpenSharing }: CardProps) {
  const t = useTranslation()
  // The check mark and "Copied!" show for a moment, and only after copyCardLink has resolved to a
  // true value.
  const [isCopied, showCopied] = useBriefly()
  // The label follows the access type: a private recording offers to set up sharing, the others to
  // copy the link.
  const label = recording.access_type === 'private' ? t('Set Up Sharing') : t('Copy Share Link')
  return (
    <Button
      {...QUIET}
      onClick={() => void copyCardLink(recording, onOpenSharing).then((isDone) => isDone && showCopied())}
    >
      {isCopied ? <Check aria-hidden className="text-success" /> : <Link2 aria-hidden />}
      <span aria-live="polite">{isCopied ? t('Copied!') : label}</span>
    </Button>
  )
}

/** The buttons of a card. */
export function CardActions(props: CardProps) {
  const t = useTranslation()
  const navigate = useNavigate()
  const { recording, isAccountView: disabled, onOpenSharing } = props
  const { id, status, file_url: directUrl } = recording
  const remove = useDelete(props)
  // A recording that the user can merely view gets no clip, sharing or delete buttons, though it
  // can be opened and downloaded.
  const isOwn = !isViewOnly(recording)
  // Ready alone is not enough: there must be a file address. In the account view hasVideo also
  // counts, so with status ready, an empty address and hasVideo true the buttons show there,
  // disabled, while the same recording in the user's own library shows none of them.
  const isWatchable = status === 'ready' && (directUrl !== '' || (disabled && recording.hasVideo === true))
  // Used for each status but ready. The button leads to the recording's page in all cases; the
  // label just tells the owner of a failed recording that there is more to do there than look.
  const unreadyLabel = status === 'failed' && isOwn ? t('Attempt Recovery') : t('Check Status')
  // The copy button is left out of the account view altogether, as it takes no disabled flag.
  // Deleting from the row is offered for failed recordings; for others it is in the menu.
  return (
    <>
      <Button
        variant="outline"
        size="sm"
        className="mr-1"
        disabled={disabled}
        onClick={() => void navigate(recordingPagePath(id))}
      >
        {status === 'ready' ? (
          <Play aria-hidden className="size-3.5" />
        ) : (
          <RefreshCw aria-hidden className="size-3.5" />
        )}
        {status === 'ready' ? t('Open Recording') : unreadyLabel}
      </Button>
      {isWatchable && (
        <Button
          {...QUIET}
          disabled={disabled}
          onClick={() => void downloadRecordingFile({ recordingId: id, directUrl }).then(showDownloadOutcome)}
        >
          <Download aria-hidden />
          {t('Download')}
        </Button>
      )}
      {isWatchable && isOwn && (
        <>
          <CreateClipMenu {...QUIET} recording={recording} disabled={disabled} />
          {!disabled && <CopyLinkButton {...props} />}
          <Button
            {...QUIET}
            className="px-2"
            aria-label={t('Sharing')}
            title={t('Sharing')}
            disabled={disabled}
            onClick={() => onOpenSharing(recording)}
          >
            <Settings2 aria-hidden />
          </Button>
        </>
      )}
      {status === 'failed' && isOwn && (
        <Button
          {...QUIET}
          className="text-destructive"
          disabled={disabled || remove.isBusy}
          onClick={() => void remove.run()}
        >
          <Trash2 aria-hidden />
          {t('Delete Recording')}
        </Button>
      )}
    </>
  )
}

/** Moves a recording to a folder, or deletes it. */
export function CardMenu(props: CardProps) {
  const t = useTranslation()
  const { recording, folders, isAccountView, onChanged } = props
  const remove = useDelete(props)
  // Takes a folder, or null for none. When moveRecordingToFolder returns false, because of an
  // error or because nothing would change, the list is not read again.
  const move = useAction(
    async (folder: RecordingFolder | null) => (await moveRecordingToFolder(recording, folder)) && onChanged(),
  )
  // The place where the recording already is cannot be chosen: without a folder_id the first item
  // is disabled, and with "f1" the item of folder "f1" is. While a move runs, all targets are
  // disabled, so two moves cannot overtake each other.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          className="-m-1.5 text-muted-foreground"
          disabled={isAccountView}
          aria-label={t('Open recording actions for {title}', { title: recording.title })}
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="max-w-72">
        <DropdownMenuItem disabled={move.isBusy || !recording.folder_id} onSelect={() => void move.run(null)}>
          <Library aria-hidden />
          {t('Move to All Recordings')}
        </DropdownMenuItem>
        {folders.map((folder) => (
          <DropdownMenuItem
            key={folder.id}
            disabled={move.isBusy || folder.id === recording.folder_id}
            onSelect={() => void move.run(folder)}
          >
            <FolderMark color={folder.color} />
            <span className="truncate">{t('Move to {folder}', { folder: folder.name })}</span>
          </DropdownMenuItem>
        ))}
        <DropdownMenuSeparator />
        <DropdownMenuItem variant="destructive" onSelect={() => void remove.run()}>
          <Trash2 aria-hidden />
          {t('Delete')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
