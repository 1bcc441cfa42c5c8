/*
 * Draws whatever a chat message carries besides its text: a picture with a large preview, or a row
 * with a file's name, size and download button. The exported fragment looks at the message's image
 * and file fields on their own, so a message with both shows both. Pictures and files save through
 * the same download helper, which checks the address again for itself. The row layout is exported
 * too, and takes its icon and end button from whoever uses it. Only the picture holds state,
 * namely whether its address failed to load.
 */
import { Download, FileText, ImageOff } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { Dialog, DialogContent, DialogTitle, DialogTrigger } from '@/components/ui/Dialog'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import type { ChatAttachmentFile, ChatMessage } from '../messages/chatMessage'
import { fileSizeLabel } from './attachmentFiles'
import { downloadChatAttachment } from './downloadChatAttachment'

interface FileRowProps {
  name: string
  size?: number | null
  /** Follows the size. */
  note?: string
  /** In place of the file icon. */
  picture?: ReactNode
  /** The button at the end. */
  children: ReactNode
}

/** A file by name and size, in a message or a draft. */
export function FileRow({ name, size, note, picture, children }: FileRowProps) {
  // The size label is an empty string when the size is not known, and the filter drops it together
  // with its separator. A size of 12 KB reads "12 KB · until the session ends", an unknown one
  // just "until the session ends".
  return (
    <div className="flex items-center gap-2.5 rounded-lg border bg-background/50 p-1.5 pl-2">
      <span className="grid size-9 shrink-0 place-items-center overflow-hidden rounded-md bg-primary/15 text-primary">
        {picture ?? <FileText aria-hidden className="size-4.5" />}
      </span>
      <div className="min-w-0 flex-1">
        <p title={name} className="truncate text-sm font-medium">
          {name}
        </p>
        <p className="text-xs text-muted-foreground tabular-nums">
          {[fileSizeLabel(size), note].filter(Boolean).join(' · ')}
        </p>
      </div>
      {children}
    </div>
  )
}

/** The file of a message, to download. */
function MessageFile({ file: { url, name, size } }: { file: ChatAttachmentFile }) {
  const t = useTranslation()
  // An empty name is treated like a missing one, here and below. The download then gets undefined
  // instead of "", so the helper's default file name applies.
  const label = name ? t('Download {name}', { name }) : t('Download attachment')
  return (
    <FileRow name={name || t('Attachment')} size={size} note={t('until the session ends')}>
      <Button
        variant="ghost"
        size="icon"
        aria-label={label}
        title={t('Download')}
        onClick={() => void downloadChatAttachment(url, name || undefined)}
      >
        <Download aria-hidden />
      </Button>
    </FileRow>
  )
}

/** The picture of a message; a press shows it large. */
function MessageImage({ url, messageId }: { url: string; messageId: string }) {
  const t = useTranslation()
  // Once set, this stays set while the component is mounted: the sentence replaces the preview and
  // both download buttons, and the picture is not tried again.
  const [hasFailed, setHasFailed] = useState(false)
  const src = safeLink(url)
  // Serves as the large picture's alt text and as the base of the saved name: message m7 gives
  // chat-image-m7, saved as chat-image-m7.png.
  const name = `chat-image-${messageId || 'attachment'}`
  // Hands over the raw address, not src, because the helper runs safeLink itself.
  const download = () => void downloadChatAttachment(url, `${name}.png`)
  // An address that safeLink turns down ends in the same sentence as a picture that fails to load.
  // This return has to stay below the hooks, which React needs to run in the same order on each
  // render.
  if (!src || hasFailed)
    return (
      <p className="flex items-center gap-2 text-xs text-muted-foreground">
        <ImageOff aria-hidden className="size-4" />
        {t('This picture could not be loaded.')}
      </p>
    )
  return (
    <div className="relative w-fit max-w-full">
      <Dialog>
        <DialogTrigger
          aria-label={t('Open chat attachment preview')}
          className="focus-ring block cursor-zoom-in overflow-hidden rounded-lg border bg-background/50"
        >
          <img
            src={src}
            alt={t('Uploaded')}
            loading="lazy"
            referrerPolicy="no-referrer"
            className="max-h-56 min-h-20 min-w-24 object-contain"
            onError={() => setHasFailed(true)}
          />
        </DialogTrigger>
        <DialogContent aria-describedby={undefined} className="flex flex-col gap-4 sm:max-w-4xl">
          <DialogTitle className="text-base">{t('Attachment')}</DialogTitle>
          <img
            src={src}
            alt={name}
            referrerPolicy="no-referrer"
            className="max-h-[70dvh] min-h-0 w-full rounded-lg object-contain"
          />
          <Button variant="outline" className="self-end" onClick={download}>
            <Download aria-hidden />
            {t('Download')}
          </Button>
        </DialogContent>
      </Dialog>
      <button
        type="button"
        aria-label={t('Download')}
        title={t('Download')}
        className="focus-ring absolute right-1.5 bottom-1.5 grid size-8 place-items-center rounded-lg bg-black/60 text-white transition-colors after:absolute after:-inset-1.5 hover:bg-black/80"
        onClick={download}
      >
        <Download aria-hidden className="size-4" />
      </button>
    </div>
  )
}

/** What a message carries besides its text. */
export const MessageAttachments = ({ message: { id, image, file } }: { message: ChatMessage }) => (
  <>
    {image && <MessageImage url={image} messageId={id} />}
    {file?.url && <MessageFile file={file} />}
  </>
)
