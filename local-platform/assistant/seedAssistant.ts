/*
 * Gives an owner sample meetings to look at, built from fixed content and from recordings that are
 * already stored. Each visit takes its room, session and start from the recording of the same
 * name, is saved as a running meeting and is then closed, which writes its recap. The recordings
 * must therefore exist before this runs. Request times count from the recording's start, but the
 * dates of the plan count from the platform's clock.
 */
import { DAY_MS, MINUTE_MS } from '@protocol/durations'
import type { OxaCommand } from '@protocol/oxa/records'
import { EMPTY_OXA_WORKSPACE, type OxaWorkspace } from '@protocol/oxa/workspace'
import { utcDayOf } from '@protocol/utcDays'
import type { Platform } from '../platform'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { closeOxaSession, saveOxaSession } from './oxaSessions'

const VOTERS = ['hana', 'marco', 'priya', 'tom']

/**
 * The text serves as the id, so no two notes may have the same text. The number of votes becomes
 * that many names from the front of VOTERS: 3 gives hana, marco and priya, and more than four
 * still gives four.
 */
const note = (sectionId: string, text: string, color: string, author: string, votes = 0) => ({
  id: text,
  sectionId,
  text,
  color,
  author,
  votes: VOTERS.slice(0, votes),
})

/**
 * The first argument of each note must be the id of a section. Three notes have votes, so the
 * recap's highlights start with the live set-up (4), the tour (3) and early access (1), before any
 * topic.
 */
const BOARD = {
  title: 'Launch ideas',
  sections: [
    { id: 'before', title: 'Before the launch', color: 'purple' },
    { id: 'day', title: 'On the day', color: 'green' },
  ],
  notes: [
    note('before', 'A two-minute tour of the new onboarding', 'purple', 'Oxa', 3),
    note('before', 'Early access for the fifty most active teams', 'yellow', 'Marco Rossi', 1),
    note('before', 'Tease the annual plan in the newsletter', 'pink', 'Priya Nair'),
    note('day', 'Set up a new account live, against the clock', 'green', 'Oxa', 4),
    note('day', 'Invite a customer on stage', 'blue', 'Tom Weber'),
  ],
}

/**
 * The constant assertion keeps each kind as a literal type instead of a plain string. The summary
 * block is what the recap shows in place of its sentence of counts.
 */
const BLOCKS = [
  [
    'summary',
    'The team settled the spring launch. The new onboarding cuts setup from eleven minutes to four, and annual plans won the pricing test by almost two to one, so both lead the story on the twelfth of March.',
  ],
  ['topic', 'Customers who finish onboarding invite three colleagues in their first week.'],
  ['decision', 'Launch on the twelfth of March, with a live webinar.'],
  ['decision', 'Lead the pricing page with the annual plan.'],
  ['question', 'Do the onboarding numbers hold for customers who start on a phone?'],
] as const

/**
 * The mind map is linked by parent and the flowchart by edges, and both refer to node ids. The
 * three middle nodes of the mind map use their label as id, so their children must name the parent
 * with its capital letter.
 */
const DIAGRAMS: OxaWorkspace['diagrams'] = [
  {
    id: 'story',
    kind: 'mindmap',
    title: 'The launch story',
    nodes: [
      { id: 'launch', label: 'Spring launch' },
      ...['Onboarding', 'Pricing', 'Webinar'].map((id) => ({
        id,
        label: id,
        parent: 'launch',
        shape: 'round' as const,
      })),
      { id: 'setup', label: 'Four minutes', parent: 'Onboarding' },
      { id: 'annual', label: 'Annual first', parent: 'Pricing' },
    ],
  },
  {
    id: 'onboarding',
    title: 'The new onboarding',
    direction: 'LR',
    nodes: [
      { id: 'start', label: 'Sign up', shape: 'round' },
      { id: 'team', label: 'In a team?', shape: 'diamond' },
      { id: 'invite', label: 'Invite colleagues' },
      { id: 'meet', label: 'First meeting', shape: 'round' },
    ],
    edges: [
      { from: 'start', to: 'team' },
      { from: 'team', to: 'invite', label: 'yes' },
      { from: 'team', to: 'meet', label: 'no' },
      { from: 'invite', to: 'meet' },
    ],
  },
]

