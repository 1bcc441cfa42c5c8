/*
 * Fills the sample workspace with past meetings, two recordings and a clip. The story's clock is
 * set to a day, something is held or stored at that moment, and the room, session and start that
 * story.hold returns are passed on, so that recording, question and assistant session belong to
 * the same meeting. The function capture cuts one scene out of a shared video, and clip takes the
 * stored recording and cuts a shorter piece of the same scene. Rooms are looked up by name, so
 * they have to exist before addMeetings runs.
 */
import { MINUTE_MS } from '@protocol/durations'
import type { OxaWorkspace } from '@protocol/oxa/workspace'
import { EMPTY_OXA_WORKSPACE } from '@protocol/oxa/workspace'
import { utcDayOf } from '@protocol/utcDays'
import { closeOxaSession, saveOxaSession } from '../../assistant/oxaSessions'
import { addClipViews, addFinishedClip, cutSample } from '../../workspace/clips/seedClips'
import { addQuestion } from '../../workspace/history/seedHistory'
import {
  type MediaFacts,
  NOT_SHARED,
  type Recording,
  RECORDING_FOLDERS,
} from '../../workspace/recordings/recordingRecords'
import { addFinishedRecording } from '../../workspace/recordings/seed/addFinishedRecording'
import { linesOf, SCENE_SECONDS, type SceneName, SCENES, startOf } from '../scenes'
import type { Story } from '../Story'

const VIDEO = new URL('../sampleScenes.webm', import.meta.url)

interface Captured {
  name: string
  scene: SceneName
  roomId: string
  /**
   * Comes from story.hold, like startedAt, and ties the recording to that meeting's session.
   */
  sessionId: string
  /** When its meeting began. */
  startedAt: number
  /**
   * Length of the whole meeting, not of the recording, which lasts SCENE_SECONDS.
   */
  minutes: number
  chat?: readonly [string, string][]
  /**
   * Spread after sessionId into the record's extra fields, so a sessionId in here would win.
   */
  more?: Partial<Recording>
}

/**
 * Records a meeting. At its end, somebody sums it up in half a minute, and only this is recorded.
 */
export async function capture({ platform, ownerId }: Story, captured: Captured) {
  const { name, scene, roomId, sessionId, startedAt, minutes, chat = [], more } = captured
  const bytes = await cutSample(VIDEO, startOf(scene), startOf(scene) + SCENE_SECONDS)
  // Size and frame rate are stated by hand and have to fit the sample video. The video bitrate is
  // worked out from the cut: bytes times 8 gives bits, then divided by seconds and by 1000. A cut
  // of 300,000 bytes over 30 seconds would give 80.
  const facts: MediaFacts = {
    duration: SCENE_SECONDS,
    hasAudio: false,
    width: 960,
    height: 540,
    fps: 4,
    videoBitrateKbps: Math.round((bytes.length * 8) / SCENE_SECONDS / 1000),
    audioBitrateKbps: 0,
  }
  // The recording starts one minute before the meeting ends: with 38 minutes, 37 minutes after
  // startedAt. Chat messages get times 7 seconds apart, the first at 7,000 ms and the second at
  // 14,000, so a long chat would run past the end of the scene.
  return addFinishedRecording(platform, {
    ownerId,
    name: `${name}, in half a minute`,
    roomId,
    startMs: startedAt + (minutes - 1) * MINUTE_MS,
    video: { name: 'recording.mp4', bytes, facts },
    people: SCENES[scene].people,
    lines: linesOf(scene),
    chat: chat.map(([senderName, text], index) => ({ senderName, text, afterMs: (index + 1) * 7_000 })),
    more: { sessionId, ...more },
  })
}

/**
 * Creates a clip as if some days ago, with views since then. Its times are seconds of the scene.
 */
