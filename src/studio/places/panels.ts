import type { PanelEntry } from './Place'

/** The tabs of the side panel, in this order: wallet, chat, oxa, participants, qa, contracts, branding, tools, impact. */
export const PANELS: readonly PanelEntry[] = []
