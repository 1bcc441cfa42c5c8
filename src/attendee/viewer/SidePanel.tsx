/*
 * Draws the attendee's chat and questions as two tabs in a side panel. The caller holds the
 * choice: `panel` comes in, and `onPanel` carries a change of tab or a close back out. Everything
 * else is read from the shared viewer session, piece by piece, so the panel follows the room's
 * live values. Chat data goes on to `ViewerChatPanel`, while the questions panel is imported
 * separately and gets the attendee's identity.
 */
import { X } from 'lucide-react'
import { LoadBoundary } from '@/components/parts/LoadBoundary'
import { Button } from '@/components/ui/Button'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import { isAnsweredKind } from '@/elements/layer/isAnsweredKind'
import { useTranslation } from '@/lib/language/translate'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { readViewerAdmissionToken } from '../identity/viewerCredentials'
import { ViewerChatPanel } from './chat/ViewerChatPanel'
import { useViewerSession } from './useViewerSession'

const AudienceQaPanel = lazyExtra(async () => ({
  default: (await import('@/audience/questions/audience/AudienceQaPanel')).AudienceQaPanel,
}))

export type PanelName = 'chat' | 'qa'

export interface PanelChoice {
  /** Null while the panel is closed. */
  panel: PanelName | null
  onPanel: (panel: PanelName | null) => void
}

/**
 * The chat stays mounted while the other tab is chosen, so this class has to hide it. Without it,
 * both contents would share the column.
 */
const CONTENT = 'mt-0 flex min-h-0 flex-1 flex-col data-[state=inactive]:hidden'

function Chat() {
  const { room, typed } = useViewerSession()
  const { chat, joinState } = room
  // Moderating needs a finished join and an ack that says exactly true. A missing ack counts as no
  // permission.
  return (
    <ViewerChatPanel
      messages={useLive(chat.messages)}
      disabled={useLive(chat.isDisabled)}
      canModerateChat={useLive(joinState, ({ isJoined, ack }) => isJoined && ack?.canModerateChat === true)}
      typed={typed.message}
      onSend={chat.send}
      addressee={useLive(chat.addressee)}
      onEveryone={() => chat.addressee.set(null)}
      onRetry={chat.retry}
      onDelete={chat.delete}
    />
  )
}

/** Chat and questions. What was typed outlives a change of tab and a closed panel. */
export function SidePanel({ panel, onPanel }: PanelChoice) {
  const t = useTranslation()
  const { attendee, state, room, typed } = useViewerSession()
  // Only an explicit false takes the questions away. A session that is null or lacks the field
  // keeps the tab.
  const hasQuestions = useLive(room.mirror.session, (session) => session?.takesQuestions !== false)
  const hasGrant = useLive(state, ({ mediaToken }) => mediaToken !== null)
  // Where the chat is below the stage, it shrinks for an element that the attendee can answer.
  const hasCards = useMeetingState(({ activeElements }) =>
    activeElements.some(({ type }) => isAnsweredKind(type)),
  )
  // With such an element active and the chat chosen, the upright height drops from 56% to 32%. The
  // questions panel keeps its 56%.
  const makesRoom = hasCards && panel === 'chat'

  // A closed panel is hidden, not unmounted. The tab value then falls back to the chat, so the
  // chat stays mounted while the questions do not. The same fallback applies when questions are
  // switched off while `panel` is still 'qa'.
  return (
    <aside
      hidden={panel === null}
      aria-label={t('Chat and questions')}
      className={cn(
        'flex w-[min(22.5rem,45%)] shrink-0 flex-col overflow-hidden rounded-2xl border bg-card upright:w-full upright:rounded-b-none upright:border-x-0 upright:border-b-0 upright:focus-within:min-h-52 md:mr-3 md:mb-3',
        makesRoom ? 'upright:h-[32%]' : 'upright:h-[56%]',
      )}
    >
      <Tabs
        value={hasQuestions ? (panel ?? 'chat') : 'chat'}
        onValueChange={(name) => onPanel(name as PanelName)}
        className="flex min-h-0 flex-1 flex-col"
      >
        <div className="flex items-center gap-2 border-b p-2 squat:hidden">
          <TabsList className="flex-1 *:flex-1">
            <TabsTrigger value="chat">{t('Chat')}</TabsTrigger>
            {hasQuestions && <TabsTrigger value="qa">{t('Q&A')}</TabsTrigger>}
          </TabsList>
          <Button variant="ghost" size="icon" aria-label={t('Close')} onClick={() => onPanel(null)}>
            <X aria-hidden />
          </Button>
        </div>
        <TabsContent value="chat" forceMount className={CONTENT}>
          <Chat />
        </TabsContent>
        <TabsContent value="qa" className={CONTENT}>
          <LoadBoundary>
            <AudienceQaPanel
              fillHeight
              folderId={attendee.roomId}
              userName={attendee.name}
              userEmail={attendee.email}
              audiencePollingEnabled={hasGrant}
              viewerAdmissionToken={
                readViewerAdmissionToken(attendee.roomId, attendee.webinarId) ?? undefined
              }
              typed={typed.question}
            />
          </LoadBoundary>
        </TabsContent>
      </Tabs>
    </aside>
  )
}
