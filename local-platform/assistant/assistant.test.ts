/*
 * Asks the assistant questions over HTTP and checks her replies, the actions she proposes and the
 * recaps she shows. A question goes out through `chat`, and an action that she offers in return is
 * settled with `decide`. All tests share one platform that is seeded once, so they depend on their
 * order: the workspace stays in the time zone of Lima once a test has set it, and the colleague
 * loses the assistant near the end. A few tests also write records or call functions directly,
 * where no route would bring about the state they need.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { EMPTY_OXA_WORKSPACE } from '@protocol/oxa/workspace'
import { USERS } from '../accounts/users/users'
import { startTestPlatform, type TestPlatform } from '../startTestPlatform'
import { ROOMS } from '../workspace/rooms/roomRecord'
import { answerAboutMeetingNote, MEETING_MODEL_RULES } from './meetingModelRules'
import { closeOxaSession, saveOxaSession } from './oxaSessions'

let platform: TestPlatform
let host: string
let colleague: string

beforeAll(async () => {
  platform = await startTestPlatform({ seed: 'checks' })
  ;[host, colleague] = [await platform.signIn(), await platform.signIn('cole@example.com')]
})
afterAll(() => platform.stop())

/**
 * Calls as the host unless another token is given. The whole response is returned, so tests can
 * look at the status as well as the body.
 */
const ask = (method: string, path: string, token = host, body?: object) =>
  platform.call(method, `/api${path}`, { token, body })
const userId = (email: string) => platform.records.of(USERS).find({ email })?.id ?? ''

/** The last event of a turn, or its refusal. */
async function chat(message: string, more: object = {}, token = host) {
  // Each question says that its browser is in Tokyo. Tests can thus tell the asker's clock from
  // the time zone that a workspace has chosen. As `more` is spread last, it can add a conversation
  // or replace these fields.
  const response = await fetch(`${platform.origin}/api/oxa/chat`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify({ message, timezone: 'Asia/Tokyo', ...more }),
  })
  // The dot matches no line break and the pattern is tied to the end of the text, so this takes
  // the JSON of the last line only. It works for a stream that ends in a blank line and for a
  // refusal that is a single JSON object.
  return JSON.parse(/(\{.*\})(\n\n)?$/.exec(await response.text())?.[1] ?? '')
}

/**
 * Presses a button of the card that a turn has brought. It needs a turn with a pending action, and
 * returns refusals like answers, so that a test can check their `code`.
 */
async function decide(
  { conversation, pendingAction }: Awaited<ReturnType<typeof chat>>,
  decision: string,
  token = host,
) {
  const body = { actionId: pendingAction.id, decision }
  return (await ask('POST', `/oxa/conversations/${conversation.id}/confirm`, token, body)).body
}

// No conversation is passed, so no question leans on the one before. The follow-up meeting names
// neither day nor time, which makes her ask for them; the webinar is turned down before its time
// is even read.
test.each([
  ['What meetings do I have this week?', 'Weekly product sync'],
  ['When is my next meeting?', 'Weekly product sync'],
  ['Find my most recent recordings', '[Spring launch review](/Dashboard/recordings/'],
  ['Show my latest leads', '@'],
  ['Schedule the follow-up meeting', 'When should it be?'],
  ['Schedule a one-hour webinar tomorrow at 5pm', 'I schedule meetings only.'],
  ['What did we decide?', 'which one you mean'],
  ['Sing me a song', "I didn't understand that."],
])('"%s" is answered with "%s"', async (message, words) => {
  expect((await chat(message)).reply.text).toContain(words)
})

// The language is a setting of the workspace, so it has to go back to English at the end: the
// tests below compare English sentences.
test('she answers in the language of the workspace, and says which she understands', async () => {
  await ask('PUT', '/team/account', host, { locale: 'es' })
  const answerTo = async (message: string) => (await chat(message)).reply.text
  expect(await answerTo('¿Qué reuniones tengo esta semana?')).toMatch(
    /^Esto es lo que tienes[^]* [a-z]{3}, \d/,
  )
  expect(await answerTo('Programa una reunión mañana a las 10')).toContain('only understand English')
  // The request names no title and no guests, so the title is the plain word for a call, in the
  // language of the workspace.
  const { pendingAction } = await chat('Programa una llamada de 30 minutos mañana a las 10')
  expect(pendingAction.titleVars.title, 'the guests will read it').toBe('Llamada')
  await ask('PUT', '/team/account', host, { locale: 'en' })
})

