import { vi } from 'vitest'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { OxaRoomTools } from '../OxaRoomTools'
import type { StudioCapabilities } from '../StudioCapabilities'

const NO_CONTROLS = { presentation: {}, video: {}, audio: {}, spinWheel: {} }

/** The assistant's tools on the page of somebody in room 7, whose host is Hana. The test fakes the timers. */
export function startTestTools(meeting: object = {}, studio: object = {}) {
  const context = {
    meeting: {
      ...DISCONNECTED.get(),
      meetingId: '7',
      currentHostId: 'hana',
      ...meeting,
    } as MeetingStateValue,
    studio: {
      elements: [],
      activeElements: {},
      controls: NO_CONTROLS,
      ...studio,
    } as unknown as StudioCapabilities,
    selfId: 'me',
  }
  const tools = new OxaRoomTools(context)
  async function run(action: string, args: object = {}, requestId?: string) {
    const answer = tools.execute({ meetingId: 7, action, args, requestId })
    await vi.runAllTimersAsync()
    return answer
  }
  return {
    context,
    tools,
    run,
    look: (action: string, args = {}) => tools.look({ meetingId: '7', action, args }),
  }
}

export const agrees = async () => ({ ok: true })

/** Room requests that all succeed. */
export const AGREEING = Object.fromEntries(
  Object.entries(DISCONNECTED.get())
    .filter(([, value]) => typeof value === 'function')
    .map(([name]) => [name, agrees]),
)

export const ANA = { participantId: 'ana', agoraUid: '22', name: 'Ana "Nan" O\'Neil' }

/** The state of the room and of the page when the request comes. */
interface Facts {
  room?: object
  page?: object
}

/** In the reply, `{name}` stands for Ana's name. */
export type ReplyCase = [action: string, args: object, facts: Facts, reply: string]

export async function replyTo(action: string, args: object, { room, page }: Facts): Promise<string> {
  const { message } = await startTestTools({ ...AGREEING, ...room }, page).run(action, args)
  return message.replace(ANA.name, '{name}')
}
