import type { OxaAbout } from '@protocol/oxa/records'
import { createSignal } from '@/lib/live/Live'

export interface AskOxaRequest {
  /** The meeting or recording to talk about; without one the drawer keeps its thread. */
  about?: Partial<OxaAbout> | null
  text?: string
  /** Asks the text at once, instead of putting it into the question box. */
  send?: boolean
}

const requests = createSignal<[AskOxaRequest]>()

/** Opens the assistant's drawer, where the page has one. */
export const openAskOxa = (request: AskOxaRequest = {}): void => requests.emit(request)

export const subscribeAskOxa = requests.subscribe
