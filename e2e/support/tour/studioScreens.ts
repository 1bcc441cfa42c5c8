import type { DIALOGS } from '../../../src/studio/places/dialogs'
import type { PanelId } from '../../../src/studio/places/Place'
import type { Step, TourScreen } from './TourScreen'

/** How to reach something in a room: the steps, or why the tour doesn't show it. */
type Way = readonly Step[] | { notShown: string }

/** On a phone, the chat's button opens all panels, so it is first. */
const PANEL_NAMES: Record<PanelId, string> = {
  chat: 'Chat',
  wallet: 'Wallet',
  oxa: 'Oxa',
  participants: 'Attendees',
  qa: 'Q&A',
  contracts: 'Contracts',
  branding: 'Branding',
  tools: 'Tools',
  impact: 'Impact',
}
const GUEST_PANELS: readonly PanelId[] = ['chat', 'participants', 'qa', 'tools']

const needs = (what: string): Way => ({ notShown: `Needs ${what}.` })

/** A new dialog of the Studio fails the type check until it has a line here. */
const DIALOG_WAYS: Record<keyof typeof DIALOGS, Way> = {
  settings: ['Settings'],
  more: needs('a phone'),
  phoneCamera: needs('the phone application'),
  endSession: ['Leave', 'End Meeting for All'],
  hostTransfer: ['Leave', 'Leave and Assign Host'],
  support: ['Support'],
  waitingRoomOff: needs('guests who wait'),
  startEarly: needs('a webinar that is planned for later'),
  startWithGuests: needs('a webinar with guests'),
  stillOnAir: needs('a webinar with people on air'),
  invite: ['Attendees', 'Invite'],
  breakouts: ['Tools', 'Breakout Rooms'],
  streaming: needs('a webinar'),
  rtmpIngest: needs('custom ingest'),
  tip: needs('a host who takes tips'),
  textTranslator: ['Chat', 'Chat tools', 'Text Translator'],
  chatSummary: ['Chat', 'Chat tools', 'Chat Summary'],
  roomAssistant: ['Chat', 'Chat tools', 'AI Assistant'],
  rewards: ['Rewards'],
  permission: needs('a blocked device'),
  broadcast: ['Announce'],
  addScene: needs('scenes switched on'),
  scene: needs('scenes switched on'),
  soundGenerator: needs('scene sounds switched on'),
}

const inRoom = (by: string | undefined, name: string, press: readonly Step[]): TourScreen => ({
  area: 'studio',
  name,
  by,
  press,
})

/** The live Studio as host and as guest, with each panel and dialog. Each person enters once. */
export const STUDIO_SCREENS: readonly TourScreen[] = [
  {
    area: 'studio',
    name: 'host',
    by: 'host',
    at: '/demo',
    press: [{ fill: 'Your name', with: 'Hana' }, 'Join'],
  },
  ...Object.entries(PANEL_NAMES).map(([id, name]) => inRoom('host', `host-${id}`, [name])),
  ...Object.entries(DIALOG_WAYS).flatMap(([id, way]) =>
    'notShown' in way ? [] : [inRoom('host', `host-dialog-${id}`, way)],
  ),
  inRoom('host', 'host-elements', ['Elements']),
  inRoom('host', 'host-captions', ['Captions']),
  { area: 'studio', name: 'guest', at: '/demo', press: [{ fill: 'Your name', with: 'Gus' }, 'Join'] },
  ...GUEST_PANELS.map((id) => inRoom(undefined, `guest-${id}`, [PANEL_NAMES[id]])),
]