test('she answers from the notes of a meeting, in any offered language, to those who may read them', async () => {
  const [{ id: oxaSessionId }] = (await ask('GET', '/oxa/recaps')).body.data
  // Only this first question names the recap. The next one passes just the conversation, which
  // must remember the meeting it is about.
  const { conversation, reply } = await chat('List the action items and who owns them', { oxaSessionId })
  expect(reply.text).toContain('| Split the onboarding numbers by device | Marco Rossi | Friday |')
  expect(
    (await chat('¿Qué deberíamos tratar la próxima vez?', { conversationId: conversation.id })).reply.text,
  ).toContain('Still open')
  // The colleague tries both ways in, by the recap and by the host's chat. Both answer as if there
  // were nothing there.
  for (const foreign of [{ oxaSessionId }, { conversationId: conversation.id }])
    expect(await chat('What did we decide?', foreign, colleague)).toMatchObject({ code: 'not_found' })
})

test('a question whose answer was lost is answered again, without a second message or a second chat', async () => {
  const first = await chat('Show my latest leads', { questionId: 'q1' })
  // Comparing the whole event also compares the ids in it, so a new chat with the same words would
  // fail.
  expect(await chat('Show my latest leads', { questionId: 'q1' })).toEqual(first)
  // A question's id counts for one person only. The same `q1` from a colleague must not open the
  // host's chat.
  expect((await chat('Show my latest leads', { questionId: 'q1' }, colleague)).conversation.id).not.toBe(
    first.conversation.id,
  )
  // A page whose answer was stopped may not know the conversation's id yet. It names the earlier
  // question instead and stays in the same chat.
  const next = await chat('Show my recordings', { questionId: 'q2', earlierQuestionId: 'q1' })
  expect(next.conversation.id, 'its answer was stopped').toBe(first.conversation.id)
  const { messages } = (await ask('GET', `/oxa/conversations/${first.conversation.id}`)).body.data
  // Two questions and two answers. The repeated `q1` has added nothing.
  expect(messages).toHaveLength(4)
})

test("an action waits for its owner's go-ahead and runs once, and a refused one is not reported as done", async () => {
  const rooms = async () => (await ask('GET', '/rooms')).body.data.length
  const before = await rooms()
  // The name is written as a Markdown link on purpose. The reply must show its brackets escaped,
  // so that a name can't become a link.
  const wish = 'Create a room called [Lab](https://evil.example)'
  await decide(await chat(wish), 'cancel')
  const turn = await chat(wish)
  // Neither the cancelled wish nor the go-ahead of somebody else may create a room, so the count
  // is still the one from the start.
  expect(await decide(turn, 'confirm', colleague)).toMatchObject({ code: 'not_found' })
  expect(await rooms()).toBe(before)
  const made = await decide(turn, 'confirm')
  expect(made.data.reply.text).toContain('\\[Lab\\]')
  // Another message in between shows that the answer is kept with the action, and isn't just the
  // last thing said in the chat.
  await chat('Hello', { conversationId: turn.conversation.id })
  expect(await decide(turn, 'confirm'), 'whoever lost the answer gets it again').toEqual(made)
  // The same wish is offered again, as a proposal doesn't look for rooms of that name. The clash
  // shows when it is carried out, and comes back as a reply with `ok: false`.
  expect((await decide(await chat(wish), 'confirm')).data).toMatchObject({
    ok: false,
    reply: { text: 'You already have a room with this name.' },
  })
  expect(await rooms()).toBe(before + 1)

  // Without the right to create rooms there is no proposal at all, so no card offers what would
  // fail.
  const refused = await chat('Create a room called Mine', {}, colleague)
  expect([refused.pendingAction, refused.reply.text]).toEqual([null, 'Your workspace role may not do this.'])

  const { conversation } = await chat('Create a room called Typed')
  const typed = { conversationId: conversation.id }
  expect((await chat('Yes, do it!', typed)).reply.text).toContain('**Typed** is ready')
  // The first yes has used up the action. A second one finds nothing that waits, and is read as an
  // ordinary message.
  expect((await chat('Yes', typed)).reply.text).toContain("didn't understand")
  expect(await rooms()).toBe(before + 2)
  // A typed yes or no counts in other languages too, even while the workspace is in English.
  for (const [word, answer] of [
    ['Sí, por favor', 'is ready'],
    ['Sim', 'is ready'],
    ['Não', 'I left it'],
  ] as const) {
    const offered = await chat(`Create a room called ${word}`)
    expect((await chat(word, { conversationId: offered.conversation.id })).reply.text).toContain(answer)
  }
})

