/*
 * Links the contract screens' window events with the room's socket, in both directions. Share
 * notices go into the store by stage; showShare listens to the store and raises an event when the
 * current stage's share is another one than before. Views are kept by stage and can follow a share
 * that appears later. What the screens ask goes to the room, and answers return through a callback
 * or an event. The stay signal ends the store subscription and the window listeners.
 */
import { idText, isRecord, numberOf } from '@protocol/fields'
import type { RoomNotices, RoomPayload } from '@protocol/room/events'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import type { RoomCore } from '../RoomCore'
import { currentScope, setStage, stageIn } from '../state/stages'

/** The contract screens give up after ten seconds; the room should have answered by then. */
const ANSWER_WAIT_MS = 9_000

type Detail = Record<string, unknown>
type ShareQuestion = RoomPayload<'meeting-state:contract-share'>
type ShareView = RoomNotices['meeting-state:contract-share-view']

const raise = (name: string, detail: object) => window.dispatchEvent(new CustomEvent(name, { detail }))

/**
 * Picks the fields by name, so a kept view carries nothing else from its notice. The leader's id
 * is kept only together with a name that is a text.
 */
const readView = ({ groupId, page, offset, zoom, at, leaderName, leaderParticipantId }: ShareView) => ({
  groupId,
  page,
  offset,
  zoom,
  at,
  ...(typeof leaderName === 'string' ? { leaderName, leaderParticipantId } : {}),
})

/**
 * Carries the contract screens' words to the room and the room's to them. The screens know only the page's own events,
 * so that they work wherever a contract is shown.
 */
export function relayContracts(room: RoomCore): void {
  const { socket, store, inputs, stay } = room
  const { meetingId } = inputs
  /** The last view of each stage's contract, for when this page changes to that stage. */
  const views = new Map<string, Detail>()
  // The share raised last. It is compared by identity, so a store change that leaves the share
  // object alone raises nothing.
  let shown: unknown = null

  const showShare = () => {
    const { contractShare } = stageIn(store.get().stages, currentScope(room))
    if (contractShare === shown) return
    // Set before the event goes out: window listeners run at once, and a store change made by one
    // of them must not raise the same share again.
    shown = contractShare
    raise('halvo:contract-share', { contractShare })
    const view = views.get(currentScope(room))
    // A snapshot may be older than the last view, or newer when the page missed some.
    if (view && view.groupId === contractShare?.groupId && numberOf(view.at) > numberOf(contractShare?.at))
      raise('halvo:contract-share-view', view)
  }
  const unsubscribe = store.subscribe(showShare)
  // Takes back a share that is still on show, so no screen keeps it after the room is gone. With
  // none on show, nothing is raised.
  const leave = () => {
    unsubscribe()
    if (shown) raise('halvo:contract-share', { contractShare: null })
  }
  stay.addEventListener('abort', leave, { once: true })

  // This only changes the store. showShare raises the event, and just when the stage on this page
  // has a different share.
  socket.on('meeting-state:contract-share-changed', ({ contractShare, _stageScope }) =>
    setStage(room, _stageScope, { contractShare }),
  )
  socket.on('meeting-state:contract-share-view', (notice) => {
    // A notice that names no meeting is taken as meant for this one.
    if (notice.meetingId && notice.meetingId !== meetingId) return
    const scope = idText(notice._stageScope)
    views.set(scope, readView(notice))
    if (scope === currentScope(room)) raise('halvo:contract-share-view', notice)
  })
  socket.on('meeting-state:contract-signers-changed', ({ groupId, participantIds }) =>
    raise('halvo:contract-signers', { groupId, participantIds }),
  )
  socket.on('meeting-state:contracts-changed', ({ sessionId, copyId }) =>
    raise('halvo:contracts-changed', { sessionId, copyId }),
  )
  socket.on('meeting-state:contract-proposals-changed', ({ version }) =>
    store.set({ contractProposalVersion: version }),
  )

  // Details that are not records are dropped here, so the listeners can take them apart without
  // checking.
  const answer = (name: string, listener: (detail: Detail) => void) => {
    const onEvent = (event: Event) => {
      const { detail } = event as CustomEvent<unknown>
      if (isRecord(detail)) listener(detail)
    }
    window.addEventListener(name, onEvent)
    stay.addEventListener('abort', () => window.removeEventListener(name, onEvent), { once: true })
  }
  // The reply function stays in the page. The meeting and the stage are written last, so a request
  // cannot replace them with its own.
  answer('halvo:contract-share-emit', ({ reply, ...request }) => {
    const payload: unknown = { ...request, meetingId, stageScope: currentScope(room) }
    void ask(payload as ShareQuestion).then((result) => {
      if (typeof reply === 'function') (reply as (result: Detail) => void)(result)
    })
  })
  answer('halvo:contract-share-view-emit', ({ groupId, page, offset, zoom }) => {
    const view = { groupId: idText(groupId), page: Number(page), offset: Number(offset), zoom: Number(zoom) }
    socket.emit('meeting-state:contract-share-view', { meetingId, ...view })
  })
  // The answer is raised as the same event as a signers notice, so a screen needs one listener for
  // both. Without participantIds in the answer, nothing is raised.
  answer('halvo:contract-signers-request', ({ groupId }) => {
    const question = { meetingId, groupId: idText(groupId) }
    void sendWithAnswer(socket, 'meeting-state:contract-signers', question, ANSWER_WAIT_MS).then(
      (signers) => {
        const participantIds = signers?.participantIds
        if (participantIds) raise('halvo:contract-signers', { groupId, participantIds })
      },
    )
  })

  async function ask(payload: ShareQuestion) {
    const result = await sendWithAnswer(socket, 'meeting-state:contract-share', payload, ANSWER_WAIT_MS)
    // The room's own ok comes later in the object and wins over this false. With no answer, the
    // screens get { ok: false, code: 'unavailable' }.
    return { ok: false, ...(result ?? { code: 'unavailable' }) }
  }
}
