import type { ComponentType } from 'react'
import type { Live } from '@/lib/live/Live'
import type { Studio } from '../state/Studio'
import type { StudioRole } from '../state/StudioRole'

type IsShown = (role: StudioRole) => boolean

/**
 * One entry of a place on the page. Its component has no props, and reads the page through
 * `useStudio`.
 */
export interface SlotEntry {
  id: string
  Part: ComponentType
  /**
   * The component is mounted, and so loaded, only while this is true. If it is missing, everybody
   * has it.
   */
  isShown?: IsShown
}

/** A line of the toolbar or the top bar. Its part draws a `StudioControl`, or nothing. */
export interface ControlEntry extends SlotEntry {
  /** Keeps its place on a phone; the others move into the "More" sheet, and are mounted only while that is open. */
  staysOnPhone?: boolean
}

export type PanelId =
  | 'wallet'
  | 'chat'
  | 'oxa'
  | 'participants'
  | 'qa'
  | 'contracts'
  | 'branding'
  | 'tools'
  | 'impact'

/** What a tab says about its panel while that is closed. */
export interface PanelTabState {
  unread?: number
  /** How many are in the room. */
  headCount?: number
  isHidden?: boolean
}

/** A tab of the side panel. Its part is mounted only while the tab is open, and fills a column of fixed height. */
export interface PanelEntry extends SlotEntry {
  id: PanelId
  label: string
  help: string
  Icon: ComponentType<{ className?: string }>
  /** Must answer the same live value for the same page: make it with `studioPart`. */
  tabStateOf?: (studio: Studio) => Live<PanelTabState>
}

/** What every dialog gets besides its own props. */
export interface DialogProps {
  isOpen: boolean
  onClose: () => void
}