export async function clip(
  story: Story,
  recording: Awaited<ReturnType<typeof capture>>,
  scene: SceneName,
  [title, start, end]: readonly [title: string, start: number, end: number],
  more: { platform: string; views: number; tags: string[]; daysAgo: number },
) {
  const { platform } = story
  // The clock has to move before the clip is added, because the clip's age is later taken from its
  // createdAt.
  story.goTo(more.daysAgo, 11)
  // Both times are shifted by startOf(scene) for the cut, since the scenes share one video, but
  // stored unshifted, because the recording itself begins with the scene. The description is the
  // line that begins exactly at the start: for 10 it is the one with startMs 10,000, and without
  // such a line it stays empty.
  const made = await addFinishedClip(platform, recording, {
    title,
    tags: more.tags,
    platform: more.platform,
    video: await cutSample(VIDEO, startOf(scene) + start, startOf(scene) + end),
    description: linesOf(scene).find(({ startMs }) => startMs === start * 1000)?.text ?? '',
    startTimeSeconds: start,
    endTimeSeconds: end,
  })
  // goTo also returns the moment it moves to, so this is the clip's age in milliseconds. The clock
  // is left at day 0, and whoever comes next has to set its own day.
  const sinceMs = story.goTo(0, 24) - Date.parse(made.createdAt)
  if (more.views > 0) platform.records.transaction(() => addClipViews(platform, made, more.views, sinceMs))
}

const TEAM = ['June Ashby', 'Theo Marsh', 'Lucía Romero', 'Owen Pryce'] as const

/**
 * Ids hold the parts together: a note names its section by sectionId, and the milestone lists the
 * ids of the other two plan items in dependsOn. A note's id is its text, so no two notes may have
 * the same text.
 */
function planOf(story: Story): OxaWorkspace {
  // Noon is far from midnight on both sides, so a time zone a few hours off UTC does not change
  // the day.
  const day = (days: number) => utcDayOf(story.atHour(days, 12))
  return {
    ...EMPTY_OXA_WORKSPACE,
    board: {
      title: 'The next kiln opening',
      sections: [
        { id: 'show', title: 'What we show', color: 'purple' },
        { id: 'sell', title: 'What we sell', color: 'green' },
      ],
      notes: [
        ['show', 'Open the kiln in the first minute', 'yellow', 'Lucía Romero'],
        ['show', 'One pot that cracked, and why', 'pink', 'Theo Marsh'],
        ['sell', 'Ten pots in an auction', 'green', 'June Ashby'],
        ['sell', 'A mug set for those who missed it', 'blue', 'Owen Pryce'],
      ].map(([sectionId = '', text = '', color = '', author = '']) => ({
        id: text,
        sectionId,
        text,
        color,
        author,
        votes: [],
      })),
    },
    notes: {
      blocks: [
        {
          id: 'summary',
          kind: 'summary',
          text: 'The team planned the next kiln opening. The kiln is opened at once, the talk comes afterwards, and ten of the sixty pots go to auction.',
        },
        {
          id: 'decision',
          kind: 'decision',
          text: 'Open the kiln at once and talk about the pots afterwards.',
        },
        { id: 'question', kind: 'question', text: 'Do we have enough boxes for sixty pots?' },
      ],
    },
    todos: [
      { id: 'firing', text: 'Have the firing plan ready', owner: 'Theo Marsh', due: 'Wednesday' },
      { id: 'boxes', text: 'Order forty more boxes', owner: 'Owen Pryce', done: true },
    ],
    plan: {
      title: 'Kiln opening',
      items: [
        { id: 'firing', title: 'Firing', owner: 'Theo', start: day(1), end: day(3) },
        { id: 'boxes', title: 'Boxes and labels', owner: 'Owen', start: day(0), end: day(4) },
        { id: 'open', title: 'Live opening', start: day(5), milestone: true, dependsOn: ['firing', 'boxes'] },
      ],
    },
  }
}

