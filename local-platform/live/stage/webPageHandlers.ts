import type { StageElement } from '@protocol/room/records'
import { normalizeWebOverlayConfig } from '@/elements/records/webOverlay'
import { signProxyToken, siteOf } from '../../services/web-pages/proxyTokens'
import { notThere } from '../socket/denied'
import type { Handlers, RoomCaller } from '../socket/roomCaller'

/** The token with which everybody in the room may load the site of a web page element, and no other. */
export const webPageToken = ({ live, room }: RoomCaller, element: StageElement): string =>
  signProxyToken(live.platform, {
    holder: `room ${room.id}`,
    site: siteOf(normalizeWebOverlayConfig(element).url),
  })

/** Renews that token while the page is on a stage of the room. */
export const webPageHandlers: Handlers = {
  'meeting-state:web-overlay-token': ({ elementId }, caller) => {
    const element = Object.values(caller.state.stages)
      .flatMap(({ elements }) => elements)
      .find(({ id, type }) => id === elementId && type === 'web_overlay')
    if (!element) throw notThere()
    return { token: webPageToken(caller, element) }
  },
}