function launchWorkspace(nowMs: number): OxaWorkspace {
  // Dates move with the given time, so the plan looks current whenever it is seeded: its first
  // item began two days ago, and the launch is fifteen days ahead.
  const day = (days: number) => utcDayOf(nowMs + days * DAY_MS)
  // To-dos and plan items share the ids "numbers" and "page", but dependsOn means those of the
  // plan.
  return {
    ...EMPTY_OXA_WORKSPACE,
    board: BOARD,
    notes: { blocks: BLOCKS.map(([kind, text], index) => ({ id: `block-${index}`, kind, text })) },
    todos: [
      { id: 'numbers', text: 'Split the onboarding numbers by device', owner: 'Marco Rossi', due: 'Friday' },
      {
        id: 'page',
        text: 'Rewrite the pricing page and share a draft with sales',
        owner: 'Priya Nair',
        due: 'Next week',
      },
      { id: 'slides', text: 'Put the slides into the launch folder', owner: 'Priya Nair', done: true },
    ],
    diagrams: DIAGRAMS,
    plan: {
      title: 'Spring launch',
      items: [
        { id: 'numbers', title: 'Numbers by device', owner: 'Marco', start: day(-2), end: day(2) },
        { id: 'page', title: 'Pricing page', owner: 'Priya', start: day(1), end: day(8) },
        {
          id: 'rehearse',
          title: 'Rehearsal',
          owner: 'Hana',
          start: day(10),
          end: day(12),
          dependsOn: ['numbers', 'page'],
        },
        { id: 'launch', title: 'Launch webinar', start: day(15), milestone: true, dependsOn: ['rehearse'] },
      ],
    },
  }
}

/**
 * Some replies quote the workspace: five ideas are the notes of BOARD, and four steps are the
 * items of the plan, so change them together. No entry has an asker's user id, so showOxaSession
 * treats the "dm" one as somebody else's and blanks its text for every reader.
 */
const REQUESTS: readonly [OxaCommand['source'], string, string, OxaCommand['outcome'], string?][] = [
  ['voice', 'Hana Sato', 'Start the recording', 'done', 'Recording started.'],
  [
    'voice',
    'Marco Rossi',
    'Draw a flowchart of the new onboarding',
    'done',
    'I drew **The new onboarding**.',
  ],
  ['chat', 'Priya Nair', 'Brainstorm ideas for the launch', 'done', 'I put five ideas on the board.'],
  ['pill', 'Hana Sato', 'Mute everyone', 'partial', 'I muted two of three people.'],
  ['dm', 'Tom Weber', 'What did I miss?', 'done'],
  ['voice', 'Hana Sato', 'Put the poll on stage', 'declined', 'Cancelled.'],
  ['ui', 'Hana Sato', 'Show everyone the board', 'done'],
  [
    'voice',
    'Marco Rossi',
    'Next slide',
    'unconfirmed',
    "I couldn't confirm the slide changed. Check the stage.",
  ],
  ['chat', 'Tom Weber', 'Let everyone in', 'failed', 'Nobody was waiting.'],
  ['voice', 'Hana Sato', 'Open two breakout rooms', 'unanswered'],
  ['chat', 'Priya Nair', 'Draw a mind map of the launch story', 'done'],
  ['voice', 'Hana Sato', 'Turn this into a plan', 'done', 'The plan has four steps.'],
  ['voice', 'Hana Sato', 'Stop the recording', 'done', 'Recording stopped.'],
]

/**
 * For checks by hand: one meeting with a full recap, and one with only a board. Both were recorded.
 */
export function seedAssistant(platform: Platform, ownerId: string) {
  const { records, clock } = platform
  const recordings = records.of(RECORDINGS).list({ ownerId })
  function visit(name: string, workspace: OxaWorkspace, requests: typeof REQUESTS) {
    const recording = recordings.find((one) => one.name === name)
    // Without a recording of that name, the visit is left out silently.
    if (!recording) return
    const { roomId: meetingId, sessionId, roomName, startedAt } = recording
    const after = (minutes: number) => new Date(Date.parse(startedAt) + minutes * MINUTE_MS).toISOString()
    // Requests are three minutes apart, so the thirteenth is at minute 36, before the visit ends
    // at minute 42. A sixteenth would come after the end.
    const commands = requests.map(([source, askerName, text, outcome, result], index) => ({
      source,
      askerName,
      text,
      outcome,
      result,
      at: after(index * 3),
    }))
    // A new id for each visit means that saveOxaSession creates a record rather than updating one,
    // so seeding again adds further records.
    const id = records.nextId()
    // With no participants, the owner is the only reader and gets the whole record. The ids above
    // can thus be plain words, though pickItems expects ids that contain a time.
    const people = { invitedByName: 'Hana Sato', participantUserIds: [] }
    saveOxaSession(platform, {
      id,
      ownerId,
      meetingId,
      sessionId,
      roomName,
      startedAt,
      workspace,
      commands,
      ...people,
    })
    // Must follow the save, as it looks the record up by this id. Closing writes the recap but
    // sends no mail, which only endOxaSession does.
    closeOxaSession(platform, id, after(42))
  }
  visit('Spring launch review', launchWorkspace(clock.now()), REQUESTS)
  // A board alone makes writeRecap return null, so this meeting ends without a recap and gets no
  // entry among the recap readers.
  visit('Pricing workshop', { ...EMPTY_OXA_WORKSPACE, board: BOARD }, [])
}
