import { isForTeam, publicFields, STREAM_OVERLAYS_ELEMENT_TYPE, withHidden } from '@protocol/elementViews'
import { listOf, recordOf } from '@protocol/fields'
import type { RoomPayload } from '@protocol/room/events'
import type { StageElement } from '@protocol/room/records'
import { auctionSessionIn } from '@/elements/records/auction/bidding'
import { text } from '@/lib/language/text'
import {
  elementMatchesIdOrType,
  normalizeStageElement,
  PRESENTER_KEY_ELEMENT_TYPES,
  stageElementsMatch,
} from '@/realtime/room/records/elements/stageElements'
import { needPricesToShow } from '../../commerce/account/offers'
import { needPayeesToShow } from '../../commerce/account/payees'
import {
  auctionSlotsOf,
  ensureAuctionSession,
  isAuctioneer,
  pauseRuns,
} from '../../commerce/auctions/auctionRuns'
import { noteLastOffer } from '../../commerce/orders/offeredCheckouts'
import { isOfWorkspace, prepareForStage, renewContract } from '../../contracts/element/storedContracts'
import { type ElementRecord, ELEMENTS, findInLibraries } from '../../workspace/elements/libraryRecords'
import { isAnonymousPoll, recordPollVote } from '../../workspace/elements/pollResults'
import { needKnownWebhook } from '../../workspace/leads/needKnownWebhook'
import { otherIdsOf } from '../people/carryDecisions'
import { noteEngagement } from '../people/noteEngagement'
import type { LiveRoom } from '../rooms/liveRoom'
import { runsRoom, runsRoomByAccount } from '../rooms/roles'
import type { Stage } from '../rooms/roomState'
import { elementsFor, rightsOf } from '../rooms/snapshot'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, needSize, type RoomCaller } from '../socket/roomCaller'
import { showOnStage, takeOffStage, tellOfElement } from './changeStage'
import { datedOverlays } from './clearFormerElements'
import { countVote, findChosen, type Vote, voteMarkOf, votesOf } from './countVote'
import { needPresenter, renewDeck } from './deckHandlers'
import { isTimeUp } from './isTimeUp'
import { needStage } from './needStage'
import { isShownOn, renewElement, ROOM_SLOTS } from './renewElement'
import { webPageToken } from './webPageHandlers'
import { withWonCode } from './wonCode'

const LARGEST_ELEMENT = 2_000_000
const LARGEST_CHANGE = 500_000
/**
 * The limit for all stages of a room together. Each change of a stage stores all of it, and
 * everybody waits for that.
 */
const LARGEST_STAGES = 8_000_000
const LARGEST_SPIN = 10_000
const MAX_PRODUCTS = 200

/** Numbers a change of a stage: pages put changes and whole stages into order by it. */
const nextRevision = (stage: Stage) => (stage.revision += 1)

/** Refuses new elements, and additions to one, when the room's stages hold too much. */
export function needSpaceOnStage({ state: { stages } }: RoomCaller, added: object) {
  needSize([Object.values(stages).map(({ elements }) => elements), added], LARGEST_STAGES)
}

/** While people bid, only those who hold the auction change its lot or take it off. */
function needNoRunningLot(caller: RoomCaller, elements: readonly StageElement[]) {
  const isRunning = ({ type, data }: StageElement) =>
    type === 'auction' && ['active', 'paused'].includes(auctionSessionIn(data)?.status ?? '')
  if (elements.some(isRunning) && !isAuctioneer(caller)) throw notAllowed()
}

function needElement(stage: Stage, elementId: unknown): StageElement {
  const element = stage.elements.find(({ id }) => id === shortText(elementId, 128))
  if (!element) throw notThere()
  return element
}

interface OnStage {
  scope: string
  stage: Stage
}

function keepElementData(room: LiveRoom, stage: Stage, element: StageElement, data: Record<string, unknown>) {
  element.data = needSize({ ...element.data, ...data }, LARGEST_ELEMENT + LARGEST_CHANGE)
  nextRevision(stage)
  room.changed()
}

function tellElementData(
  room: LiveRoom,
  { scope, stage }: OnStage,
  element: StageElement,
  data: Record<string, unknown>,
) {
  const marks = { elementId: element.id, _stageScope: scope, _stageRevision: stage.revision }
  tellOfElement(room, { scope }, element, 'meeting-state:element-runtime-changed', {
    whole: { ...marks, data },
    shown: { ...marks, data: publicFields(element, data) },
  })
}

/** Changes the running data of an element for everybody. What only hosts may see goes to them alone. */
export function changeElementData(
  room: LiveRoom,
  on: OnStage,
  element: StageElement,
  data: Record<string, unknown>,
) {
  keepElementData(room, on.stage, element, data)
  tellElementData(room, on, element, data)
}

