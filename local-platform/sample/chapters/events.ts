/*
 * Builds the events of the sample workspace: a weekly series, three webinars and a kiln opening
 * that have been held, and those still to come. A past webinar goes through its whole life in
 * order, from planning and page visits over registrants and the meeting to questions, recording,
 * replays and a clip. Coming webinars get a public page, visitors and registrations instead. All
 * steps share the platform's one clock, which is moved before each of them, so nothing here may
 * run side by side. Invented people are drawn by number, and each audience has its own range of
 * numbers.
 */
import type { AnyRecord } from '@protocol/fields'
import { utcDayOf } from '@protocol/utcDays'
import { slugifyRoomName } from '@/lib/rooms/roomNames'
import { storeAttributionSettings } from '../../events/campaigns/campaignRecords'
import { countClick } from '../../events/campaigns/credits'
import { addShareLink } from '../../events/campaigns/shareLinks'
import { eventPagesIn, type EventRecord, sessionsIn } from '../../events/eventRecords'
import { addPastRegistrants, personAt } from '../../events/registrants/seedRegistrants'
import { approveRegistration } from '../../events/registrations/approve'
import { register } from '../../events/registrations/register'
import { registrationsIn } from '../../events/registrations/registration'
import { openReplay } from '../../events/replays/replaysFamily'
import { notePageVisitor } from '../../events/visitors/landingViews'
import { Fields } from '../../ground/http/fields'
import { addQuestion } from '../../workspace/history/seedHistory'
import { NOT_SHARED, RECORDING_FOLDERS } from '../../workspace/recordings/recordingRecords'
import { CLIENTS } from '../clients'
import { shelfPicture } from '../pots'
import { type SceneName, SCENES } from '../scenes'
import { type Story, ZONE } from '../Story'
import { capture, clip } from './meetings'
import { COLORS, emailInTeam } from './workspace'

const WEBINAR = { sessionType: 'webinar', requireRegistration: true }

const PAGE = {
  heroBullets: [
    'Watch every move from above the wheel',
    'Ask while the clay is still wet',
    'Recipes and notes the next morning',
  ],
  agendaItems: [
    'What goes wrong, and why',
    'A live demonstration',
    'Your pots: bring one to the camera',
    'Questions',
  ],
  speakers: [
    {
      name: 'June Ashby',
      title: 'Potter, Thistlemoor Clay',
      bio: 'June has thrown some forty thousand mugs, and kept two.',
    },
    {
      name: 'Theo Marsh',
      title: 'Keeper of the kilns',
      bio: 'Theo can tell the temperature of a kiln by its colour, and checks anyway.',
    },
  ],
  socialProofElements: [
    {
      type: 'testimonial',
      content: 'My handles stay on now. My cats are disappointed.',
      author: 'Greta, second workshop',
    },
  ],
  faq: [
    {
      question: 'Will there be a replay?',
      answer:
        'Yes: the evening in half a minute, and the recipes. Everybody who registers gets both by email.',
    },
    { question: 'Do I need a wheel?', answer: 'No. Half of us only watch, with a cup of tea.' },
  ],
}

/**
 * The event's id and a running number make each visitor distinct, within an event and between
 * events. One transaction holds all the visits.
 */
const visits = ({ platform }: Story, event: EventRecord, count: number) =>
  platform.records.transaction(() => {
    for (let visitor = 0; visitor < count; visitor += 1)
      notePageVisitor(platform, event, `visitor ${event.id} ${visitor}`)
  })

interface PastWebinar {
  title: string
  description: string
  daysAgo: number
  registrants: number
  questions: readonly string[]
  /** `views` came by the public link, `replays` are registrants. */
  recorded?: { scene: SceneName; views: number; replays: number }
}

/**
 * The position in this list sets which numbers the registrants get, so a new entry in the middle
 * shifts the people of those after it.
 */
