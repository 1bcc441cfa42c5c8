import type { AnyRecord } from '@protocol/fields'
import type { AuctionRequests, BidderView } from '@protocol/room/auctions'
import type { StageElement } from '@protocol/room/records'
import type { RoomActions } from '@/realtime/room/client/actions/RoomActions'
import type { LeadConsent } from '../records/lead-form/leadCapture'
import type { LeadReward } from '../records/lead-form/leadReward'

/** Who looks at a stage: somebody who operates it, somebody who attends, the recorder, or the user of a preview. */
export type StageView = 'host' | 'attendee' | 'recorder' | 'preview'

/** An element that a page shows. A staged one is a private preview: nobody else sees it. */
export interface ShownElement {
  element: StageElement
  isStaged: boolean
}

/** How a page deals with its room about an auction, besides bidding. */
export interface AuctionLink {
  ask: (
    name: keyof AuctionRequests,
    payload: { sessionId: string },
  ) => Promise<{ ok: boolean; reason?: string; standing?: BidderView; checkoutUrl?: string }>
  /** Calls back when this bidder's standing may have changed. Returns a function that ends this. */
  onStandingChanged: (listener: () => void) => () => void
}

/** What a renderer can do. A missing action is not possible for this viewer, so its control is not offered. */
export interface ElementStageActions {
  /** Takes the element off the stage, for everybody. `isOver` says that its time is up, and nobody has pressed. */
  takeOff?: (element: StageElement, options?: { isOver?: boolean }) => void
  /** Shows a staged element to everybody. */
  goLive?: (element: StageElement) => void
  /** Changes running slots such as `_timerRuntime`; they come back in `element.data`. Nothing is stored. */
  setRuntime?: (element: StageElement, slots: AnyRecord) => void
  /** Sends the element again with other data, as a press that the room confirms. Nothing is stored. */
  present?: (
    element: StageElement,
    data: AnyRecord,
    options?: { takeOver?: boolean },
  ) => Promise<{ ok: boolean }>
  /** Reads the library again, after the room has stored a change of an element. */
  reloadLibrary?: () => void
  /** A video or a timer has run out, or a deck shows its last slide. */
  reportEnd?: (element: StageElement) => void
  /** Rejects, with the refusal's `code` on the error, unless the vote was counted. */
  vote?: (element: StageElement, optionIndices: number[]) => Promise<void>
  clickCta?: (element: StageElement) => void
  clickProduct?: (element: StageElement, productId: string | null) => void
  spin?: (element: StageElement, plan: AnyRecord) => void
  /** The names of all who attend and do not run the room. */
  listAudience?: () => string[]
  /** Sends a filled lead form; rejects when it was not stored. */
  submitLead?: (element: StageElement, fields: AnyRecord, consent?: LeadConsent) => Promise<LeadReward>
  /** A `submitLead` that works after the session, too: it takes the proof along that this person was there. */
  submitLeadLater?: (participantName?: string) => NonNullable<ElementStageActions['submitLead']>
  bid?: RoomActions['emitAuctionBid']
  auction?: AuctionLink
  bindOrder?: RoomActions['bindCheckoutOrder']
  /** Tells those who run the room about a paid order of this person. */
  notifyOfPurchase?: (orderId: string, notice: object) => void
  /** Resolves once this person sits in the breakout room of that name; rejects when that takes too long. */
  awaitBreakout?: (roomName: string) => Promise<void>
  renewWebOverlayToken?: RoomActions['renewWebOverlayToken']
  /** Opens the chat with the host. Calls `close` if the element must make room for the chat. */
  messageHost?: (close: () => void) => void
  /** Opens the private chat with somebody in the room. */
  messagePerson?: (person: { id: string; name: string }) => void
}

/** A stage as one viewer has it. */
export interface ElementStage {
  view: StageView
  /** This page plays shared video and audio for the room; all others follow it. */
  isPlaybackAuthority: boolean
  /** The stage of a past session: the compositor sets its videos to each moment. */
  isTimeline?: boolean
  /** The tiles are too small to hold readable cards, which then use the whole stage. */
  hasSmallTiles?: boolean
  /** Attendees only watch the session, as in a webinar, unless they are given a role. */
  isWatched?: boolean
  /** The key that the room stamps as `_presenterKey` on what this page presents. */
  presenterKey?: string
  /** Missing in previews. */
  room?: { key: string; recordId: string | null }
  person?: {
    participantId: string
    userId: string | null
    name: string
    email: string
    ownsRoom?: boolean
    /** Votes, signs and buys for themselves, also as a guest whom the host has made co-host. */
    attends?: boolean
  }
  /** The room's live brand, for elements without colors of their own. */
  branding?: unknown
  actions: ElementStageActions
}

/** Whether somebody votes, signs and buys on this stage for themselves. */
export const isForGuest = ({ view, person }: ElementStage): boolean =>
  view === 'attendee' || (view === 'host' && person?.attends === true)

/** What the renderer of a kind is given. It is mounted anew for each element. */
export interface ElementRendererProps extends ShownElement {
  stage: ElementStage
  /** For a host it takes the element off, for an attendee it hides it here. Missing for others. */
  onClose?: () => void
  /** The element has gone and its exit plays; only for renderers with an `exitMs`. */
  isLeaving?: boolean
}

/** For the renderer of all designed elements, which stays mounted to play the last one's exit. */
export interface DesignedLayerProps {
  entries: readonly { element: StageElement; preview: boolean }[]
  stage: ElementStage
}

/** The stage of an editor's or a library's preview. */
export const PREVIEW_STAGE: ElementStage = { view: 'preview', isPlaybackAuthority: false, actions: {} }
