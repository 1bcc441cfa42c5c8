import { lazyPage } from '@/lib/lazy/lazyPage'
import { oxaTabStateOf } from '../assistant/oxaOf'
import { chatTabStateOf } from '../panels/chat/chatOf'
import { questionsTabStateOf } from '../panels/questions/questionsOf'
import { PANEL_TABS } from '../side-panel/panelTabs'
import type { PanelEntry } from './Place'

/** The tabs of the side panel, in this order: wallet, chat, oxa, participants, qa, contracts, branding, tools, impact. */
export const PANELS: readonly PanelEntry[] = [
  { ...PANEL_TABS.wallet, Part: lazyPage(() => import('@/console/rewards/dialog/RewardsDialogContent')) },
  {
    ...PANEL_TABS.chat,
    tabStateOf: chatTabStateOf,
    Part: lazyPage(() => import('../panels/chat/StudioChatPanel')),
  },
  {
    ...PANEL_TABS.oxa,
    tabStateOf: oxaTabStateOf,
    Part: lazyPage(() => import('@/assistant/live/tab/OxaPanel')),
  },
  { ...PANEL_TABS.participants, Part: lazyPage(() => import('../panels/people/PeopleTab')) },
  {
    ...PANEL_TABS.qa,
    tabStateOf: questionsTabStateOf,
    Part: lazyPage(() => import('../panels/questions/StudioQuestionsPanel')),
  },
  { ...PANEL_TABS.contracts, Part: lazyPage(() => import('../contracts/ContractsTab')) },
  { ...PANEL_TABS.branding, Part: lazyPage(() => import('../production/branding/StudioBrandingPanel')) },
  { ...PANEL_TABS.tools, Part: lazyPage(() => import('../panels/tools/StudioToolsPanel')) },
  { ...PANEL_TABS.impact, Part: lazyPage(() => import('../panels/impact/StudioImpactPanel')) },
]
