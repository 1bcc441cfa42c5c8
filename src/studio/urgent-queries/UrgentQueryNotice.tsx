import { X } from 'lucide-react'
import { chatConversationKey, EVERYONE, partnerOf, timeOfMessage } from '@/audience/chat/messages/chatMessage'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { NoticeTime } from '../notices/NoticeTime'
import { chatOf } from '../panels/chat/chatOf'
import { useStudio } from '../state/useStudio'
import { urgentQueriesOf } from './UrgentQueries'

/** The oldest urgent chat message, with the way to answer it in its own conversation. */
export default function UrgentQueryNotice() {
  const t = useTranslation()
  const studio = useStudio()
  const queue = urgentQueriesOf(studio)
  const [query, ...others] = useLive(queue)
  if (!query) return null
  const { composer, viewer } = chatOf(studio)
  const channel = chatConversationKey(query, viewer.get().id)
  const name = query.user || t('Guest')
  const dismiss = () => queue.update((all) => all.filter(({ id }) => id !== query.id))
  const respond = () => {
    const partnerId = partnerOf(channel ?? '')
    if (partnerId) composer.openPrivate({ id: partnerId, name })
    else {
      composer.show(EVERYONE)
      composer.focusWanted.emit()
    }
    studio.panels.openPanel('chat')
    dismiss()
  }
  return (
    <div className="pointer-events-auto relative flex w-full max-w-md shrink-0 flex-col gap-3 rounded-xl border border-destructive/50 bg-popover p-4 shadow-float motion-safe:animate-rise">
      <div role="alert" className="min-w-0">
        <p className="pr-8 text-sm font-semibold">{t('🚨 Urgent Query Detected')}</p>
        <p className="truncate text-xs text-muted-foreground">
          {name} • {channel === EVERYONE ? t('Everyone') : t('Direct message')} •{' '}
          <NoticeTime at={timeOfMessage(query)} />
        </p>
        <p dir="auto" className="mt-2 line-clamp-3 text-sm wrap-anywhere">
          {query.message}
        </p>
      </div>
      <div className="flex items-center gap-2">
        <p aria-live="polite" className="grow text-xs text-muted-foreground tabular-nums">
          {others.length > 0 && t('{count} pending', { count: others.length + 1 })}
        </p>
        {others.length > 0 && (
          <Button size="sm" variant="ghost" onClick={() => queue.set([])}>
            {t('Dismiss all')}
          </Button>
        )}
        {channel && (
          <Button size="sm" onClick={respond}>
            {t('Respond Now')}
          </Button>
        )}
      </div>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Dismiss urgent query alert')}
        className="absolute top-2 right-2 text-muted-foreground"
        onClick={dismiss}
      >
        <X aria-hidden />
      </Button>
    </div>
  )
}
