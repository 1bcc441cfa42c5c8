/*
 * Chooses which of a customer's screens staff see during an account view, and hands each the part
 * of the loaded data that it needs. The payload in `screen` is untyped, so its lists pass through
 * a record filter on the way to most screens. Which screen and which room list are open is decided
 * by the parent: this code only reports a wish to change them through onSwitch and onRoomList.
 * Recordings are the exception, as their library fetches its own pages.
 */
import { CalendarDays, Film, LayoutDashboard, Library, Settings, Video } from 'lucide-react'
import { type AnyRecord, isRecord, listOf } from '@protocol/fields'
import type { AccountViewScreenId } from '@protocol/staff'
import { AccountSettingsSection } from '@/console/settings/account/AccountSettingsSection'
import { DashboardHome } from '@/dashboard/home/DashboardHome'
import { RoomsPage, type RoomsPageProps } from '@/dashboard/rooms/RoomsPage'
import { mergeRoomSources } from '@/dashboard/rooms/unifiedRooms'
import { text, useTranslation } from '@/lib/language/translate'
import type { AccountViewVisit } from '@/recordings/library/libraryPage'
import { RecordingsLibrary } from '@/recordings/library/RecordingsLibrary'
import { AdminChoices } from '../kit/controls'
import { AccountViewElementsScreen } from './AccountViewElementsScreen'
import { AccountViewEventsScreen } from './AccountViewEventsScreen'
import type { AccountView } from './useAccountView'

/**
 * The order here is the order of any menu built from the list. `as const` keeps each id a literal
 * type, so that it can be used as a screen id without a cast.
 */
export const ACCOUNT_VIEW_SCREENS = [
  { id: 'dashboard', label: text('Dashboard'), icon: LayoutDashboard },
  { id: 'rooms', label: text('Rooms'), icon: Video },
  { id: 'recordings', label: text('Recordings'), icon: Film },
  { id: 'events', label: text('Events & Webinars'), icon: CalendarDays },
  { id: 'elements', label: text('Elements'), icon: Library },
  { id: 'settings', label: text('Settings'), icon: Settings },
] as const

/** The customer's dashboard links to tabs of the console. These are the screens for them. */
const ACCOUNT_VIEW_SCREEN_ALIASES = new Map<string, AccountViewScreenId>([
  ['rooms', 'rooms'],
  ['other-rooms', 'rooms'],
  ['recordings', 'recordings'],
  ['sessions', 'events'],
  ['schedule', 'events'],
  ['studio-assets', 'elements'],
  ['elements', 'elements'],
  ['account', 'settings'],
  ['settings', 'settings'],
])

/**
 * Taken from the page's own prop, so a room list added or renamed there shows up here as a type
 * error.
 */
export type RoomList = RoomsPageProps['view']

interface CustomerScreenProps {
  screenId: AccountViewScreenId
  /**
   * The payload of the current screen only: its fields differ from screen to screen, and for
   * recordings it is an empty record.
   */
  screen: AnyRecord
  accountView: AccountView
  library: AccountViewVisit
  roomList: RoomList
  onRoomList: (list: RoomList) => void
  onSwitch: (screenId: AccountViewScreenId) => void
}

/**
 * Drops entries that are no records, so the screens can read fields of each entry without checking
 * it first.
 */
const recordsOf = (value: unknown) => listOf(value).filter(isRecord)

/**
 * The shared dashboard speaks in console tabs, which the alias map turns into screens: 'schedule'
 * opens 'events', for example. A tab outside the map is reported as not accessible, and if it is
 * asked for all the same, the visit stays on the dashboard.
 */
function Dashboard({ screen, accountView: { customer, account }, onSwitch }: CustomerScreenProps) {
  return (
    <DashboardHome
      currentUser={customer}
      account={account}
      rooms={mergeRoomSources(screen.rooms, screen.studioRooms)}
      viewData={{ sessions: recordsOf(screen.sessions), recordings: recordsOf(screen.recordings) }}
      canAccessTab={(tab) => ACCOUNT_VIEW_SCREEN_ALIASES.has(tab)}
      onNavigate={(tab) => onSwitch(ACCOUNT_VIEW_SCREEN_ALIASES.get(tab) ?? 'dashboard')}
    />
  )
}

/**
 * The key remounts the page when the list changes, so nothing that it holds in its own state
 * carries over from one list to the other. An owner is passed without a member record; for anybody
 * else, all_rooms keeps the page from narrowing the rooms a second time.
 */
function Rooms({ screen, accountView: { customer }, roomList, onRoomList }: CustomerScreenProps) {
  const t = useTranslation()
  const isOwner = customer.role === 'owner'
  return (
    <div className="flex flex-col gap-6">
      <AdminChoices
        label={t('Room lists')}
        value={roomList}
        onChange={onRoomList}
        options={[
          ['my-rooms', t('My Rooms')],
          ['other-rooms', t('Other Rooms')],
        ]}
      />
      <RoomsPage
        key={roomList}
        view={roomList}
        // The server sends only the rooms that this team member works in.
        viewer={{
          user: customer,
          isOwner,
          member: isOwner ? null : { role: customer.role, all_rooms: true },
        }}
        rooms={recordsOf(screen.rooms)}
        studioRooms={recordsOf(screen.studioRooms)}
      />
    </div>
  )
}

/** One of the customer's own screens. None of them is handed a way to change anything. */
export function CustomerScreen(props: CustomerScreenProps) {
  const { screenId, screen, accountView, library } = props
  switch (screenId) {
    case 'rooms':
      return <Rooms {...props} />
    case 'recordings':
      // Gets the visit's own requests instead of `screen`, because it loads page by page and must
      // also be able to end the account view when the server refuses.
      return <RecordingsLibrary accountView={library} />
    case 'events':
      return (
        <AccountViewEventsScreen sessions={recordsOf(screen.sessions)} events={recordsOf(screen.events)} />
      )
    case 'elements':
      return (
        <AccountViewElementsScreen
          elements={recordsOf(screen.elements)}
          folders={recordsOf(screen.folders)}
        />
      )
    case 'settings':
      return <AccountSettingsSection account={accountView.account} readOnly />
    // Covers 'dashboard' and any id that has no case above.
    default:
      return <Dashboard {...props} />
  }
}
