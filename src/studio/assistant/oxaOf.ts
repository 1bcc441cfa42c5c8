import { answerOxaRequests } from '@/assistant/live/room-tools/answerOxaRequests'
import { canCommandOxa } from '@/assistant/live/session/oxaPresence'
import { OxaSession } from '@/assistant/live/session/OxaSession'
import { deriveLive } from '../state/deriveLive'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'

/** The room's assistant, as this page follows her. */
export const oxaOf = studioPart(
  ({ room, role, panels }) => new OxaSession({ room, role, openTab: () => panels.openPanel('oxa') }),
)

/** Her tab is for those who can invite or ask her. */
export const oxaTabStateOf = studioPart((studio) => {
  const { store } = oxaOf(studio)
  return deriveLive([store, studio.role], () => {
    const oxa = store.get()
    return {
      isHidden: !canCommandOxa({
        ...oxa,
        active: oxa.state !== null,
        isManager: studio.role.get().canManage,
      }),
    }
  })
})

export const followOxa = (studio: Studio, signal: AbortSignal): void => oxaOf(studio).follow(signal)

/** Lets the assistant act through this host's page. */
export function lendPageToOxa(studio: Studio, signal: AbortSignal): void {
  const { socket } = studio.room.get()
  const loadTools = async () => (await import('./studioCapabilities')).createStudioRoomTools(studio)
  if (socket) answerOxaRequests(socket, loadTools, signal)
}
