/*
 * Builds the palette's commands other than records, and filters any list of commands by typed
 * text. What a command does comes in through PaletteActions, so building the list has no effect of
 * its own; something happens only when a command's run is called. Access is applied during the
 * build: places, events, launches and team actions that the viewer's rights rule out are missing
 * from the list rather than disabled.
 */
import {
  CalendarPlus,
  ClipboardList,
  DoorOpen,
  Film,
  Palette,
  Radio,
  Users,
  Video,
  type LucideIcon,
} from 'lucide-react'
import { NEW_KIT_PATH } from '@/dashboard/brand-kits/kitRecords'
import type { Translate } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { matchesSearch } from '@/lib/matchesSearch'
import type { LaunchMode } from '../../launch/decideLaunch'
import type { RecentRoom } from '../../launch/useRecentRooms'
import type { ConsoleNavItem } from '../../navigation/navItems'
import { visibleNavItems, type NavViewer } from '../../navigation/navModel'

export interface PaletteCommand {
  /** The id of a record. Several records can have the same name. */
  id?: string
  label: string
  icon: LucideIcon
  /** The category at the end of the row. */
  kind: string
  /**
   * Words that find the command although its row does not show them.
   */
  searchAliases?: readonly string[]
  /** Tells commands with the same label apart. */
  meta?: string
  /**
   * The palette has closed itself by the time it calls this.
   */
  run: () => void
}

export interface PaletteActions {
  openItem: (item: ConsoleNavItem) => void
  /**
   * The parameters go along with the tab, as { action: 'invite' } does for inviting a team member.
   */
  openTab: (tab: string, parameters?: Record<string, string>) => void
  openPath: (path: string) => void
  launch: (mode: LaunchMode) => void
  joinRoom: () => void
}

/** Everything that the palette offers this user: places, launches, actions, then recent rooms. */
export function buildPaletteCommands(
  viewer: NavViewer & { canLaunch: boolean; clinicTeamMember: boolean },
  recentRooms: readonly RecentRoom[],
  { openItem, openTab, openPath, launch, joinRoom }: PaletteActions,
  t: Translate,
): PaletteCommand[] {
  // An item has to pass twice: the navigation model must show it, and the viewer must have access
  // to the tab with its id.
  const places = visibleNavItems(viewer)
    .filter((item) => viewer.canAccessTab(item.id))
    .map((item) => ({
      label: t('Go to {page}', { page: t(item.label) }),
      icon: item.icon,
      kind: t('Navigate'),
      searchAliases: item.searchAliases,
      run: () => openItem(item),
    }))
  // Having access to the sessions is not enough here: members of a clinic team do not get the two
  // event commands.
  const plansEvents = viewer.canAccessTab('sessions') && !viewer.clinicTeamMember
  const events = [
    {
      label: t('Go to {page}', { page: t('My Events') }),
      icon: ClipboardList,
      kind: t('Navigate'),
      searchAliases: [t('Attendees')],
      run: () => openPath(createPageUrl('UserEvents')),
    },
    {
      label: t('New Event'),
      icon: CalendarPlus,
      kind: t('Action'),
      run: () => openPath(createPageUrl('NewEvent')),
    },
  ]
  // These carry no kind yet; it is added below, where they are joined with the command for
  // entering a room.
  const starts = [
    { label: t('Start a meeting'), icon: Video, run: () => launch('meeting') },
    { label: t('Host a webinar'), icon: Film, run: () => launch('webinar') },
    { label: t('Go live - Stream'), icon: Radio, run: () => launch('livestream') },
  ]
  // Stays on offer without canLaunch, since entering someone else's room starts nothing of one's
  // own.
  const join = { label: t('Join / enter someone else’s room by name'), icon: DoorOpen, run: joinRoom }
  // The needs field names the tab whose access decides whether the action is listed.
  const actions = [
    {
      needs: 'team',
      label: t('Invite team member'),
      icon: Users,
      run: () => openTab('team-users', { action: 'invite' }),
    },
    { needs: 'brand-kit', label: t('New brand kit'), icon: Palette, run: () => openPath(NEW_KIT_PATH) },
  ]
  // The order counts: the search keeps it and the palette draws only the first rows, so places win
  // over rooms when much matches. A room's meta skips what is missing: host "Ann" with slug "ann"
  // gives "Ann · /ann", without a slug just "Ann", and with neither an empty string.
  return [
    ...places,
    ...(plansEvents ? events : []),
    ...[...(viewer.canLaunch ? starts : []), join].map((command) => ({ ...command, kind: t('Launch') })),
    ...actions
      .filter(({ needs }) => viewer.canAccessTab(needs))
      .map((command) => ({ ...command, kind: t('Action') })),
    ...recentRooms.map(({ title, slug, host, path }) => ({
      label: title,
      meta: [host, slug && `/${slug}`].filter(Boolean).join(' · '),
      icon: DoorOpen,
      kind: t('Room'),
      run: () => openPath(path),
    })),
  ]
}

/** The commands whose label or alias holds the typed text. */
export const searchCommands = (commands: readonly PaletteCommand[], query: string): PaletteCommand[] =>
  commands.filter(({ label, searchAliases = [] }) => matchesSearch(query, label, ...searchAliases))