/**
 * Tells what a crowd does with an element, such as votes, in steps: people get all of it each time.
 */
const tellCounts = (room: LiveRoom, on: OnStage, { id, type }: StageElement, slots: readonly string[]) =>
  room.tellInSteps(`counts ${on.scope} ${id}`, () => {
    const element = on.stage.elements.find((one) => one.id === id && one.type === type)
    if (element && room.state?.stages[on.scope] === on.stage)
      tellElementData(room, on, element, Object.fromEntries(slots.map((slot) => [slot, element.data[slot]])))
  })

/** Notes that a person has pressed a link of the element; false when they had before, also on another page. */
function noteFirstClick({ id, state }: RoomCaller, element: StageElement, productId = ''): boolean {
  const clickOf = (participantId: string) => `${participantId} ${productId}`
  const clicks = listOf(element.data._clickedBy)
  if ([id, ...otherIdsOf(state, id)].some((one) => clicks.includes(clickOf(one)))) return false
  element.data = needSize({ ...element.data, _clickedBy: [...clicks, clickOf(id)] }, LARGEST_ELEMENT)
  return true
}

/**
 * The fields of an element, or of a change of it, that go on stage. A checkout's codes and
 * downloads stay out, because co-hosts from outside the team hear the stage, too. Orders are priced
 * and served from the stored checkout.
 */
const forStage = <Fields extends Record<string, unknown>>(element: StageElement, fields: Fields) =>
  element.type === 'checkout' ? (publicFields(element, fields) as Fields) : fields

/**
 * Like `forStage`, with the fields that only the host's team sees. The page of somebody else does
 * not have them, and so can't send them.
 */
function withTeamFields<Fields extends Record<string, unknown>>(
  { state, participant }: RoomCaller,
  element: StageElement,
  fields: Fields,
  source: Record<string, unknown> | null | undefined,
): Fields {
  const isWhole = !isForTeam(element) || runsRoomByAccount(state, participant)
  return isWhole || !source ? fields : withHidden(element, fields, source)
}

/** What an element was before somebody sent it: as it is stored, else as it is on stage. */
function findSource({ live, room }: RoomCaller, { id, type }: StageElement, shown: StageElement | undefined) {
  const stored = live.platform.records.of(ELEMENTS).find({ id, ownerId: room.ownerId, type })
  return stored ?? (shown?.type === type ? shown : null)
}

/** An element on stage with the name and content that are stored. What runs in it goes on. */
export function asStored(element: StageElement, stored: ElementRecord): StageElement {
  const { name, data } = normalizeStageElement(stored as StageElement)
  const running = Object.entries(element.data).filter(([slot]) => slot.startsWith('_'))
  return { ...element, ...forStage(element, { name, data: { ...data, ...Object.fromEntries(running) } }) }
}

/** What people pay for or win. They trust every word of it, and its time and chances. */
const SOLD_OR_WON = ['checkout', 'auction', 'spin_wheel']

/**
 * If people pay for an element or win by it, somebody from outside the team can only show it as the
 * host has prepared it. What runs in it goes on.
 */
function asPrepared(
  caller: RoomCaller,
  element: StageElement,
  source: ReturnType<typeof findSource>,
): StageElement {
  if (!SOLD_OR_WON.includes(element.type) || isOfWorkspace(caller)) return element
  // The host may have the element from another account, which has shared it. The stage cannot tell,
  // because it forgets what is taken off.
  const prepared = source ?? findInLibraries(caller.live.platform, caller.room.ownerId, element.id)
  if (!prepared || prepared.type !== element.type) return element
  return asStored(element, prepared)
}

function readElement({ element }: { element?: unknown }): StageElement {
  const sent = normalizeStageElement(recordOf(element) as StageElement)
  if (!shortText(sent.id) || typeof sent.type !== 'string' || !sent.type) throw new Denied('invalid')
  return needSize(forStage(sent, sent), LARGEST_ELEMENT)
}

/** Who may present a deck: the page that put it on stage, until another one takes over. */
function presenterKeyFor(
  { room, participant }: RoomCaller,
  shown: StageElement | undefined,
  takeOver: boolean,
) {
  const held = shown?._presenterKey
  const isHeld = [...room.participants.values()].some(({ presenterKey }) => presenterKey === held)
  return isHeld && !takeOver ? held : participant.presenterKey
}

