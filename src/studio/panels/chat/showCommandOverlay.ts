import type { ChatCommand } from '@/audience/chat/commands/chatCommands'
import type { LibraryElement } from '@/elements/records/common/elementRecord'
import { stageElementsOf } from '../../elements/StageElements'
import { libraryOf } from '../../elements/studioLibrary'
import type { Studio } from '../../state/Studio'

type Overlay = Extract<ChatCommand, { type: 'overlay' }>['value']

/** Hosts keep an NFT as a product or a picture, and say what it is in the element's name. */
const isNft = ({ type, name = '' }: LibraryElement) =>
  ['product_showcase', 'image'].includes(type) && /\bNFTs?\b/i.test(name)

const ASKED: Record<Overlay, (element: LibraryElement) => boolean> = {
  price_tracker: ({ type }) => type === 'crypto_ticker',
  nft_showcase: isNft,
  leaderboard: ({ type }) => type === 'leaderboard',
}

/**
 * Shows the host the library's first element that a chat command asks for. Anybody can send one, so only the host puts
 * on everybody's stage what they have prepared. It never replaces one of its kind, nor a preview.
 */
export async function showCommandOverlay(studio: Studio, overlay: Overlay): Promise<void> {
  const { store } = libraryOf(studio)
  await store.loaded()
  const stage = stageElementsOf(studio)
  const element = store.get().elements.find(ASKED[overlay])
  if (element && !stage.get().some((shown) => shown.element.type === element.type))
    stage.activateElement(element, { broadcast: false })
}
