/*
 * Draws one attachment as a list item with a thumbnail, name, size, state and remove button. The
 * row keeps no state: the entry's "at" value picks both the thumbnail and the status line, so an
 * update of the entry redraws both. Removing only reports the id, and the owner of the list does
 * the rest.
 */
import { Check, Film, ImageIcon, X } from 'lucide-react'
import { useCallback } from 'react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { formatAttachmentSize, type SupportAttachmentEntry } from './SupportAttachments'

function Preview({ file }: { file: File }) {
  // React runs this when the image mounts, and runs the returned cleanup when it unmounts or the
  // callback changes. Upload progress replaces the entry but keeps its File, so depending on the
  // file alone spares a new object URL at every step.
  const show = useCallback(
    (picture: HTMLImageElement) => {
      const url = URL.createObjectURL(file)
      picture.src = url
      // An object URL keeps its file alive until it is revoked or the page goes away.
      return () => URL.revokeObjectURL(url)
    },
    [file],
  )
  return <img ref={show} alt="" className="size-10 object-cover" />
}

function Thumbnail({ attachment }: { attachment: SupportAttachmentEntry }) {
  // A failed file gets an icon because it may have been refused for its type or size, so a preview
  // might not be drawable.
  const isVideo = attachment.file.type.startsWith('video/')
  const Icon = isVideo ? Film : ImageIcon
  return (
    <span className="grid size-10 shrink-0 place-items-center overflow-hidden rounded-md bg-muted text-muted-foreground">
      {isVideo || attachment.at === 'failed' ? (
        <Icon aria-hidden className="size-4" />
      ) : (
        <Preview file={attachment.file} />
      )}
    </span>
  )
}

function Status({ attachment }: { attachment: SupportAttachmentEntry }) {
  const t = useTranslation()
  // The early returns leave only queued and uploading entries for the progress display below.
  if (attachment.at === 'failed')
    return (
      <p role="alert" className="text-xs text-destructive">
        {t(attachment.error, attachment.errorVars)}
      </p>
    )
  if (attachment.at === 'uploaded')
    return (
      <p className="flex items-center gap-1 text-xs text-success">
        <Check aria-hidden className="size-3" />
        {t('Attached')}
      </p>
    )
  // Progress is a fraction: 0.426 shows as 43%. From 0.995 on it rounds to 100, and the text
  // changes to "Uploading..." while the answer is still awaited. A queued file shows 0%.
  const percent = attachment.at === 'uploading' ? Math.round(attachment.progress * 100) : 0
  return (
    <p className="flex items-center gap-2 text-xs text-muted-foreground tabular-nums">
      <Spinner className="size-3" />
      {percent < 100 ? `${percent}%` : t('Uploading...')}
      <span aria-hidden className="h-1 flex-1 overflow-hidden rounded-full bg-muted">
        <span className="block h-full bg-primary transition-[width]" style={{ width: `${percent}%` }} />
      </span>
    </p>
  )
}

interface SupportAttachmentRowProps {
  attachment: SupportAttachmentEntry
  onRemove: (id: string) => void
  disabled: boolean
}

/**
 * Removal is offered in every state, since SupportAttachments.remove aborts a running upload and
 * deletes an uploaded file.
 */
export function SupportAttachmentRow({ attachment, onRemove, disabled }: SupportAttachmentRowProps) {
  const t = useTranslation()
  const { name, size } = attachment.file
  return (
    <li className="flex items-center gap-3 rounded-lg border p-2">
      <Thumbnail attachment={attachment} />
      <div className="min-w-0 flex-1">
        <p className="flex items-baseline gap-2 text-sm">
          <span title={name} className="truncate">
            {name}
          </span>
          <span className="shrink-0 text-xs text-muted-foreground">{formatAttachmentSize(size)}</span>
        </p>
        <Status attachment={attachment} />
      </div>
      <Button
        type="button"
        variant="ghost"
        size="icon"
        aria-label={t('Remove {name}', { name })}
        disabled={disabled}
        onClick={() => onRemove(attachment.id)}
      >
        <X aria-hidden />
      </Button>
    </li>
  )
}
