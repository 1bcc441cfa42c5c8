import { type AnyRecord, listOf, recordOf } from '@protocol/fields'
import type { OxaActionResult, OxaToolRequest } from '@protocol/oxa/tools'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { runsRoom } from '../rooms/roles'
import { shortText } from '../socket/roomCaller'
import type { Presence } from './Presence'

const LOOK_WAIT_MS = 10_000
/** A page gives up on an action after 25 seconds, and says so. */
const EXECUTE_WAIT_MS = 30_000
const MAX_ENTRIES = 500
const MAX_VALUES = 8

const textsOf = (list: unknown, longest: number) =>
  listOf(list)
    .slice(0, MAX_ENTRIES)
    .map((entry) => shortText(entry, longest))

const valuesOf = (record: unknown) =>
  Object.fromEntries(
    Object.entries(recordOf(record))
      .slice(0, MAX_VALUES)
      .map(([name, value]) => [
        shortText(name, 20),
        typeof value === 'number' ? value : shortText(value, 200),
      ]),
  )

/** A page's answer goes on to the whole room, so only known fields are kept. */
function readResult(answer: unknown): OxaActionResult {
  const { ok, message, data } = recordOf(answer)
  const { line, partial, pin, seen, targets } = recordOf(data)
  const template = shortText(recordOf(line).text)
  return {
    ok: ok === true,
    message: shortText(message, 1_000),
    data: {
      line: template ? { text: template, vars: valuesOf(recordOf(line).vars) } : undefined,
      partial: partial === true,
      pin: valuesOf(pin),
      seen: textsOf(seen, 100),
      targets: textsOf(targets, 320),
    },
  }
}

const isHostPage = ({ state }: LiveRoom, participant: Participant | null): boolean =>
  state !== null && participant?.socket?.connected === true && runsRoom(state, participant)

/**
 * The page of the host or co-host who acts. No other page may do it, because their rights differ.
 */
export function ownPageOf({ room }: Presence, participantId: string): Participant | null {
  const participant = room.participantOf(participantId)
  return isHostPage(room, participant) ? participant : null
}

/** A page that can look something up: of this person if they run the room, else the host's, else any co-host's. */
export function hostPageOf({ room }: Presence, preferredId: string): Participant | null {
  const candidates = [
    room.participantOf(preferredId),
    room.participantOf(room.state?.hostId),
    ...room.participants.values(),
  ]
  return candidates.find((participant) => isHostPage(room, participant)) ?? null
}

function askPage(
  { platform, room }: Presence,
  page: Participant,
  event: 'oxa:look' | 'oxa:execute',
  request: Omit<OxaToolRequest, 'meetingId'>,
): Promise<OxaActionResult | null> {
  return new Promise((resolve) => {
    const callOff = platform.clock.after(event === 'oxa:look' ? LOOK_WAIT_MS : EXECUTE_WAIT_MS, () =>
      resolve(null),
    )
    page.socket?.emit(event, { ...request, meetingId: room.key }, (answer: unknown) => {
      callOff()
      resolve(readResult(answer))
    })
  })
}

/** Asks a page what an action would touch; null when it does not answer. */
export const lookThrough = (presence: Presence, page: Participant, action: string, args: AnyRecord) =>
  askPage(presence, page, 'oxa:look', { action, args })

/**
 * Has one page carry out an action; null when nobody knows whether it did. A silent page is asked
 * once more with the same `requestId`, so that it does not act twice. If it has left, no other page
 * is asked: a co-host's request would then run with the host's rights.
 */
export async function executeThrough(presence: Presence, page: Participant, action: string, args: AnyRecord) {
  const request = { requestId: presence.platform.records.nextId(), action, args }
  const { participantId } = page.person
  const { clientSessionId } = page
  const visitId = presence.visit?.id
  const result = await askPage(presence, page, 'oxa:execute', request)
  if (result || presence.visit?.id !== visitId) return result
  const same = presence.room.participantOf(participantId)
  // A reloaded page has forgotten what it did, and would act twice.
  return same?.clientSessionId === clientSessionId ? askPage(presence, same, 'oxa:execute', request) : null
}
