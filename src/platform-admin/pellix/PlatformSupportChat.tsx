/*
 * Puts together the support chat page: the list of conversations, the transcript and the field for
 * the next question. One PellixChat object lives as long as the page and holds the conversation,
 * and the page draws whatever it currently shows. Questions and choices from the list go to that
 * object, and failures come back as rejected promises that become toasts. The width of the window
 * decides whether the list is a column or a drawer, and which bar offers its buttons.
 */
import { ChevronLeft, ChevronRight, PanelLeft, Plus, SendHorizontal } from 'lucide-react'
import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { focusWithoutKeyboard } from '@/components/forms/focusWithoutKeyboard'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { Spinner } from '@/components/ui/Spinner'
import { Textarea } from '@/components/ui/Textarea'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { logger } from '@/lib/logging/logger'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { toast } from '@/lib/toasts/toast'
import { AdminActionButton } from '../kit/controls'
import { AdminPageHeader } from '../kit/headers'
import { ChatTranscript } from './ChatTranscript'
import { ConversationList, useConversations } from './ConversationList'
import { PellixChat } from './pellixChat'

/** The list of conversations is open if there is room for it, and reset when that changes. */
function useSidePanel() {
  const isNarrow = useMediaQuery('(max-width: 1023px)')
  // The width is stored beside the open state, so that a later render can tell that the open state
  // was chosen for another width.
  const [panel, setPanel] = useState({ isNarrow, isOpen: !isNarrow })
  // Setting state while rendering makes React start this component again before its children are
  // drawn, so the old layout does not flash up. The comparison ends the repetition. Going from 800
  // to 1200 pixels, for example, turns narrow and closed into wide and open.
  if (panel.isNarrow !== isNarrow) setPanel({ isNarrow, isOpen: !isNarrow })
  return {
    ...panel,
    toggle: () => setPanel({ isNarrow, isOpen: !panel.isOpen }),
    // Closes the list when it lies over the chat. On a wide screen it leaves the column as it is,
    // so callers need not check the width.
    closeDrawer: () => setPanel({ isNarrow, isOpen: panel.isOpen && !isNarrow }),
  }
}

/**
 * Holds the draft itself, so typing does not draw the transcript again. The parent empties it from
 * outside by giving it a new key.
 */
function Composer({ isBusy, onSend }: { isBusy: boolean; onSend: (question: string) => void }) {
  const t = useTranslation()
  const field = useRef<HTMLTextAreaElement>(null)
  const [draft, setDraft] = useState('')
  const canSend = draft.trim() !== '' && !isBusy
  // The field is disabled while an answer arrives, which costs it the focus. This gives the focus
  // back afterwards, and also on the first render.
  useEffect(() => {
    if (!isBusy && field.current) focusWithoutKeyboard(field.current)
  }, [isBusy])
  // Reached by submitting the form and by the Enter key. The second way does not pass through the
  // button, so the check has to be repeated here and not just in the button's disabled state.
  function send(event: SyntheticEvent) {
    event.preventDefault()
    if (!canSend) return
    onSend(draft.trim())
    // Cleared at once, without waiting for the answer. If sending fails, the question is still in
    // the transcript.
    setDraft('')
  }
  const sendOnEnter = (event: KeyboardEvent) => {
    // Shift+Enter keeps its usual meaning of a new line. While an input method is composing, for
    // instance for Japanese, Enter confirms the characters and must not send a half-written
    // question.
    if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) send(event)
  }
  return (
    <form className="flex items-end gap-2 border-t p-3" onSubmit={send}>
      <Textarea
        ref={field}
        rows={1}
        className="max-h-32 min-h-11 resize-none py-2.5"
        aria-label={t('Message Halvo Pellix')}
        placeholder={t('Ask about users, recent deploys, system health...')}
        disabled={isBusy}
        value={draft}
        onChange={({ target }) => setDraft(target.value)}
        onKeyDown={sendOnEnter}
      />
      <Button
        type="submit"
        size="icon"
        className="size-11"
        aria-label={t('Send message')}
        disabled={!canSend}
      >
        {isBusy ? <Spinner /> : <SendHorizontal aria-hidden />}
      </Button>
    </form>
  )
}

type SidePanel = ReturnType<typeof useSidePanel>

