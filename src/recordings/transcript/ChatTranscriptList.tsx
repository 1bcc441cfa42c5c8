/*
 * Lists the chat messages of a recorded session, with an optional button that saves them as a
 * file. Text, sender, time, image and file are read from each raw message through helpers shared
 * with the transcript files. Links from messages pass through safeLink before they reach the page,
 * and a message left with nothing to show gets a placeholder.
 */
import { Download, MessageSquare, Paperclip } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { recordingIdOf } from '../record/recording'
import {
  chatTimeOf,
  downloadChatTranscript,
  getChatMessageFile,
  getChatMessageImage,
  getChatMessageText,
  getChatSenderName,
} from './transcriptFiles'

function Message({ message }: { message: AnyRecord }) {
  const t = useTranslation()
  // The filtered address serves both as the image source and as the link around it, so a rejected
  // one removes both.
  const [said, image] = [getChatMessageText(message), safeLink(getChatMessageImage(message))]
  const file = getChatMessageFile(message)
  // The file's name is shown only together with a usable link. A message whose only content is a
  // file with a rejected link therefore reads as empty.
  const fileLink = safeLink(file?.url)
  // Long messages scroll within half the height of the window instead of pushing the others away.
  // Links open in a new tab without giving that page a handle on this one or a referrer.
  return (
    <li className="rounded-lg bg-muted/60 px-3 py-2.5 text-sm">
      <p className="flex items-baseline justify-between gap-3 text-xs">
        <span className="truncate font-semibold">{getChatSenderName(message, t('Unknown'))}</span>
        <span className="shrink-0 text-muted-foreground tabular-nums">{chatTimeOf(message)}</span>
      </p>
      {said && (
        <p className="mt-1 max-h-[50vh] overflow-y-auto whitespace-pre-wrap text-foreground/85 wrap-anywhere">
          {said}
        </p>
      )}
      {image && (
        <a
          href={image}
          target="_blank"
          rel="noopener noreferrer"
          className="focus-ring mt-2 inline-block rounded-md"
        >
          <img src={image} alt={t('attachment')} loading="lazy" className="max-h-40 rounded-md" />
        </a>
      )}
      {fileLink && (
        <a
          href={fileLink}
          target="_blank"
          rel="noopener noreferrer"
          className="focus-ring mt-1 inline-flex max-w-full items-center gap-1.5 rounded-md font-medium text-primary hover:underline"
        >
          <Paperclip aria-hidden className="size-3.5 shrink-0" />
          <span className="truncate">{file?.name || t('attachment')}</span>
        </a>
      )}
      {!said && !image && !fileLink && (
        <p className="mt-1 text-muted-foreground italic">{t('(empty message)')}</p>
      )}
    </li>
  )
}

/** What was written in the chat of a recorded session. */
export function ChatTranscriptList({
  messages = [],
  allowExport = true,
}: {
  /**
   * A missing list is treated like an empty one, which shows the empty state and no download
   * button.
   */
  messages?: readonly AnyRecord[]
  /**
   * Left out, it allows the download; the messages themselves are shown either way.
   */
  allowExport?: boolean
}) {
  const t = useTranslation()
  if (messages.length === 0) {
    return (
      <EmptyState
        className="h-full justify-center"
        icon={MessageSquare}
        title={t('No chat messages')}
        message={t('Messages sent during the meeting appear here')}
      />
    )
  }
  // The download gets the raw messages, not what is drawn, so the file's format is up to the
  // helper. Each row is keyed by the message's id and falls back to its place when there is none;
  // that holds as long as messages are not reordered or inserted.
  return (
    <div className="flex flex-col gap-3 p-3">
      {allowExport && (
        <Button variant="outline" className="w-full" onClick={() => downloadChatTranscript(messages)}>
          <Download aria-hidden />
          {t('Download Chat Transcript')}
        </Button>
      )}
      <ul className="flex flex-col gap-2">
        {messages.map((message, index) => (
          <Message key={recordingIdOf(message) || index} message={message} />
        ))}
      </ul>
    </div>
  )
}
