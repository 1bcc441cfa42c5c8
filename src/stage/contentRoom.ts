import { createLiveRecord } from '@/lib/live/Live'
import type { Box } from './geometry/boxes'

interface ContentRoom {
  /** Content over the stage, such as slides, wants to stand beside the people. */
  isWanted: boolean
  /** The place for that content, in the stage's pixels. Null if there is none, as in a scene. */
  box: Box | null
  /** What bands such as running prices take of the stage's edges. Tiles and slides avoid them. */
  taken: { top?: string; bottom?: string }
  /** Where cards lie over the stage, in its own pixels. Slides and shared screens keep clear of them. */
  cards: readonly Box[]
  /** What the audience's question takes of the stage's foot. */
  questionPx: number
  /** Where the buttons stand that turn the gallery's pages. Cards keep clear of them. */
  pager: { right?: number; bottom?: number } | null
  /** A phone's stage has only people, who can stand beside a card. */
  makesRoom: boolean
  /** A scene has arranged the stage, and its pictures are too small to carry cards. */
  hasScene: boolean
  /** Since when a contract lies over the stage, by the room's clock; null without one. */
  contractSince: number | null
  /** Since when the whiteboard that this page shows is open, by the room's clock; null without one. */
  boardSince: number | null
  /** A ticker of the host's own words runs along the foot. */
  hasTicker: boolean
}

/** The height of a ticker in the host's own words. */
const TICKER = '2.25rem'

/** How much of the stage's edges is taken by whatever runs along them. */
export const takenEdges = ({ taken, hasTicker }: ContentRoom): ContentRoom['taken'] =>
  hasTicker ? { ...taken, bottom: taken.bottom ?? TICKER } : taken

/** What the stage and the content over it tell each other. A page has one stage. */
export const contentRoom = createLiveRecord<ContentRoom>({
  isWanted: false,
  box: null,
  taken: {},
  cards: [],
  questionPx: 0,
  pager: null,
  makesRoom: false,
  hasScene: false,
  contractSince: null,
  boardSince: null,
  hasTicker: false,
})
