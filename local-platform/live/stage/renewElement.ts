import { isRecord } from '@protocol/fields'
import { carryVideoRuntime } from '@/realtime/room/records/elements/liveElements'
import type { StageElement } from '@protocol/room/records'

/** What only the room writes into an element's data. */
export const ROOM_SLOTS: readonly string[] = [
  '_clickCount',
  '_clickStats',
  '_auctionSession',
  '_presenterKey',
  '_notesVersion',
  '_webProxyToken',
]

type Data = Record<string, unknown>

const startOf = ({ data }: StageElement) => (isRecord(data.design) ? data.design.startedAt : undefined)

/** Poll options keep their votes by their text, else by their place. */
function keepVotes(shown: unknown, incoming: unknown): unknown {
  if (!Array.isArray(shown) || !Array.isArray(incoming)) return incoming
  const labelOf = (option: unknown) => (isRecord(option) ? option.text : option)
  return incoming.map((option: unknown, index) => {
    const before: unknown = shown.find((one) => labelOf(one) === labelOf(option)) ?? shown[index]
    return isRecord(option) && isRecord(before) && 'votes' in before
      ? { ...option, votes: before.votes }
      : option
  })
}

/** An element that was edited while it is live: what runs and what people did with it stays. */
export function renewElement(shown: StageElement | undefined, incoming: StageElement): StageElement {
  if (!shown || shown.id !== incoming.id || startOf(shown) !== startOf(incoming)) {
    return { ...incoming, data: pick(incoming.data, (key) => !ROOM_SLOTS.includes(key)) }
  }
  const data: Data = {
    ...pick(shown.data, (key) => key.startsWith('_')),
    ...incoming.data,
    ...pick(shown.data, (key) => ROOM_SLOTS.includes(key) || (key === 'votes' && incoming.type === 'poll')),
  }
  if ('options' in data) data.options = keepVotes(shown.data.options, data.options)
  return carryVideoRuntime(shown, { ...incoming, data })
}

const pick = (data: Data, isWanted: (key: string) => boolean): Data =>
  Object.fromEntries(Object.entries(data).filter(([key]) => isWanted(key)))
