/*
 * Furnishes the sample business: company details, brand kits, rooms, a library of elements,
 * backdrops, presets and people. The steps build on one another: the default brand kit gives the
 * rooms their id to point at, and presets and people then find those rooms by name. Records are
 * written directly for the most part, with the owner's id on them. The later chapters rely on the
 * rooms made here and share the palette in COLORS.
 */
import { readPoll } from '@/elements/records/poll'
import { createDefaultSpinWheel, withWheelUseCase } from '@/elements/records/wheel/wheelDraft'
import { sendInvitation } from '../../accounts/invites/invitations'
import { seedPerson } from '../../accounts/users/seedPerson'
import { type TeamMember, TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { mergeSpellings } from '../../ground/storage/spellings'
import { WORKSPACES } from '../../workspace/account/workspaces'
import { addCoHost } from '../../workspace/cohosts/roomCoHosts'
import { ASSETS } from '../../workspace/elements/assetRoutes'
import { designed } from '../../workspace/elements/designed'
import { ELEMENT_FOLDERS, ELEMENTS } from '../../workspace/elements/libraryRecords'
import { entityKind } from '../../workspace/entities/entityRules'
import { seedMember, setMemberStatus } from '../../workspace/members/clientMembers'
import { addPreset } from '../../workspace/presets/presetsFamily'
import { type Room, ROOMS } from '../../workspace/rooms/roomRecord'
import { markPicture, shelfPicture } from '../pots'
import { type Story, ZONE } from '../Story'

export const COLORS = {
  clay: '#b4532a',
  glaze: '#2f5d62',
  honey: '#e0a458',
  paper: '#f6efe6',
  night: '#22302f',
}

/**
 * The names work as keys: story.roomId looks rooms up by them here and in other chapters, so a
 * renamed room has to be renamed there as well.
 */
const ROOMS_OF_THE_SCHOOL: readonly (Partial<Room> & { name: string; roomPermalink: string })[] = [
  {
    name: 'Live Workshops',
    roomPermalink: 'live-workshops',
    sessionType: 'webinar',
    description: 'An hour at the wheel, with questions at the end.',
  },
  {
    name: 'Kiln Openings',
    roomPermalink: 'kiln-openings',
    sessionType: 'live_stream',
    description: 'We open the kiln in front of everybody, cracks included.',
  },
  {
    name: 'Trade Desk',
    roomPermalink: 'trade-desk',
    sessionType: 'sales_room',
    waitingRoomEnabled: true,
    description: 'Cafés and hotels choose their tableware here.',
  },
  {
    name: 'Clay Talk',
    roomPermalink: 'clay-talk',
    sessionType: 'podcast',
    description: 'Our podcast. One guest, one pot, no script.',
  },
  {
    name: 'Team Table',
    roomPermalink: 'team-table',
    description: 'Once a week, and whenever the kiln alarm goes off.',
  },
]

async function addBrand(story: Story) {
  const { ownerId, platform } = story
  const logo = await story.picture('thistlemoor-mark', markPicture(COLORS.paper, COLORS.clay))
  const kits = platform.records.of(entityKind('brand-kit'))
  // The owner is set after the spread, so a kit cannot bring its own. The id is returned because
  // the rooms need that of the main kit.
  const add = (kit: object) => kits.create({ ...mergeSpellings({ ...kit }), ownerId, createdBy: ownerId }).id
  // One picture serves all four places, and both kits share this object.
  const logos = { main_logo_url: logo, light_bg_logo_url: logo, square_logo_url: logo, watermark_url: logo }
  const id = add({
    name: 'Thistlemoor Clay',
    description: 'Terracotta and glaze blue, for everything that the public sees.',
    is_global_default: true,
    logos,
    fonts: { heading: 'Fraunces', body: 'Inter', caption: 'Inter' },
    colors: {
      primary: COLORS.clay,
      accent: COLORS.honey,
      background: COLORS.night,
      text: COLORS.paper,
      secondary_text: '#c9b8a6',
    },
  })
  add({
    name: 'Trade catalogue',
    description: 'Quieter, for cafés and hotels.',
    logos,
    colors: { primary: COLORS.glaze, accent: '#8fb3a5', background: '#14211f', text: '#ffffff' },
  })
  // Only the main kit's id is handed on; the trade catalogue is assigned to no room here.
  return id
}

function addRooms({ platform: { records }, ownerId }: Story, defaultBrandKitId: string) {
  const rooms = records.of(ROOMS)
  // Looked up before the loop below adds rooms, so this is one that the owner already had. It is
  // turned into the Open Studio instead of being left beside it, and if there is none, no Open
  // Studio is made.
  const first = rooms.find({ ownerId })
  const openStudio = {
    name: 'Open Studio',
    roomPermalink: 'open-studio',
    description: 'Drop in while the wheels are turning.',
    defaultBrandKitId,
  }
  if (first) rooms.update(first.id, openStudio)
  for (const room of ROOMS_OF_THE_SCHOOL) rooms.create({ ...room, ownerId, defaultBrandKitId })
}

export const emailInTeam = (name: string) =>
  `${name.split(' ', 1)[0]?.toLowerCase().replace('í', 'i')}@thistlemoor.example`

function addPeople(story: Story) {
  const { platform, ownerId } = story
  const members = platform.records.of(TEAM_MEMBERS)
  // Makes the person first, since the membership needs the user's id, then turns room names into
  // ids for both the membership and the co-host links. Somebody with allRooms and no list, like
  // Theo, gets no link from the loop.
  const join = (
    name: string,
    place: Pick<TeamMember, 'role' | 'allRooms'>,
    rooms: readonly string[] = [],
  ) => {
    const email = emailInTeam(name)
    const { id: userId } = seedPerson(platform, ownerId)(name, { email })
    const roomIds = rooms.map((room) => story.roomId(room))
    members.create({ ...place, ownerId, userId, email, name, roomIds, status: 'active' })
    // Each has a link of their own to hand out.
    for (const roomId of roomIds)
      addCoHost(platform, platform.records.of(ROOMS).need(roomId), { id: userId, email, name })
  }
  join('Theo Marsh', { role: 'admin', allRooms: true })
  join('Lucía Romero', { role: 'cohost', allRooms: false }, ['Live Workshops', 'Kiln Openings'])
  join('Owen Pryce', { role: 'cohost', allRooms: false }, ['Trade Desk', 'Clay Talk'])

  story.goTo(2)
  // Hanne has not joined yet, so there is no user to point to and the status is pending. The
  // record has to come before the invitation, which refers to it by id.
  const invited = members.create({
    ownerId,
    userId: null,
    email: 'hanne@thistlemoor.example',
    name: 'Hanne Vik',
    role: 'cohost',
    status: 'pending',
    allRooms: false,
    roomIds: [story.roomId('Live Workshops')],
  })
  sendInvitation(platform, { memberId: invited.id, inviterId: ownerId })

  // Potters who rent a place in the workshop teach from rooms of their own.
  for (const [name, daysAgo, notes] of [
    ['Bram Oosting', 61, 'Wood firing. Shelf 4.'],
    ['Celia Fontaine', 52, 'Porcelain only. Shelf 7.'],
    ['Idris Kane', 33, 'Teaches children on Saturdays.'],
    ['Maud Ferrier', 12, ''],
  ] as const) {
    // Goes back from 2 days ago to 61 and then forward to 12, which is where the clock stands when
    // addPeople ends.
    story.goTo(daysAgo)
    const email = `${name.toLowerCase().replace(' ', '.')}@example.com`
    const member = seedMember(platform, ownerId, { name, email, notes })
    if (name === 'Bram Oosting') setMemberStatus(platform, member, 'flagged', 'Rent for last month is open.')
  }
}

async function fillLibrary(story: Story) {
  const { ownerId, platform } = story
  const { records } = platform
  // The position decides more than the order: the folder with order 0 becomes the default one, so
  // just one call may pass 0. Elements are numbered from 0 within their folder, in the order of
  // the list.
  const addFolder = (
    name: string,
    color: string,
    order: number,
    elements: readonly [string, string, object][],
  ) => {
    const folderId = records
      .of(ELEMENT_FOLDERS)
      .create({ ownerId, name, color, order, isDefault: order === 0 }).id
    elements.forEach(([type, title, data], index) =>
      records.of(ELEMENTS).create({ ownerId, folderId, type, name: title, data: { ...data }, order: index }),
    )
  }
  // Each entry is type, title and data. The data takes different routes: some goes through
  // designed or readPoll, while the timer is written out as it is stored.
  addFolder('Every workshop', COLORS.clay, 0, [
    [
      'talking_point',
      'Welcome',
      designed('studio', 'lower', { headline: 'Welcome! What is the last thing you made with your hands?' }),
    ],
    [
      'poll',
      'What shall we throw next?',
      designed('studio', 'right', {
        question: 'What shall we throw next?',
        poll_type: 'multiple_choice',
        options: ['A teapot', 'A lidded jar', 'A big salad bowl'].map((text) => ({ text })),
      }),
    ],
    [
      'timer',
      'Let the clay rest',
      { timer_type: 'countdown_duration', durationSeconds: 300, labelText: 'Back in' },
    ],
    [
      'poll',
      'How was today?',
      readPoll({
        name: 'How was today?',
        question: 'How was today?',
        options: ['Lovely', 'Good', 'Too fast'],
      }),
    ],
  ])
  // The wheel's name is set after the use case has been applied, so that it matches the element's
  // title whatever name the draft carries.
  addFolder('Kiln openings', COLORS.glaze, 1, [
    [
      'spin_wheel',
      'Spin for a discount',
      { ...withWheelUseCase(createDefaultSpinWheel(), 'discount'), name: 'Spin for a discount' },
    ],
    ['qr_code', 'Shop', { url: 'https://thistlemoor.example/shop', label: 'All pots of today' }],
  ])

  const shelves = [
    ['Evening shelf', '#22302f', '#8a6a52'],
    ['Morning shelf', '#e7d8c5', '#a9825f'],
  ] as const
  // The pictures are stored one after the other, and each asset is created only once its url is
  // known.
  for (const [name, ground, board] of shelves) {
    const svg = shelfPicture(ground, board, [
      ['vase', '#d9b99b', COLORS.clay],
      ['bowl', '#c9784f', COLORS.paper],
      ['bottle', '#d9b99b', COLORS.glaze],
      ['mug', '#8a6a52', COLORS.honey],
      ['vase', '#c9784f', '#8fb3a5'],
    ])
    const url = await story.picture(name, svg)
    const file = { url, fileSize: svg.length, mimeType: 'image/svg+xml' }
    records.of(ASSETS).create({ ...file, ownerId, name, folder: 'Backdrops', type: 'image' })
  }
}

/** The business, its rooms, brand, library and people. */
export async function furnishWorkspace(story: Story) {
  const { platform, ownerId } = story
  const { records } = platform
  records.of(WORKSPACES).create({
    ownerId,
    companyName: 'Thistlemoor Clay',
    phone: '+44 1632 960183',
    timezone: ZONE,
  })
  records.of(USERS).update(ownerId, { companyName: 'Thistlemoor Clay', onboardingCompleted: true })
  // The brand is awaited first because every room is given the id of its main kit.
  addRooms(story, await addBrand(story))
  await fillLibrary(story)
  const core_features = { recording: true, q_and_a: true, polls: true }
  // Stores the preset and makes it the one that the room starts with. The room has to exist
  // already, and a second call for the same room would replace the first preset as its default.
  const startWith = (room: string, preset: Parameters<typeof addPreset>[2]) =>
    records.of(ROOMS).update(story.roomId(room), {
      defaultTemplateId: addPreset(platform, ownerId, preset).id,
    })
  startWith('Live Workshops', {
    isDefault: true,
    content: {
      name: 'Workshop',
      description: 'Recorded, with questions.',
      category: 'webinar',
      layout: 'focus',
      core_features,
    },
  })
  // Has no isDefault, unlike the workshop preset, and lists its own features instead of the shared
  // core_features.
  startWith('Team Table', {
    content: {
      name: 'Team',
      description: 'Everybody talks.',
      category: 'meeting',
      core_features: { recording: true, breakout_rooms: true },
    },
  })
  // Comes after the rooms, since co-hosts and the invitation are tied to them by id. It also moves
  // the clock, so a step added below would be dated 12 days ago unless it sets its own day.
  addPeople(story)
}