function putOnStage(
  sent: StageElement,
  { takeOver, ...payload }: RoomPayload<'meeting-state:element-add'>,
  caller: RoomCaller,
) {
  const { room } = caller
  const { scope, stage } = needStage(caller, payload)
  const shown = stage.elements.find(({ id }) => id === sent.id)
  const replaced = stage.elements.filter((element) => stageElementsMatch(element, sent))
  needNoRunningLot(caller, replaced)
  if (sent.type === 'poll' && caller.state.hostControls.pollsOff)
    throw new Denied('disabled_by_host', text('This session has no polls.'))
  const source = findSource(caller, sent, shown)
  let element = renewElement(shown, withTeamFields(caller, sent, sent, source))
  needSpaceOnStage(caller, element)
  if (PRESENTER_KEY_ELEMENT_TYPES.includes(element.type)) {
    element._presenterKey = presenterKeyFor(caller, shown, takeOver === true)
  }
  const isEdited = shown && isShownOn(shown, sent)
  element._shownAt = (isEdited && shown._shownAt) || caller.live.platform.clock.now()
  if (element.type === STREAM_OVERLAYS_ELEMENT_TYPE)
    element = datedOverlays(shown, element, caller.live.platform.clock.now())
  if (element.type === 'presentation') element = renewDeck(shown, element, takeOver === true)
  if (element.type === 'contract') element = renewContract(caller, shown, element)
  needPayeesToShow(caller, element)
  needPricesToShow(caller, element)
  needKnownWebhook(caller, shown, element)
  element = asPrepared(caller, element, source)
  if (element.type === 'web_overlay') element.data._webProxyToken = webPageToken(caller, element)
  if (element.type === 'auction')
    Object.assign(
      element.data,
      auctionSlotsOf(caller.live.platform, ensureAuctionSession(caller, element, !!shown)),
    )
  showOnStage(room, { scope, stage }, element)
  pauseRuns(caller, replaced)
  noteLastOffer(caller.live.platform, room, replaced)
  return { ok: true }
}