/** Beside the list: the strip that folds it where there is room, the backdrop of its drawer where there is none. */
function PanelEdge({ panel: { isNarrow, isOpen, toggle } }: { panel: SidePanel }) {
  const t = useTranslation()
  // A closed drawer needs no backdrop. On a wide screen the strip stays, as it is the way to open
  // the list again.
  if (isNarrow && !isOpen) return null
  const Chevron = isOpen ? ChevronLeft : ChevronRight
  return (
    <button
      type="button"
      aria-label={isOpen ? t('Close conversations') : t('Open conversations')}
      onClick={toggle}
      className={
        isNarrow
          ? 'absolute inset-0 z-5 bg-black/50'
          : 'focus-ring grid w-6 shrink-0 place-items-center text-muted-foreground hover:bg-accent'
      }
    >
      {!isNarrow && <Chevron aria-hidden className="size-4" />}
    </button>
  )
}

/**
 * On a narrow screen this takes the place of the page header's action and of the strip beside the
 * list, both of which are left out there.
 */
function NarrowBar({ onOpenPanel, onStartNew }: { onOpenPanel: () => void; onStartNew: () => void }) {
  const t = useTranslation()
  return (
    <div className="flex items-center justify-between border-b p-1.5 text-sm font-semibold">
      <Button variant="ghost" size="icon" aria-label={t('Open conversations')} onClick={onOpenPanel}>
        <PanelLeft aria-hidden />
      </Button>
      {t('Support Chat')}
      <Button variant="ghost" size="icon" aria-label={t('New conversation')} onClick={onStartNew}>
        <Plus aria-hidden />
      </Button>
    </div>
  )
}

/** The staff's chat with Pellix, which looks things up on the platform. */
export default function PlatformSupportChat() {
  const t = useTranslation()
  // Made in the state initialiser so that later renders keep the same object. A new one for each
  // render would lose the conversation and any answer on its way.
  const [chat] = useState(() => new PellixChat())
  // Raised to remount the composer, which drops a half-written draft and puts the focus in the
  // field.
  const [composerKey, setComposerKey] = useState(0)
  const conversation = useLive(chat.conversation)
  const stored = useConversations()
  const panel = useSidePanel()

  // The new key matters when nothing else would change: starting anew from an empty conversation
  // still has to clear the draft.
  function startNew() {
    chat.startNew()
    setComposerKey(composerKey + 1)
    panel.closeDrawer()
  }
  // The drawer closes after the conversation has loaded. If loading fails it stays open beside the
  // toast, so that another one can be chosen.
  const open = (id: string) =>
    chat
      .open(id)
      .then(panel.closeDrawer, (failure) =>
        toast.error(describeFailure(t, failure, t('Failed to load conversation'))),
      )
  // The list is read again after an answer because a first question creates a conversation that it
  // does not hold yet. A failure is shown twice: in the transcript by the chat object, and as a
  // toast from here.
  const send = (question: string) =>
    chat.send(question).then(
      () => stored.refetch(),
      (failure) => {
        logger.error('[PlatformSupportChat] send failed:', failure)
        toast.error(describeFailure(t, failure, t('Support chat failed')))
      },
    )

  // The list gets a close callback just when it is a drawer, and that callback is also what makes
  // it lay itself over the chat. Both click handlers discard their promise with void, since open
  // and send handle rejections themselves.
  return (
    <>
      <AdminPageHeader
        title={t('Support')}
        subtitle={t('Halvo Pellix')}
        actions={
          !panel.isNarrow && (
            <AdminActionButton icon={Plus} label={t('New Conversation')} onClick={startNew} />
          )
        }
      />
      <Card className="relative isolate flex h-[clamp(340px,100dvh-180px,720px)] overflow-hidden lg:h-[clamp(420px,100dvh-210px,720px)]">
        {panel.isOpen && (
          <ConversationList
            conversations={stored.data?.conversations}
            currentId={conversation.id}
            onOpen={(id) => void open(id)}
            onStartNew={startNew}
            onClose={panel.isNarrow ? panel.toggle : undefined}
          />
        )}
        <PanelEdge panel={panel} />
        <div className="flex min-w-0 flex-1 flex-col">
          {panel.isNarrow && <NarrowBar onOpenPanel={panel.toggle} onStartNew={startNew} />}
          <ChatTranscript conversation={conversation} />
          <Composer
            key={composerKey}
            isBusy={conversation.isBusy}
            onSend={(question) => void send(question)}
          />
        </div>
      </Card>
    </>
  )
}