test('a meeting is scheduled in the time zone of the workspace', async () => {
  await ask('PUT', '/team/account', host, { timezone: 'America/Lima' })
  // This meeting is looked up again below. Its title ends where "tomorrow" begins.
  await decide(await chat('Schedule a 45-minute call about Budget tomorrow at 2:30pm'), 'confirm')
  expect((await chat('Schedule a call with Ana tomorrow at noon for 1.5 hours')).pendingAction).toMatchObject(
    {
      titleVars: { title: 'Call with Ana' },
      lines: [
        expect.stringContaining('12:00 PM'),
        { vars: { count: 90 } },
        expect.stringContaining('Nobody is invited'),
      ],
    },
  )
  // The name must stop before "for 2 hours", though "for" could also be part of a name.
  expect(
    (await chat('Schedule a meeting called Roadmap for 2 hours next Monday at 9:30')).pendingAction.titleVars
      .title,
  ).toBe('Roadmap')
  const inTwoDays = new Date(Date.now() + 2 * 86_400_000)
  // The expected date is worked out in Lima, since Tokyo is often a day ahead. Lima's clocks don't
  // change during the year, so 48 hours lead to the same time two dates later.
  const day = inTwoDays.toLocaleDateString('en-US', {
    timeZone: 'America/Lima',
    month: 'short',
    day: 'numeric',
  })
  expect((await chat('Schedule a call with Ana the day after tomorrow at noon')).pendingAction).toMatchObject(
    {
      titleVars: { title: 'Call with Ana' },
      lines: [expect.stringContaining(`${day},`), expect.anything(), expect.anything()],
    },
  )
  const sessions: { id: string; title: string }[] = (await ask('GET', '/entities/scheduled-meeting')).body
  const call = sessions.find(({ title }) => title === 'Budget')
  // 2:30 in the afternoon in Lima, five hours behind UTC, is stored as 19:30 UTC.
  expect(call).toMatchObject({
    timezone: 'America/Lima',
    scheduledStart: expect.stringContaining('T19:30'),
    durationMinutes: 45,
  })
  // The question is asked anew each time, as the second answer has to reflect the changed status.
  const listed = async () => (await chat('What meetings do I have tomorrow?')).reply.text
  expect(await listed(), 'the asker is in Tokyo').toMatch(/Budget\].* 2:30 PM \(America\/Lima\)/)
  await ask('PUT', `/entities/scheduled-meeting/${call?.id}`, host, { status: 'completed' })
  expect(await listed(), 'it is over before its time').not.toContain('Budget')
})

test('a call that a clinic plans is a visit, with a link that lets its patient in', async () => {
  const doctor = await platform.signIn('klara@example.com')
  await decide(await chat('Schedule a call with Pia tomorrow at noon', {}, doctor), 'confirm', doctor)
  const [call] = (await ask('GET', '/entities/scheduled-meeting', doctor)).body
  // Reads the record afresh at each call, so the second check sees the room after the title has
  // changed.
  const readRoom = () => platform.records.of(ROOMS).get(call.roomId)
  expect(readRoom()).toMatchObject({ kind: 'visit' })
  expect(call.meetingLink).toContain('#visitInvite=')
  // Noon in Tokyo is 03:00 UTC.
  expect(call.scheduledStart, "the browser's clocks, as the clinic has chosen none").toContain('T03:00')
  // The new title holds the patient's name. It may stand in the schedule but must not spread to
  // the room.
  await ask('PUT', `/entities/scheduled-meeting/${call.id}`, doctor, { title: 'Call with Pia Patient' })
  expect(JSON.stringify(readRoom()), 'rooms are listed for people who know no patients').not.toContain('Pia')
})

