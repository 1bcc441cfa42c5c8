import { createContext, use, useCallback, useState, useSyncExternalStore, type ReactNode } from 'react'
import { createSignal } from '@/lib/live/Live'

/** What a person has written but not sent; `drafts` by conversation, in the composer's form. */
export interface ChatComposerState<Draft = unknown> {
  channel: string
  drafts: Readonly<Record<string, Draft>>
}

const EMPTY_COMPOSER: ChatComposerState<never> = Object.freeze({
  channel: 'Everyone',
  drafts: Object.freeze({}),
})

type Change = (state: ChatComposerState) => ChatComposerState

interface ComposerStore {
  get: (key: string) => ChatComposerState
  update: (key: string, change: Change) => void
  subscribe: (onChange: () => void) => () => void
}

function createComposerStore(): ComposerStore {
  const states = new Map<string, ChatComposerState>()
  const changed = createSignal()
  const get = (key: string) => states.get(key) ?? EMPTY_COMPOSER
  return {
    get,
    update(key, change) {
      states.set(key, change(get(key)))
      changed.emit()
    },
    subscribe: changed.subscribe,
  }
}

const ComposerContext = createContext<ComposerStore | null>(null)

/** Keeps drafts while the panels below it come and go. */
export function ChatComposerProvider({ children }: { children: ReactNode }) {
  const [store] = useState(createComposerStore)
  return <ComposerContext value={store}>{children}</ComposerContext>
}

/**
 * The composer of one chat and the way to change it. Without a provider the drafts live as long as the component;
 * without a key nothing is kept.
 */
export function useChatComposerDraft<Draft = unknown>(key: string | null | undefined) {
  const shared = use(ComposerContext)
  const [own] = useState(createComposerStore)
  const store = shared ?? own
  const state = useSyncExternalStore(store.subscribe, () => (key ? store.get(key) : EMPTY_COMPOSER))
  const update = useCallback(
    (change: (state: ChatComposerState<Draft>) => ChatComposerState<Draft>) => {
      if (key) store.update(key, change as Change)
    },
    [store, key],
  )
  return [state as ChatComposerState<Draft>, update] as const
}
