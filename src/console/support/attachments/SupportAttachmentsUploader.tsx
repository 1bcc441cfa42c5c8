/*
 * Lets a support form collect files and shows how each one is doing. The hook creates the
 * SupportAttachments store and ties it to the life of the calling component, while the uploader
 * only displays a store it is given. Picked, dropped and pasted files all go through one add
 * function, which passes on the limits known at that moment. The store then checks and uploads
 * them, and its live entries redraw the rows.
 */
import { useQuery } from '@tanstack/react-query'
import { Paperclip } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { SUPPORT_ATTACHMENT_TYPES } from '@protocol/support'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { fetchSupportLimits } from '../supportApi'
import { SupportAttachmentRow } from './SupportAttachmentRow'
import { formatAttachmentSize, readSupportLimits, SupportAttachments } from './SupportAttachments'
import { useFileZone } from './useFileZone'

/** The files of a form, for as long as the form is mounted. */
export function useSupportAttachments(): SupportAttachments {
  // The initializer gives one store for all renders, so uploads in progress aren't lost when the
  // form redraws.
  const [attachments] = useState(() => new SupportAttachments())
  // Unmounting aborts uploads and deletes files that no ticket has claimed. A successful submit
  // must therefore call claimAttachments before the form goes away.
  useEffect(() => () => attachments.discard(), [attachments])
  return attachments
}

interface SupportAttachmentsUploaderProps {
  /**
   * Owned by the caller: unmounting the uploader alone discards nothing.
   */
  attachments: SupportAttachments
  disabled?: boolean
  className?: string
  /** The id of the button that opens the file picker, for its label. */
  id?: string
}

/** The attachments field of every support form: pick, drop or paste screenshots and clips. */
export function SupportAttachmentsUploader({
  attachments,
  disabled = false,
  className,
  id,
}: SupportAttachmentsUploaderProps) {
  const t = useTranslation()
  const root = useRef<HTMLDivElement>(null)
  const picker = useRef<HTMLInputElement>(null)
  const entries = useLive(attachments.entries)
  const { data } = useQuery({ ...ASKED_ONCE, queryKey: ['support-limits'], queryFn: fetchSupportLimits })
  // Until the query has data, readSupportLimits falls back to its defaults. Files are checked
  // once, when added, so limits that arrive later don't change the verdict on earlier files.
  const limits = readSupportLimits(data)
  const add = (files: readonly File[]) => attachments.add(files, limits)
  // Drop and paste don't pass through the button, so they need the disabled flag separately.
  const isDragActive = useFileZone(root, { isDisabled: disabled, onFiles: add })
  return (
    <div ref={root} className={cn('flex flex-col gap-2', className)}>
      <button
        id={id}
        type="button"
        disabled={disabled}
        onClick={() => picker.current?.click()}
        className={cn(
          'focus-ring flex items-center gap-3 rounded-lg border border-dashed border-input p-3 text-left transition-colors hover:bg-accent/50 disabled:opacity-50',
          isDragActive && 'border-primary bg-primary/10',
        )}
      >
        <Paperclip aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <span>
          <span className="block text-sm font-medium">
            {t('Choose, drop or paste screenshots and clips')}
          </span>
          <span className="block text-xs text-muted-foreground">
            {t('Up to {count} files of {size} each', {
              count: limits.maxAttachments,
              size: formatAttachmentSize(limits.maxFileSize),
            })}
          </span>
        </span>
      </button>
      <input
        ref={picker}
        hidden
        multiple
        type="file"
        accept={SUPPORT_ATTACHMENT_TYPES.join(',')}
        onChange={({ target }) => {
          // The files are copied into an array first, because the reset below empties the input's
          // list.
          add([...(target.files ?? [])])
          // Without the reset, picking the same file again after removing it would fire no change
          // event.
          target.value = ''
        }}
      />
      {entries.length > 0 && (
        <ul className="flex flex-col gap-2">
          {entries.map((entry) => (
            <SupportAttachmentRow
              key={entry.id}
              attachment={entry}
              disabled={disabled}
              onRemove={(entryId) => attachments.remove(entryId)}
            />
          ))}
        </ul>
      )}
    </div>
  )
}