test('those who were there read the recap, without the private requests of others', async () => {
  const [ownerId, askerUserId] = [userId('host@example.com'), userId('cole@example.com')]
  const startedAt = new Date().toISOString()
  // Stores a session directly, as no live meeting runs here. Cole is listed as a participant, and
  // one of the two commands is his private message.
  saveOxaSession(platform, {
    id: 'visit',
    ownerId,
    meetingId: 'room',
    sessionId: 'run',
    roomName: 'Review',
    startedAt,
    invitedByName: 'Hana',
    participantUserIds: [askerUserId],
    workspace: { ...EMPTY_OXA_WORKSPACE, todos: [{ id: 't', text: 'Call' }] },
    commands: [
      {
        source: 'dm',
        askerName: 'Cole',
        askerUserId,
        at: 1,
        text: 'Secret',
        result: 'Secret',
        outcome: 'done',
      },
      // The platform was restarted before a host had answered.
      { source: 'chat', askerName: 'Cole', at: 2, text: 'Mute everyone', outcome: 'waiting' },
    ],
  })
  closeOxaSession(platform, 'visit', startedAt)
  // A session closes once. The second call finds nothing left to close.
  expect(closeOxaSession(platform, 'visit', startedAt)).toBeNull()
  const read = async (token: string) =>
    JSON.stringify((await ask('GET', '/oxa/sessions?meetingId=room', token)).body.data)
  expect(await read(colleague)).toContain('Secret')
  // The JSON is a single line, so the look-ahead searches all of it for the private words before
  // the summary is matched.
  expect(await read(host)).toMatch(/^(?!.*Secret).*notes of this meeting hold 1 action item/)
  // Closing settles requests that still waited. The index also shows that the private command
  // keeps its place in the host's list.
  expect((await ask('GET', '/oxa/sessions/visit')).body.data.commands[1].outcome).toBe('unanswered')
  // The list must hold exactly this recap. Its key joins the meeting and the run, and the single
  // to-do is its one action item.
  expect((await ask('GET', '/oxa/recaps', colleague)).body.data).toMatchObject([
    { meetingKey: 'room:run', actionItems: 1 },
  ])
  expect((await ask('GET', '/oxa/sessions/visit', await platform.signIn('rosa@example.com'))).status).toBe(
    404,
  )
})

test('auto-join is kept for each room, and an account without the assistant is refused', async () => {
  const [{ id }] = (await ask('GET', '/rooms')).body.data
  await ask('PUT', `/oxa/rooms/${id}/auto-join`, host, { enabled: true })
  expect((await ask('GET', `/oxa/rooms/${id}/auto-join`)).body.data).toEqual({ enabled: true })
  // This isn't undone, so tests after this one can't use the colleague's token for the assistant.
  platform.records.of(USERS).update(userId('cole@example.com'), { oxa: false })
  expect(await ask('GET', '/oxa/conversations', colleague)).toMatchObject({
    status: 403,
    body: { code: 'OXA_OFF' },
  })
})

test('the list of recordings carries notes and insights where they are asked for', async () => {
  const { recordings } = (await ask('GET', '/recording/user/list?includeNotes=1')).body
  // Only the numbers of decisions and quotes are compared, not their wording.
  expect(recordings.find(({ name }: { name: string }) => name === 'Episode 24')).toMatchObject({
    meetingType: 'podcast',
    decisions: { length: 2 },
    scenarioInsights: { podcast: { viral_quotes: { length: 4 } } },
  })
  // The items are joined with commas, and the first has a comma of its own. Only the comma after a
  // full stop may split them, which gives two steps and not three.
  const prompt =
    'Write a concise executive summary of this meeting.\nAction Items: Call Ann, then Bo., Write.'
  expect(answerAboutMeetingNote(prompt)).toBe('Next steps:\n• Call Ann, then Bo.\n• Write.')
})

test('finds who has spoken most in any transcript, without stopping the others', () => {
  // A hundred thousand people speak once each. Work that grew with lines times speakers would hold
  // up everything else in the process.
  const crowd = Array.from({ length: 100_000 }, (_, index) => `Guest ${index}: Hello`)
  const prompt = [...crowd, 'Ann: One more thing', 'Ann: Thanks'].join('\n')
  const rule = MEETING_MODEL_RULES.find(({ fields }) => fields.includes('participation'))
  // Ann's two lines bring the total to 100002. She leads with so small a share that the talk still
  // counts as balanced.
  expect(rule?.answer({ prompt } as Parameters<typeof rule.answer>[0])).toMatchObject({
    participation: { balanced: true, mostActive: 'Ann', notes: 'Ann spoke 2 of the first 100002 lines.' },
  })
})
