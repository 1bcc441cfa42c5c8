import { CopyButton } from '@/components/clipboard/CopyButton'
import { useTranslation } from '@/lib/language/translate'

interface UnsentLine {
  id: string
  message: string
  _waiting?: boolean
}

/** Keeps on the screen what somebody wrote in the chat and the room has not confirmed. */
export function UnsentChatWords({ lines = [] }: { lines?: readonly UnsentLine[] }) {
  const t = useTranslation()
  if (lines.length === 0) return null
  return (
    <section
      data-testid="unsent-chat-words"
      className="flex w-full max-w-md flex-col items-start gap-3 rounded-xl border bg-card p-4 text-left"
    >
      <h2 className="text-xs text-muted-foreground">
        {lines.every((line) => line._waiting)
          ? t(
              'Not sent yet: these words go the moment you are let in. They are kept here so nothing is lost.',
            )
          : t('These words may not have reached the room. They are kept here so nothing is lost.')}
      </h2>
      <ul className="flex max-h-48 flex-col gap-2 overflow-y-auto whitespace-pre-wrap wrap-anywhere">
        {lines.map(({ id, message }) => (
          <li key={id}>{message}</li>
        ))}
      </ul>
      <CopyButton size="sm" value={lines.map(({ message }) => message).join('\n')} />
    </section>
  )
}