const PAST: readonly PastWebinar[] = [
  {
    title: 'Your first bowl',
    description: 'From a lump to a bowl in an hour.',
    daysAgo: 45,
    registrants: 42,
    questions: ['Which clay forgives the most?', 'How long must a bowl dry?'],
    recorded: { scene: 'bowl', views: 9, replays: 14 },
  },
  {
    title: 'Glazes that behave',
    description: 'Why glazes run, and how to keep them on the pot.',
    daysAgo: 17,
    registrants: 64,
    questions: [
      'Can I mix two glazes in one bucket?',
      'Does a cone work in a microwave kiln?',
      'Is this glaze food safe?',
    ],
    recorded: { scene: 'glazes', views: 16, replays: 27 },
  },
  {
    title: 'Feet first: trimming',
    description: 'The part that nobody sees and everybody feels.',
    daysAgo: 1,
    registrants: 39,
    questions: ['How do I centre a bowl upside down?'],
  },
]

async function holdWebinar(story: Story, folderId: string, past: PastWebinar, index: number) {
  const { platform } = story
  const { title, description, daysAgo, registrants, questions, recorded } = past
  // Whoever is seen in the recorded scene beside the main host becomes a co-host, so that the
  // picture and the list of people agree. A webinar without a recording has no co-hosts.
  const coHosts = recorded ? SCENES[recorded.scene].people.filter((name) => name !== 'June Ashby') : []
  const roomId = story.roomId('Live Workshops')
  const startMs = story.atHour(-daysAgo, 18)
  // Planned and visited two weeks before it is held: the webinar of 45 days ago is announced 59
  // days ago.
  story.goTo(daysAgo + 14)
  const event = story.plan(title, startMs, {
    ...WEBINAR,
    roomId,
    description,
    coHostEmails: coHosts.map(emailInTeam),
  })
  // More visitors than registrants: 42 registrants make 96.6, rounded to 97 visits.
  visits(story, event, Math.round(registrants * 2.3))
  // The same hour as `startMs`. `hold` takes the start of the meeting from the clock, so the clock
  // must stand here until then.
  story.goTo(daysAgo, 18)
  // Steps of 70 are wider than the largest audience, 64, so the blocks that begin at 0, 70 and 140
  // stay apart. They also end below 240, where the coming webinars begin. This has to precede the
  // list below and `hold`, which both look for registrants who attended live.
  platform.records.transaction(() => addPastRegistrants(platform, event, startMs, registrants, index * 70))
  const came = registrationsIn(platform).list({ webinarId: event.id, attendedLive: true })
  const minutes = 62
  const held = story.hold({
    name: title,
    roomId,
    event,
    minutes,
    people: ['June Ashby', ...coHosts, ...came.map(({ name }) => name)],
    messages: came.length * 2 + 5,
  })
  for (const [index, question] of questions.entries()) {
    // The questions go in turn to those who took part. With fewer of them than questions, `asker`
    // is undefined and the question is stored without a name.
    const asker = came.filter((one) => one.tookPart)[index]
    const { name: askerName, email: askerEmail } = asker ?? {}
    if (asker) registrationsIn(platform).update(asker.id, { askedQuestion: true })
    // The first two questions are answered and a third stays open, because spreading `false` adds
    // no fields. The votes fall with the position: 7, 5, 3.
    const answer = index < 2 && { status: 'answered' as const, answerText: 'Yes, June has shown it live.' }
    const asked = { askerName, askerEmail, folderId: event.id, votes: 7 - 2 * index, ...answer }
    addQuestion(platform, held, question, asked)
  }
  // This also guards the dates below: the webinar of yesterday has no recording, and its clip
  // would otherwise be dated `daysAgo - 2`, which is -1, a day ahead.
  if (!recorded) return
  const { scene, views, replays } = recorded
  const recording = await capture(story, {
    ...held,
    minutes,
    name: title,
    scene,
    chat: [
      [came[1]?.name ?? '', 'Watching from the kitchen table 👋'],
      [came[4]?.name ?? '', 'So that is what the cone is for!'],
    ],
    more: { eventId: event.id, folderId, share: { ...NOT_SHARED, isPublic: true }, viewCount: views },
  })
  // Replays are opened on the evening after the webinar, by the first `replays` registrations in
  // the list, whether or not they attended.
  story.goTo(daysAgo - 1, 20)
  const registered = registrationsIn(platform).list({ webinarId: event.id }, { limit: replays })
  platform.records.transaction(() => registered.forEach((one) => openReplay(platform, one)))
  if (scene === 'glazes')
    await clip(story, recording, scene, ['Why glazes run', 5, 15], {
      platform: 'youtube',
      views: 74,
      tags: ['glaze'],
      daysAgo: daysAgo - 2,
    })
  else
    await clip(story, recording, scene, ['Elbows on your knees', 0, 10], {
      platform: 'instagram',
      views: 0,
      tags: ['wheel', 'beginners'],
      daysAgo: daysAgo - 2,
    })
}