/** What is on stage. Everybody hears of a change, its sender too: the echo confirms the press. */
export const elementHandlers: Handlers = {
  'meeting-state:element-add': (payload, caller) => {
    const { live, room, state, participant, id } = caller
    const needPresent = () => {
      if (room.state !== state || room.participantOf(id) !== participant || !runsRoom(state, participant))
        throw new Denied('not_presenter')
    }
    needPresent()
    const sent = readElement(payload)
    const isReady = sent.type === 'contract' ? prepareForStage(caller, sent) : null
    if (!isReady) return putOnStage(sent, payload, caller)
    return isReady.then(() => {
      needPresent()
      return live.platform.records.transaction(() => putOnStage(sent, payload, caller))
    })
  },

  'meeting-state:element-remove': ({ elementId, elementType, isOver, ...payload }, caller) => {
    needManager(caller)
    const { scope, stage } = needStage(caller, payload)
    const isMeant = (element: StageElement) => elementMatchesIdOrType(element, elementId, elementType)
    const gone = stage.elements.filter(isMeant)
    const now = caller.live.platform.clock.now()
    const runsAgain = isOver === true && !gone.some((element) => isTimeUp(element, now))
    if (gone.length === 0 || runsAgain) return { ok: true, unchanged: true }
    needNoRunningLot(caller, gone)
    takeOffStage(caller.room, { scope, stage }, isMeant, {
      elementId: shortText(elementId, 128) || undefined,
      elementType: shortText(elementType, 128) || undefined,
    })
    pauseRuns(caller, gone)
    noteLastOffer(caller.live.platform, caller.room, gone)
    return { ok: true }
  },

  'meeting-state:element-update': ({ elementId, config, ...payload }, caller) => {
    needManager(caller)
    const { scope, stage } = needStage(caller, payload)
    const element = needElement(stage, elementId)
    needNoRunningLot(caller, [element])
    if (SOLD_OR_WON.includes(element.type) && !isOfWorkspace(caller)) throw notAllowed()
    const changes = withTeamFields(
      caller,
      element,
      forStage(element, recordOf(config)),
      recordOf(element.config),
    )
    needSpaceOnStage(caller, changes)
    needPayeesToShow(caller, { id: element.id, type: element.type, config: changes })
    element.config = needSize({ ...element.config, ...changes }, LARGEST_ELEMENT)
    const notice = { elementId: element.id, _stageScope: scope, _stageRevision: nextRevision(stage) }
    const { room } = caller
    tellOfElement(room, { scope }, element, 'meeting-state:element-updated', {
      whole: { ...notice, config: changes },
      shown: { ...notice, config: publicFields(element, changes) },
    })
    room.changed()
  },

  'meeting-state:element-runtime': ({ elementId, data, ...payload }, caller) => {
    const on = needStage(caller, payload)
    const element = needElement(on.stage, elementId)
    const { _spinState: spin, ...slots } = recordOf(data)
    if (spin !== undefined) turnWheel(caller, on, element, recordOf(spin))
    const allowed = Object.entries(slots).filter(([key]) => key.startsWith('_') && !ROOM_SLOTS.includes(key))
    // Nothing runs in a contract: what people sign, and have signed, is the library's.
    if (allowed.length === 0 || element.type === 'contract') return
    needManager(caller)
    if (element.type === 'presentation') needPresenter(caller, element)
    const changes = Object.fromEntries(allowed)
    needSpaceOnStage(caller, changes)
    changeElementData(caller.room, on, element, withWonCode(caller, element, changes))
  },

  'meeting-state:stage-sync': (payload, caller) => {
    const { scope, stage } = needStage(caller, payload)
    const { room, state, participant } = caller
    if (!runsRoom(state, participant) && room.joinsTooOften(`stage ${participant.personKey}`))
      throw new Denied('throttled', '', { retryable: true })
    const { elements, revision, ...surface } = stage
    const viewer = rightsOf(state, participant)
    return {
      ok: true,
      scope,
      elements: elementsFor(state, elements, viewer, participant),
      stageRevision: revision,
      surface,
    }
  },

  'meeting-state:poll-vote': ({ elementId, optionIndices, optionTexts, pollRound, ...payload }, caller) => {
    const on = needStage(caller, payload)
    const element = needElement(on.stage, elementId)
    const chosen = findChosen(element, optionIndices, optionTexts)
    const options = countVote(element, chosen)
    const isForEarlier = !!pollRound && pollRound !== element.data._pollRound
    if (!options || isForEarlier) throw new Denied('invalid')
    const votes = votesOf(element)
    const isAnonymous = isAnonymousPoll(element.data)
    const markOf = (id: string) => voteMarkOf(caller.live.platform, element, id)
    const ownIds = [caller.id, ...otherIdsOf(caller.state, caller.id)].flatMap((id) => [id, markOf(id)])
    if (votes.some(({ participantId }) => ownIds.includes(participantId))) throw new Denied('ALREADY_VOTED')
    const vote: Vote = {
      participantId: isAnonymous ? markOf(caller.id) : caller.id,
      participantName: isAnonymous ? '' : caller.participant.person.name,
      answers: chosen,
      timestamp: caller.live.platform.clock.now(),
    }
    keepElementData(caller.room, on.stage, element, { options, votes: [...votes, vote] })
    tellCounts(caller.room, on, element, ['options', 'votes'])
    noteEngagement(caller)
    recordPollVote(caller.live.platform, element, {
      ownerId: caller.room.ownerId,
      sessionId: caller.state.sessionId,
      participantName: vote.participantName,
      optionIndices: chosen as number[],
    })
    return { ok: true }
  },

  'meeting-state:cta-click': ({ elementId, ...payload }, caller) => {
    const on = needStage(caller, payload)
    const element = needElement(on.stage, elementId)
    if (element.type !== 'cta') throw notThere()
    if (!noteFirstClick(caller, element)) return
    keepElementData(caller.room, on.stage, element, {
      _clickCount: Number(element.data._clickCount ?? 0) + 1,
    })
    tellCounts(caller.room, on, element, ['_clickCount'])
  },

  'meeting-state:product-click': ({ elementId, productId, ...payload }, caller) => {
    const on = needStage(caller, payload)
    const element = needElement(on.stage, elementId)
    if (element.type !== 'product_showcase') throw notThere()
    const clicks = new Map(Object.entries(recordOf(element.data._clickStats)))
    const product = shortText(productId, 128)
    if (!clicks.has(product) && clicks.size >= MAX_PRODUCTS) return
    if (!noteFirstClick(caller, element, product)) return
    clicks.set(product, Number(clicks.get(product) ?? 0) + 1)
    keepElementData(caller.room, on.stage, element, { _clickStats: Object.fromEntries(clicks) })
    tellCounts(caller.room, on, element, ['_clickStats'])
  },
}

/** One spin at a time. The room starts it by its own clock, so that everybody sees it turn. */
function turnWheel(
  caller: RoomCaller,
  on: ReturnType<typeof needStage>,
  element: StageElement,
  plan: Record<string, unknown>,
) {
  if (element.type !== 'spin_wheel') throw notThere()
  needSize(plan, LARGEST_SPIN)
  needManager(caller)
  const held = recordOf(element.data._spinState)
  const isStale = 'baseSpinId' in plan && (plan.baseSpinId ?? null) !== (held.spinId ?? null)
  if (!plan.spinId || plan.spinId === held.spinId || isStale) return
  const startedAt = caller.live.platform.clock.now()
  const spin = { _spinState: { ...plan, startedAt } }
  changeElementData(caller.room, on, element, withWonCode(caller, element, spin))
}
