/*
 * Puts the drawer together: a side sheet with the header above either the chat or the list of
 * earlier chats. One drawer object carries the conversation and the view state down to all parts,
 * and they change it directly instead of through local copies. The text box ref is created at the
 * top, because opening the sheet, starting a new chat and taking up a draft each move the focus
 * there.
 */
import { useEffect, useRef, type RefObject } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '@/components/ui/Button'
import { Dialog } from '@/components/ui/Dialog'
import { SideSheetContent } from '@/components/ui/SideSheet'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { matchesMediaQuery } from '@/lib/look/mediaQueries'
import type { AskOxaRequest } from '../openAskOxa'
import { OxaChatHistory } from './OxaChatHistory'
import { OxaChatLog } from './OxaChatLog'
import { OxaComposer } from './OxaComposer'
import { OxaDrawerHeader } from './OxaDrawerHeader'
import { OxaWelcome } from './OxaWelcome'
import { useOxaDrawer, type OxaDrawer } from './useOxaDrawer'

/** On touch screens the focus would open the keyboard. */
function focusWithFinePointer(box: HTMLElement | null) {
  if (matchesMediaQuery('(pointer: fine)')) box?.focus({ preventScroll: true })
}

/**
 * Names the subject of the thread. The drop button needs onDrop, which the chat gives while the
 * thread is empty, so a subject cannot be removed from under messages already exchanged.
 */
function AboutBar({ name, onDrop }: { name: string; onDrop?: () => void }) {
  const t = useTranslation()
  return (
    <div className="flex min-h-10 shrink-0 items-center gap-2 border-b bg-primary/8 pr-2 pl-4 text-xs">
      <p className="flex-1 truncate font-medium">{t('About {name}', { name: name || t('this meeting') })}</p>
      {onDrop && (
        <Button variant="ghost" size="sm" className="text-xs text-muted-foreground" onClick={onDrop}>
          {t('Ask about anything instead')}
        </Button>
      )}
    </div>
  )
}

function ChatView({
  drawer: { conversation, state },
  box,
}: {
  drawer: OxaDrawer
  box: RefObject<HTMLTextAreaElement | null>
}) {
  const t = useTranslation()
  const navigate = useNavigate()
  const { thread, live, loading } = useLive(conversation)
  const draft = useLive(state, (drawer) => drawer.draft)
  // A loading thread has no messages yet either; without the second check the welcome would flash
  // before the saved chat appears.
  const isEmpty = thread.messages.length === 0 && !loading
  // Runs on mount, which also covers coming back from the history, where the text box did not
  // exist.
  useEffect(() => focusWithFinePointer(box.current), [box])
  const offerDraft = (text: string) => {
    state.patch({ draft: text })
    // Waits a frame so that the box holds the new draft; set earlier, the caret position would be
    // applied to the old text.
    requestAnimationFrame(() => {
      box.current?.focus()
      box.current?.setSelectionRange(text.length, text.length)
    })
  }
  const followLink = (path: string) => {
    // Closes first, so the drawer does not cover the page that the link opens. The thread is kept.
    state.patch({ isOpen: false })
    void navigate(path)
  }
  return (
    <>
      {thread.about && (
        <AboutBar name={thread.about.name} onDrop={isEmpty ? () => conversation.startOver() : undefined} />
      )}
      {isEmpty ? (
        <OxaWelcome about={thread.about} onAsk={conversation.ask} onDraft={offerDraft} />
      ) : (
        <OxaChatLog
          thread={thread}
          live={live}
          loading={loading}
          onRetry={conversation.retry}
          onDecide={conversation.decide}
          onNavigate={followLink}
        />
      )}
      <OxaComposer
        inputRef={box}
        value={draft}
        placeholder={thread.about ? t('Ask about this meeting…') : t('Ask Oxa anything…')}
        onChange={(typed) => state.patch({ draft: typed })}
        onSend={() => conversation.ask(draft) && state.patch({ draft: '' })}
        onStop={live ? conversation.stop : undefined}
      />
    </>
  )
}

function HistoryView({ drawer: { conversation, state } }: { drawer: OxaDrawer }) {
  const currentId = useLive(conversation, ({ thread }) => thread.id)
  const open = (id: string) => {
    state.patch({ view: 'chat' })
    // Picking the chat that is already open just returns to it, so a running answer is not cut off
    // by a reload.
    if (id !== currentId) void conversation.resume(id)
  }
  // Reads the id at the moment of the call, not from the last render, so a delete reported after a
  // switch leaves the newer thread alone.
  const forget = (id: string) => id === conversation.get().thread.id && conversation.startOver()
  return <OxaChatHistory currentId={currentId} onOpen={open} onDeleted={forget} />
}

export default function OxaDrawerPanel({ request }: { request: AskOxaRequest }) {
  const drawer = useOxaDrawer(request)
  const { conversation, state } = drawer
  const [isOpen, isHistory] = useLive(state, (now) => [now.isOpen, now.view === 'history'])
  const panel = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLTextAreaElement>(null)
  const startNewChat = () => {
    conversation.startOver()
    state.patch({ draft: '', view: 'chat' })
    // Needed when the chat is already on screen, as its mount effect does not run again. From the
    // history the box is still null here, and that effect sets the focus instead.
    focusWithFinePointer(box.current)
  }
  const placeFocus = (event: Event) => {
    // Replaces the sheet's own choice of first focus. The panel takes it, so focus is inside the
    // drawer on touch screens too, and with a fine pointer it moves on to the text box.
    event.preventDefault()
    panel.current?.focus({ preventScroll: true })
    focusWithFinePointer(box.current)
  }
  // In the history Escape goes back one level: cancelling the event keeps the sheet open. In the
  // chat the event passes, and the sheet closes as usual.
  const leaveHistory = (event: KeyboardEvent) => {
    if (!isHistory) return
    event.preventDefault()
    state.patch({ view: 'chat' })
  }
  return (
    <Dialog open={isOpen} onOpenChange={() => state.patch({ isOpen: false })}>
      <SideSheetContent
        ref={panel}
        data-ask-oxa
        closeButton={false}
        className="w-full max-w-none gap-0 overflow-hidden p-0 pt-(--hv-top-inset) max-sm:border-0 sm:w-110"
        onOpenAutoFocus={placeFocus}
        onEscapeKeyDown={leaveHistory}
      >
        <OxaDrawerHeader drawer={drawer} onNewChat={startNewChat} />
        {isHistory ? <HistoryView drawer={drawer} /> : <ChatView drawer={drawer} box={box} />}
      </SideSheetContent>
    </Dialog>
  )
}
