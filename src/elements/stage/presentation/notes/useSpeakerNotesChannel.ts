/*
 * Fetches the speaker notes of a deck from the room and keeps the open state of the notes in step
 * with it. The hook picks the deck out of the meeting state, and an effect starts a request loop
 * whenever the deck, its version, the connection or the presenter's wish changes. Each result is
 * stored with the key it was asked under and ignored once that key is out of date.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { choiceOf, textOf } from '@protocol/fields'
import type { RoomPayload } from '@protocol/room/events'
import { wait } from '@/lib/async/wait'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { DeliverySocket } from '@/realtime/room/delivery/DeliverySocket'
import { sendWithAnswer } from '@/realtime/room/delivery/sendWithAnswer'
import { stageElementId } from '@/realtime/room/records/elements/stageElements'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { NOTES_STATUSES, type NotesStatus } from '../../../records/media/presentation'

const ANSWER_TIMEOUT_MS = 2500
/**
 * Waits 1, 2 and 4 seconds after the first three misses, then 8 seconds after each further one.
 */
const retryDelayMs = (attempt: number) => 1000 * 2 ** Math.min(attempt, 3)

interface DeckNotes {
  pages: readonly string[]
  notesStatus: NotesStatus
  notesOpen: boolean
}

/** Asks until the room answers for this very deck and version. Null once the signal has aborted. */
export async function askForSpeakerNotes(
  socket: DeliverySocket,
  request: RoomPayload<'presentation:notes'>,
  { version, onMiss, signal }: { version: unknown; onMiss: () => void; signal: AbortSignal },
): Promise<DeckNotes | null> {
  // There is no limit on attempts: the loop goes on until an answer matches or the signal aborts.
  for (let attempt = 0; ; attempt += 1) {
    const answer = await sendWithAnswer(socket, 'presentation:notes', request, ANSWER_TIMEOUT_MS)
    // Checked before the answer is read, so a late reply to an abandoned request is dropped.
    if (signal.aborted) return null
    if (
      answer?.ok &&
      Array.isArray(answer.notes) &&
      answer.elementId === request.elementId &&
      answer.version === version
    ) {
      const notesStatus = choiceOf(answer.notesStatus, NOTES_STATUSES, 'read')
      return { pages: answer.notes.map(textOf), notesStatus, notesOpen: answer.notesOpen === true }
    }
    onMiss()
    if (!(await wait(retryDelayMs(attempt), signal))) return null
  }
}

function selectDeck(room: MeetingStateValue, elementId: string) {
  const deck = room.activeElements.find(
    (shown) => shown.type === 'presentation' && stageElementId(shown) === elementId,
  )
  const sessionId = room.liveSessionId || room.snapshot?.sessionId || ''
  return {
    socket: room.socket,
    place: { meetingId: room.meetingId ?? '', sessionId, stageScope: room.stageScope, elementId },
    version: deck?._notesVersion,
    presenterKey: deck?._presenterKey,
    holdsDeck: !!room.presenterKey && deck?._presenterKey === room.presenterKey,
    isConnected: room.isConnected,
    canAsk: room.isConnected && room.rosterIncludesSelf && !!sessionId,
  }
}

/** The speaker notes of the deck that this page presents, and whether its presenter has them open. */
export function useSpeakerNotesChannel(inputs: {
  enabled: boolean
  isPresenter: boolean
  elementId: string
  page: number
}) {
  const deck = useMeetingState((room) => selectDeck(room, inputs.elementId))
  const isEligible = inputs.enabled && inputs.isPresenter && deck.holdsDeck
  // Leaves out the version and the connection, so the open state outlasts new notes or a
  // reconnect. `notesKey` includes both. As strings, the keys compare by value although `place` is
  // rebuilt on every selection.
  const openKey = JSON.stringify([deck.place, deck.presenterKey, isEligible])
  const notesKey = JSON.stringify([deck.place, deck.version, isEligible, deck.canAsk])
  // An entry without `notes` records that a request has missed, which reads as 'retrying'.
  const [result, setResult] = useState<{ key: string; notes?: DeckNotes }>()
  const [open, setOpen] = useState<{ key: string; value: boolean }>()
  const [wish, setWish] = useState<{ key: string; value: boolean }>()
  const [retries, setRetries] = useState(0)
  const wishedOpen = wish?.key === notesKey ? wish.value : undefined
  // Drops an outdated wish for good; otherwise it would apply again if its key came back.
  if (wish && wishedOpen === undefined) setWish(undefined)

  // Reads the latest values without being a dependency, so the effect's list alone decides when to
  // ask again.
  const ask = useEffectEvent((signal: AbortSignal) => {
    if (!isEligible || !deck.canAsk || !deck.socket) return
    const request = { ...deck.place, ...(wishedOpen !== undefined && { notesOpen: wishedOpen }) }
    // Notes that have come once stay readable while a later request is tried again.
    const onMiss = () => setResult((before) => (before?.key === notesKey ? before : { key: notesKey }))
    void askForSpeakerNotes(deck.socket, request, { version: deck.version, onMiss, signal }).then((notes) => {
      if (!notes) return
      setResult({ key: notesKey, notes })
      setOpen({ key: openKey, value: notes.notesOpen })
    })
  })
  // The cleanup aborts the old loop before the next one starts, so two loops don't compete.
  useEffect(() => {
    const wanted = new AbortController()
    ask(wanted.signal)
    return () => wanted.abort()
  }, [notesKey, openKey, wishedOpen, retries])

  const current = result?.key === notesKey ? result : undefined
  const answered = current?.notes ? 'ready' : 'retrying'
  const waiting = deck.canAsk ? 'loading' : 'reconnecting'
  return {
    status: current ? answered : waiting,
    notes: current?.notes?.pages[inputs.page - 1] ?? '',
    notesStatus: current?.notes?.notesStatus ?? 'read',
    /** Null until the room has answered. */
    notesOpen: isEligible && (open?.key === openKey ? open.value : null),
    // Shows the new value at once. The wish then reruns the effect, which sends it along with the
    // next request, and the room's answer replaces the local value.
    setNotesOpen(value: boolean) {
      if (!isEligible || !deck.isConnected) return
      setOpen({ key: openKey, value })
      setWish({ key: notesKey, value })
    },
    // A changed count reruns the effect, which cuts the current wait short and starts again from
    // the shortest delay.
    retry: () => setRetries(retries + 1),
  } as const
}
