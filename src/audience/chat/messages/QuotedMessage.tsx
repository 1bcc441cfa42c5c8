/*
 * Draws a quote of the answered message, cut to two lines, with the name before the text. A
 * missing name becomes 'Participant' and an empty text 'Attachment'. The deleted state is checked
 * before the text, so the words of a deleted message are not quoted.
 */
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { ChatMessage } from './chatMessage'

interface QuotedMessageProps {
  quoted: Partial<Pick<ChatMessage, 'user' | 'message' | 'isDeleted'>>
  className?: string
}

/** What a message answers, above its text. */
export function QuotedMessage({ quoted: { user, message, isDeleted }, className }: QuotedMessageProps) {
  const t = useTranslation()
  return (
    <p
      className={cn(
        'line-clamp-2 border-l-2 border-primary/60 pl-2 text-xs text-muted-foreground wrap-anywhere',
        className,
      )}
    >
      <span className="font-medium text-foreground/80">
        {t('Replying to {name}:', { name: user || t('Participant') })}
      </span>{' '}
      {isDeleted ? t('Message deleted') : message || t('Attachment')}
    </p>
  )
}