/** Weekly meetings, sales calls and the podcast, with what was recorded of them. */
export async function addMeetings(story: Story) {
  const { platform, ownerId } = story
  const folder = (name: string, color: string) =>
    platform.records.of(RECORDING_FOLDERS).create({ ownerId, name, color }).id
  const [table, desk, talk] = ['Team Table', 'Trade Desk', 'Clay Talk'].map((name) => story.roomId(name))
  const podcast = folder('Clay Talk', '#2f5d62')

  // Runs from 63 days ago to 7 days ago, which stays within the 70 days of the story.
  for (let week = 9; week >= 1; week -= 1) {
    story.goTo(week * 7, story.nextMeetingHour)
    // Remainders vary the meetings without chance, so each run gives the same ones. Week 9 lasts
    // 26 + 63 % 12 = 29 minutes and has 4 messages; week 5 lasts 37 and has none. In weeks 8 and 4
    // the last of TEAM is absent.
    story.hold({
      name: 'Weekly planning',
      roomId: table ?? '',
      minutes: 26 + ((week * 7) % 12),
      people: week % 4 === 0 ? TEAM.slice(0, 3) : TEAM,
      messages: week % 5,
    })
  }

  const calls = [
    [41, 'Harrow Lane Café', ['June Ashby', 'Owen Pryce', 'Tamsin Cole'], 34],
    [38, 'Brightwater Hotel', ['June Ashby', 'Marcus Ode', 'Ilse Brandt'], 52],
    [24, 'Saltings Supper Club', ['June Ashby', 'Owen Pryce', 'Ravi Menon'], 28],
    [9, 'Brightwater Hotel, second round', ['June Ashby', 'Theo Marsh', 'Marcus Ode'], 41],
  ] as const
  for (const [daysAgo, name, people, minutes] of calls) {
    // This goes back from 7 days ago to 41: goTo takes a day counted from today, not a step from
    // the last one.
    story.goTo(daysAgo, 14)
    story.hold({ name, roomId: desk ?? '', minutes, people })
  }

  story.goTo(20, 11)
  const episode = { name: 'Clay Talk: pots that arrive', roomId: talk ?? '', minutes: 38 }
  // The hold call runs first, and its result supplies the sessionId and startedAt that capture
  // needs. The recording is kept for the clip at the end.
  const packing = await capture(story, {
    ...episode,
    ...story.hold({ ...episode, people: ['June Ashby', 'Owen Pryce'] }),
    scene: 'packing',
    more: { folderId: podcast, share: { ...NOT_SHARED, isPublic: true }, viewCount: 31 },
  })

  story.goTo(3, 9)
  const meeting = { name: 'Kiln opening: who does what', roomId: table ?? '', minutes: 33 }
  const planning = story.hold({ ...meeting, people: TEAM })
  await capture(story, {
    ...meeting,
    ...planning,
    scene: 'planning',
    chat: [
      ['Theo Marsh', 'Firing plan is in the blue folder.'],
      ['Owen Pryce', 'Forty boxes, ordered 📦'],
    ],
  })
  addQuestion(platform, planning, 'Who answers questions from the chat while the kiln is open?', {
    askerName: 'Lucía Romero',
    status: 'answered',
    answerText: 'Owen does, from the shop counter.',
    votes: 2,
  })
  // The id is taken beforehand because saving and closing the session both need it.
  const visit = platform.records.nextId()
  saveOxaSession(platform, {
    id: visit,
    ownerId,
    meetingId: planning.roomId,
    sessionId: planning.sessionId,
    roomName: 'Team Table',
    startedAt: new Date(planning.startedAt).toISOString(),
    invitedByName: 'June Ashby',
    participantUserIds: [],
    workspace: planOf(story),
    commands: [
      {
        source: 'voice',
        askerName: 'June Ashby',
        text: 'Turn this into a plan',
        outcome: 'done',
        result: 'The plan has three steps.',
        at: new Date(planning.startedAt + 20 * MINUTE_MS).toISOString(),
      },
    ],
  })
  // Closes the session when the meeting ends, 33 minutes after its start and so after the command
  // at minute 20.
  closeOxaSession(platform, visit, new Date(planning.startedAt + meeting.minutes * MINUTE_MS).toISOString())

  // Made 18 days ago, two days after the episode was recorded, because a clip cannot be older than
  // its recording.
  await clip(story, packing, 'packing', ['What a good box looks like', 10, 20], {
    platform: 'linkedin',
    views: 31,
    tags: ['packing'],
    daysAgo: 18,
  })
}
