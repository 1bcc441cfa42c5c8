/*
 * Describes the side panel's tabs as plain data, keyed by panel id. The components are left out
 * and joined to these entries elsewhere. `usePanelTabs` calls `isShown` with the person's role,
 * and an entry without it is open to everyone unless its live state hides it. `tabStateOf`
 * supplies that state, with the badge counts, and only the attendees have one here. Labels are
 * translated when they are shown, not here. The order of the tabs follows `PANELS`, not this
 * record.
 */
import {
  ChartNoAxesCombined,
  FileSignature,
  MessageCircleQuestion,
  MessageSquare,
  Palette,
  Users,
  Wallet,
  Wrench,
} from 'lucide-react'
import { OxaStatusOrb } from '@/assistant/live/tab/OxaStatusOrb'
import { text } from '@/lib/language/translate'
import { BUILD_FEATURES } from '@/lib/settings/features'
import type { PanelEntry, PanelId } from '../places/Place'
import { attendeesTabStateOf } from './attendeesTabState'

/** What each tab is called and who sees it. A panel's line is `{ ...PANEL_TABS.chat, Part }`. */
export const PANEL_TABS: Record<PanelId, Omit<PanelEntry, 'Part'>> = {
  wallet: {
    id: 'wallet',
    Icon: Wallet,
    label: text('Wallet'),
    help: text('View your digital rewards balance, earn rewards, and manage withdrawals.'),
    // A guest who has been made host has no account, and so no rewards.
    isShown: ({ isHost, isGuest }) => BUILD_FEATURES.TOKEN_REWARDS && isHost && !isGuest,
  },
  chat: {
    id: 'chat',
    Icon: MessageSquare,
    label: text('Chat'),
    help: text('Write to everyone here, or to one person alone. Hosts can also feature and delete messages.'),
  },
  oxa: {
    id: 'oxa',
    Icon: OxaStatusOrb,
    label: text('Oxa'),
    help: text('Your AI teammate. Hosts invite her. See what she makes, and ask her for anything.'),
  },
  participants: {
    id: 'participants',
    Icon: Users,
    label: text('Attendees'),
    help: text('See who is in the room. Hosts can also manage permissions and write to everyone.'),
    tabStateOf: attendeesTabStateOf,
  },
  qa: {
    id: 'qa',
    Icon: MessageCircleQuestion,
    label: text('Q&A'),
    help: text(
      'Audience questions. Hosts can display them, answer, or write back in chat. Attendees can submit and upvote.',
    ),
  },
  contracts: {
    id: 'contracts',
    Icon: FileSignature,
    label: text('Contracts'),
    help: text('Your live contracts'),
  },
  branding: {
    id: 'branding',
    Icon: Palette,
    label: text('Branding'),
    help: text('Customize colors, logos, and visual style for your session.'),
    // Asks for `isHost`, whereas the impact tab below goes by `canManage`.
    isShown: ({ isHost }) => isHost,
  },
  tools: {
    id: 'tools',
    Icon: Wrench,
    label: text('Tools'),
    help: text('Access whiteboards, breakouts, and other collaboration tools.'),
  },
  impact: {
    id: 'impact',
    Icon: ChartNoAxesCombined,
    label: text('Impact'),
    help: text('Track live engagement score, top participants, and reaction activity in real time.'),
    // Both must hold: in a build without the feature, even those who can manage don't get the tab.
    isShown: ({ canManage }) => BUILD_FEATURES.IMPACT_TAB && canManage,
  },
}
