import type { ChatCommand } from '@/audience/chat/commands/chatCommands'
import { stageElementsOf } from '../../elements/StageElements'
import { libraryOf } from '../../elements/studioLibrary'
import type { Studio } from '../../state/Studio'

type Overlay = Extract<ChatCommand, { type: 'overlay' }>['value']

const ELEMENT_KINDS: Record<Overlay, string> = {
  price_tracker: 'crypto_ticker',
  nft_showcase: 'nft_showcase',
  leaderboard: 'leaderboard',
}

/** Shows the library's first element of the kind that a chat command asks for. It never replaces one, nor a preview. */
export async function showCommandOverlay(studio: Studio, overlay: Overlay): Promise<void> {
  const kind = ELEMENT_KINDS[overlay]
  const { store } = libraryOf(studio)
  await store.loaded()
  const stage = stageElementsOf(studio)
  const element = store.get().elements.find(({ type }) => type === kind)
  if (element && !stage.get().some((shown) => shown.element.type === kind)) stage.activateElement(element)
}
