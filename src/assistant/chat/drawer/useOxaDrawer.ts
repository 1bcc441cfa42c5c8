import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { createLiveRecord } from '@/lib/live/Live'
import type { AskOxaRequest } from '../openAskOxa'
import { isSameOxaAbout, normalizeOxaAbout, OxaConversationStore } from './OxaConversationStore'

interface DrawerState {
  isOpen: boolean
  view: 'chat' | 'history'
  /** The text of the question box. */
  draft: string
}

function createDrawer(onActed: () => void) {
  const conversation = new OxaConversationStore(onActed)
  const state = createLiveRecord<DrawerState>({ isOpen: false, view: 'chat', draft: '' })
  return {
    conversation,
    state,
    /**
     * Opens the drawer. While an answer is being written, a new question waits in the question box.
     */
    open(request: AskOxaRequest) {
      const about = normalizeOxaAbout(request.about)
      if (about && !isSameOxaAbout(conversation.get().thread.about, about)) conversation.startOver(about)
      const question = request.text?.trim() ?? ''
      const isAsked = request.send === true && conversation.ask(question)
      state.patch({ isOpen: true, view: 'chat', ...(question && !isAsked && { draft: question }) })
    },
  }
}

export type OxaDrawer = ReturnType<typeof createDrawer>

/** The drawer's state. It survives closing the drawer, and each new request opens it. */
export function useOxaDrawer(request: AskOxaRequest): OxaDrawer {
  const queries = useQueryClient()
  const [drawer] = useState(() => createDrawer(() => void queries.invalidateQueries()))
  const open = useEffectEvent(() => drawer.open(request))
  useEffect(() => {
    // The drawer opens a moment later, so that the dialog which asked for it can release the focus
    // first.
    const timer = setTimeout(open)
    return () => clearTimeout(timer)
  }, [request])
  useEffect(() => drawer.conversation.stop, [drawer])
  return drawer
}