/** People register one after the other, some of them by the team's own links. */
function fillWebinar(story: Story, event: EventRecord, page: EventRecord, count: number, first: number) {
  const { platform } = story
  storeAttributionSettings(platform, page, { enabled: true })
  // The links are made before the loop, which hands them out in turn.
  const links = ['Lucía Romero', 'Owen Pryce'].map((name) =>
    addShareLink(platform, page, {
      name,
      email: emailInTeam(name),
    }),
  )
  for (let index = 0; index < count; index += 1) {
    // Spreads the registrations from 12 days ago to 2 days ago, whatever the count. With 46
    // people, index 0 gives 11 + 1 and index 45 gives 1 + 1. So all of them fall after the
    // announcement, 13 days ago, and before the approvals, a day ago. The hours run from 9 to 17.
    story.goTo(Math.ceil(((count - index) * 11) / count) + 1, 9 + (index % 9))
    // Every fourth person comes by a link, and the links alternate: index 1 takes the first, 5 the
    // second, 9 the first again. For the others the empty object leaves `token` undefined, so no
    // clicks are counted and the registration carries no attribution.
    const { token } = (index % 4 === 1 && links[Math.floor(index / 4) % links.length]) || {}
    // Of three who open a link, one registers.
    for (const visitor of token ? ['first', 'second', 'third'] : [])
      countClick(platform, new Fields({ eventId: page.id, token, analyticsSessionId: `${visitor} ${index}` }))
    // The two calls use the numbers 240 to 285 and 300 to 313, so nobody registers for both
    // webinars.
    const { firstName, lastName, email } = personAt(first + index)
    register(platform, event, { firstName, lastName, email, eventId: page.id, attributionToken: token })
  }
}

