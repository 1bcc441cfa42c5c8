import { randomUUID } from 'node:crypto'
import { isRecord, listOf, recordOf, textOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { followChosen, isNextQuestion, keepOptionVotes } from '@/elements/records/designed/keepOptionVotes'
import { carryVideoRuntime } from '@/realtime/room/records/elements/liveElements'

/** What only the room writes into an element's data. */
export const ROOM_SLOTS: readonly string[] = [
  '_clickCount',
  '_clickStats',
  '_clickedBy',
  '_pollRound',
  '_auctionSession',
  '_auctionBids',
  '_presenterKey',
  '_notesVersion',
  '_webProxyToken',
  '_wonCode',
  '_documentDigest',
]

type Data = Record<string, unknown>

const startOf = ({ data }: StageElement) => (isRecord(data.design) ? data.design.startedAt : undefined)

const prizesOf = ({ data }: StageElement) =>
  JSON.stringify(listOf(data.segments).map((segment) => recordOf(segment).label))

/** The options of an edited poll, and its votes. Stars and yes or no are counted by place, whatever is stored. */
function carryVotes(shown: Data, incoming: Data): Data {
  const isCountedByPlace = ['rating', 'yes_no'].includes(textOf(incoming.poll_type))
  if (isCountedByPlace && shown.poll_type === incoming.poll_type) return { options: shown.options }
  if (!Array.isArray(incoming.options)) return {}
  const options = keepOptionVotes(shown.options, incoming.options)
  if (!Array.isArray(shown.votes)) return { options }
  const move = followChosen(shown.options, options)
  const votes = shown.votes.map(recordOf).map((vote) => ({ ...vote, answers: move(vote.answers) }))
  return { options, votes }
}

/** A poll as a page sends it, without votes: only the room counts those. */
function withoutVotes(element: StageElement): StageElement {
  if (element.type !== 'poll') return element
  const { votes: _, total_votes: __, options, ...data } = element.data
  const uncounted = (option: unknown) => (isRecord(option) ? pick(option, (key) => key !== 'votes') : option)
  return { ...element, data: { ...data, options: Array.isArray(options) ? options.map(uncounted) : options } }
}

/** Whether the element has only been edited: its next question, or a new start, is another showing. */
export const isShownOn = (shown: StageElement, incoming: StageElement) =>
  shown.id === incoming.id &&
  startOf(shown) === startOf(incoming) &&
  !(incoming.type === 'poll' && isNextQuestion(shown.data, incoming.data))

/** An element that was edited while it is live: what runs and what people did with it stays. */
export function renewElement(shown: StageElement | undefined, sent: StageElement): StageElement {
  const incoming = withoutVotes({ ...sent, data: pick(sent.data, (key) => !ROOM_SLOTS.includes(key)) })
  if (!shown || !isShownOn(shown, incoming)) {
    // After a reload, a page remembers its vote. By the round it knows whether that was for this
    // showing.
    const round = incoming.type === 'poll' && { _pollRound: randomUUID() }
    return { ...incoming, data: { ...incoming.data, ...round } }
  }
  const data: Data = {
    ...pick(shown.data, (key) => key.startsWith('_')),
    ...incoming.data,
    ...pick(shown.data, (key) => ROOM_SLOTS.includes(key) || (key === 'votes' && incoming.type === 'poll')),
  }
  if (incoming.type === 'poll') Object.assign(data, carryVotes(shown.data, incoming.data))
  // The spin names only the winner's place, where the new list may have somebody else.
  if (incoming.type === 'spin_wheel' && prizesOf(shown) !== prizesOf(incoming)) delete data._spinState
  return carryVideoRuntime(shown, { ...incoming, data })
}

const pick = (data: Data, isWanted: (key: string) => boolean): Data =>
  Object.fromEntries(Object.entries(data).filter(([key]) => isWanted(key)))
