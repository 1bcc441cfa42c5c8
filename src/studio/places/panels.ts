import { lazyPage, preloadablePage } from '@/lib/lazy/lazyPage'
import { oxaTabStateOf } from '../assistant/oxaOf'
import { chatTabStateOf } from '../panels/chat/chatTab'
import { questionsTabStateOf } from '../panels/questions/questionsOf'
import { PANEL_TABS } from '../side-panel/panelTabs'
import { loadAhead } from './loadAhead'
import type { PanelEntry } from './Place'

/**
 * A panel that opens at once, also while the connection is down or after a new release: it is there before anybody
 * asks for it.
 */
function ahead(importPanel: Parameters<typeof preloadablePage>[0]) {
  const { Page, preload } = preloadablePage(importPanel)
  loadAhead(preload)
  return Page
}

/** The tabs of the side panel, in this order: wallet, chat, oxa, participants, qa, contracts, branding, tools, impact. */
export const PANELS: readonly PanelEntry[] = [
  { ...PANEL_TABS.wallet, Part: lazyPage(() => import('@/console/rewards/dialog/RewardsDialogContent')) },
  {
    ...PANEL_TABS.chat,
    tabStateOf: chatTabStateOf,
    Part: ahead(() => import('../panels/chat/StudioChatPanel')),
  },
  {
    ...PANEL_TABS.oxa,
    tabStateOf: oxaTabStateOf,
    Part: lazyPage(() => import('@/assistant/live/tab/OxaPanel')),
  },
  { ...PANEL_TABS.participants, Part: ahead(() => import('../panels/people/PeopleTab')) },
  {
    ...PANEL_TABS.qa,
    tabStateOf: questionsTabStateOf,
    Part: ahead(() => import('../panels/questions/StudioQuestionsPanel')),
  },
  { ...PANEL_TABS.contracts, Part: lazyPage(() => import('../contracts/ContractsTab')) },
  { ...PANEL_TABS.branding, Part: lazyPage(() => import('../production/branding/StudioBrandingPanel')) },
  { ...PANEL_TABS.tools, Part: lazyPage(() => import('../panels/tools/StudioToolsPanel')) },
  { ...PANEL_TABS.impact, Part: lazyPage(() => import('../panels/impact/StudioImpactPanel')) },
]