async function addComing(story: Story) {
  const { platform, ownerId } = story
  const cover = await story.picture(
    'shelf',
    shelfPicture(COLORS.night, '#8a6a52', [
      ['mug', '#d9b99b', COLORS.clay],
      ['mug', '#c9784f', COLORS.paper],
      ['bottle', '#d9b99b', COLORS.glaze],
      ['mug', '#8a6a52', COLORS.honey],
      ['bowl', '#c9784f', '#8fb3a5'],
    ]),
  )
  // Makes the session on the schedule and its public page as a pair: the page points to the
  // session by `linkedMeetingId`, and both get the same start, title and cover. `more` reaches the
  // session alone and is spread last, so it wins over the fields before it.
  const announce = (title: string, line: string, days: number, layoutType: string, more: AnyRecord) => {
    const startMs = story.atHour(days, 18)
    const colors = {
      customPrimaryColor: COLORS.clay,
      customAccentColor: COLORS.honey,
      heroBackgroundUrl: cover,
    }
    const event = story.plan(title, startMs, {
      ...WEBINAR,
      roomId: story.roomId('Live Workshops'),
      description: line,
      layoutType,
      registrationPageBranding: colors,
      ...more,
    })
    // `PAGE` holds the texts that both pages share; it is spread first, so that a field named
    // below replaces one of the same name.
    const page = eventPagesIn(platform).create({
      ...PAGE,
      ownerId,
      title,
      layoutType,
      name: title,
      landingPageSlug: `${slugifyRoomName(title)}-clay01`,
      description: line,
      heroSubheadline: line,
      heroImageUrl: cover,
      linkedMeetingId: event.id,
      dateTimeStart: new Date(startMs).toISOString(),
      durationMinutes: 60,
      timezone: ZONE,
      status: 'published',
      brandPrimaryColor: COLORS.clay,
      brandAccentColor: COLORS.honey,
      showCountdown: true,
    })
    // The nearer webinar has had more visitors: 3 days ahead gives 100, 12 days ahead gives 46.
    // Both stay above the registrations made below, 46 and 14.
    visits(story, event, 118 - days * 6)
    return { event, page }
  }

  // A day before the first registration that `fillWebinar` makes.
  story.goTo(13)
  const handles = announce(
    'Handles that hold',
    'Pull them, place them, and never glue one again.',
    3,
    'editorial_event',
    {
      capacityLimit: 60,
    },
  )
  const kitchen = announce(
    'A glaze kitchen at home',
    'Five buckets, one scale, and a shelf of your own colours.',
    12,
    'standard',
    {
      approvalMode: 'manual',
      capacityLimit: 24,
    },
  )
  platform.records.transaction(() => {
    fillWebinar(story, handles.event, handles.page, 46, 240)
    fillWebinar(story, kitchen.event, kitchen.page, 14, 300)
  })
  // After the last registrations, which fall 2 days ago, so that no approval is older than its
  // request.
  story.goTo(1, 17)
  const waiting = registrationsIn(platform).list({ webinarId: kitchen.event.id, status: 'pending_approval' })
  // The last three in the list keep waiting, so the host finds something to decide: of 14 pending,
  // 11 are approved. With three or fewer, none would be.
  for (const registration of waiting.slice(0, -3)) approveRegistration(platform, registration)

  story.plan('Kiln opening, live', story.atHour(5, 17), {
    sessionType: 'live_stream',
    roomId: story.roomId('Kiln Openings'),
    description: 'Sixty pots, forty hours in the fire. We open the door together.',
  })
  story.plan('Brightwater Hotel: the breakfast set', story.atHour(1, 14), {
    roomId: story.roomId('Trade Desk'),
    durationMinutes: 45,
    invitees: [{ name: CLIENTS.marcus.name, email: CLIENTS.marcus.email, status: 'accepted' }],
  })
  story.plan('Porcelain for the patient', story.atHour(27, 18), { ...WEBINAR, status: 'draft' })
}

/** Webinars that have been held, with their audience, and those to come. */
export async function addEvents(story: Story) {
  const { platform, ownerId } = story
  // In days, and a multiple of seven, so that the weekly series, begun nine weeks ago, has a
  // meeting at the coming `nextMeetingHour`. It ends as many weeks ahead.
  const nineWeeks = 63
  story.plan('Weekly planning', story.atHour(-nineWeeks, story.nextMeetingHour), {
    roomId: story.roomId('Team Table'),
    durationMinutes: 30,
    recurringEvent: true,
    frequency: 'weekly',
    recurrenceEndDate: utcDayOf(story.atHour(nineWeeks, 12)),
    description: 'What is in the kiln, what is on the shelf, and who is away.',
  })
  const folderId = platform.records
    .of(RECORDING_FOLDERS)
    .create({ ownerId, name: 'Workshops', color: COLORS.clay }).id
  // Each webinar is awaited before the next begins. Run together, they would move the shared clock
  // under one another and date each other's records wrongly.
  for (const [index, past] of PAST.entries()) await holdWebinar(story, folderId, past, index)

  const opened = sessionsIn(platform).need(
    story.plan('Kiln opening: the blue batch', story.atHour(-31, 17), {
      sessionType: 'live_stream',
      roomId: story.roomId('Kiln Openings'),
    }).id,
  )
  // The planned start, because `hold` begins the meeting at the time of the clock.
  story.goTo(31, 17)
  // These 58 are mere names without registrations. `hold` counts them in the audience, 59 with the
  // host, but finds no registrants to reward as invited.
  const people = Array.from({ length: 58 }, (_, index) => personAt(400 + index))
  story.hold({
    name: 'Kiln opening: the blue batch',
    roomId: story.roomId('Kiln Openings'),
    event: opened,
    minutes: 47,
    people: ['June Ashby', ...people.map((one) => `${one.firstName} ${one.lastName}`)],
    messages: 143,
  })
  await addComing(story)
}
