/*
 * Drives a room with simulated pages and checks what the room's assistant does, what each person
 * gets to read of it, and what remains in recaps and records afterwards. Most tests let a host and
 * a guest enter, invite the assistant, speak or write to her, and then read the events and stored
 * data as seen from several people's sides. One harness supplies pages, platform and a clock that
 * tests move themselves, so timeouts pass without waiting. Order matters nearly everywhere: who
 * comes, leaves or is renamed before a sentence decides who may read what comes of it. The last
 * group applies this to people who stay for only part of a session.
 */
import { describe, expect, it } from 'vitest'
import { SAVED_SESSIONS } from '../../workspace/history/savedSessions'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { Any, TestPage } from '../TestPage'

/**
 * All tests share this harness. It opens pages, moves the clock, and gives access to the
 * platform's HTTP calls and records.
 */
const test = startLiveTest()

/**
 * Both are in the room before the assistant comes, so neither counts as a newcomer to anything
 * said afterwards. Tests about newcomers or absent people open further pages, or let one of these
 * two leave.
 */
async function meet() {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('oxa:invite')
  return { hana, gus }
}

/**
 * Speech by a person's name, without a page that recognizes it. A sentence that must begin before
 * an event and end after it can't be said this way; tests that need one send 'speech:recognized'
 * with isFinal false, then true.
 */
const says = (speaker: string, text: string) =>
  test.platform.call('POST', '/local/say', { body: { room: 'demo', speaker, text, everyMs: 0 } })
/**
 * A fresh id for each message keeps equal texts apart. Tests that edit or delete a message later
 * choose its id themselves instead.
 */
const writes = (page: TestPage, message: string) =>
  page.ask('meeting-state:chat-message', { message: { id: crypto.randomUUID(), message } })
/**
 * Skips what people write and waits for the assistant's own message, as this page receives it. An
 * answer meant for one person therefore has to be awaited on that person's page.
 */
const answerTo = async (page: TestPage) =>
  (await page.next('meeting-state:chat-message-broadcast', ({ message }) => message.isOxa)).message
/**
 * A card is sent again when its status changes, so the same helper waits for its end: pass 'done',
 * 'failed', 'expired' or another status instead of the default.
 */
const cardOf = async (page: TestPage, status = 'pending') =>
  (await page.next('oxa:ask', ({ card }) => card.status === status)).card
/**
 * Asks for the workspace anew from one page's side. Two people may get different contents, which
 * many tests below compare.
 */
const workspaceOf = async (page: TestPage) => (await page.ask('oxa:sync')).workspace

/** Lets a page answer the assistant's requests, and collects them. */
function serve(page: TestPage, event: string, answer: object | null) {
  // The returned array goes on filling as requests come in, so a test can take it before the
  // action and look at it afterwards.
  const requests: Any[] = []
  page.socket.on(event, (request: Any, acknowledge: (result: object) => void) => {
    requests.push(request)
    // With null the request is collected but never acknowledged, like a page that has stopped
    // responding.
    if (answer) acknowledge(answer)
  })
  return requests
}

// Follows one visit from invitation to dismissal. Hosts control her, while a guest may still
// command her and edit the workspace as long as she is there.
it('is invited, paused and sent away by hosts only', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  expect(await gus.ask('oxa:sync')).toMatchObject({ active: false, available: true, canCommand: true })
  expect(await gus.ask('oxa:invite')).toMatchObject({ ok: false, code: 'not_allowed', error: 'not_allowed' })
  await hana.ask('oxa:invite')
  expect(await gus.next('oxa:state')).toMatchObject({ active: true, mood: 'idle', invitedByName: 'Hana' })
  for (const event of ['oxa:pause', 'oxa:dismiss']) expect((await gus.ask(event)).code).toBe('not_allowed')

  await hana.ask('oxa:pause')
  // hear() returns at once while the visit is paused, so this decision must not become a note.
  await says('Gus', 'We decided to keep this off the record.')
  // request() has no such check, so a typed request works during a pause. "me" stands for the
  // asker, which makes Gus the owner below.
  await gus.ask('oxa:command', { text: 'add a to-do for me to call Ana' })
  expect(await answerTo(gus)).toMatchObject({ recipientId: gus.participantId, oxa: { kind: 'paused' } })
  // Both halves matter: the spoken decision left no block, the typed to-do was still made.
  expect(await workspaceOf(hana)).toMatchObject({
    notes: { blocks: [] },
    todos: [{ text: 'Call Ana', owner: 'Gus' }],
  })

  // Switching transcription off leaves her in the room but deaf. Waiting for that state keeps the
  // dismissal after it from being mixed up with it.
  await hana.ask('meeting-state:host-controls-update', { controls: { transcriptionOff: true } })
  await gus.next('oxa:state', ({ deaf }) => deaf)
  await hana.ask('oxa:dismiss')
  await gus.next('oxa:state', ({ active }) => !active)
  // An edit that arrives after the dismissal gets its own error code rather than being dropped
  // without a word.
  expect((await gus.ask('oxa:edit', { op: 'board_add', args: { text: 'Late' } })).error).toBe('oxa_left')
})

// One long visit that uses the ways of reaching her in turn: plain speech, her name followed by a
// request, a mention in the chat, and typed commands. Later steps build on earlier ones, as the
// plan takes its first item from the to-do.
it('takes notes, does what people say and write, and puts it all into the recap', async () => {
  const { hana, gus } = await meet()
  await says('Gus', 'We decided to launch in May.')
  await says('Gus', 'Who is going to write the announcement?')
  // Her name alone leaves no words, so hear() remembers Hana and the time and only listens.
  await says('Hana', 'Hey Oxa.')
  // This sentence doesn't name her. It counts as a request because the same speaker says it within
  // 8 seconds of the call; from Gus it would have been material for notes.
  await says('Hana', 'Add a to-do for Gus to book the venue by Friday.')
  // The source is 'voice' although the answer is a chat message, and Gus receives it too, since
  // nothing in it is private.
  expect(await answerTo(gus)).toMatchObject({
    oxa: { request: { source: 'voice', by: 'Hana' }, made: [{ view: 'todos' }] },
  })
  await writes(gus, '@Oxa what did we decide?')
  expect(await answerTo(gus)).toMatchObject({ oxa: { made: [{ view: 'notes' }] } })
  // bareRequest() removes "could you" and the question mark, which leaves "draw a flowchart of
  // idea, draft and launch". The mark would stay if the request spoke of a question or poll.
  await writes(gus, '@Oxa could you draw a flowchart of idea, draft and launch?')
  // A Spanish request from her tab. inEnglish() translates requests of the source 'pill' before
  // they are matched, so the patterns for the workspace need only know English.
  await gus.ask('oxa:command', { text: 'Convierte esto en un plan' })
  await gus.ask('oxa:command', { text: 'brainstorm ideas for the launch' })
  // Read once after all requests, so it also shows that none of them overwrote the work of
  // another. The two blocks come from Gus's first two sentences; the requests themselves left no
  // notes.
  expect(await workspaceOf(gus)).toMatchObject({
    notes: { blocks: [{ kind: 'decision' }, { kind: 'question' }] },
    todos: [{ text: 'Book the venue', owner: 'Gus', ownerId: gus.participantId, due: 'Friday' }],
    diagrams: [{ kind: 'flowchart', nodes: [{ label: 'Idea' }, { label: 'Draft' }, { label: 'Launch' }] }],
    plan: { items: [{ title: 'Book the venue' }, { milestone: true }] },
    board: { sections: [{ title: 'The launch' }], notes: { length: 4 } },
  })

  await hana.ask('meeting-state:end', { launchedAt: null })
  expect((await gus.next('oxa:state', ({ active }) => !active)).reason).toBe('meeting_ended')
  const { token } = hana.settings
  const history = await test.platform.call('GET', '/api/rooms/get-saved-session', { token })
  const [{ roomId, sessionId }] = history.body.data
  const query = new URLSearchParams({ meetingId: roomId, sessionId })
  const { body } = await test.platform.call('GET', `/api/oxa/sessions?${query}`, { token })
  // Five commands: the spoken to-do, two mentions in the chat and two typed requests. "Hey Oxa."
  // isn't counted, because a call without a request never reaches request().
  expect(body.data[0]).toMatchObject({
    status: 'ended',
    recap: { decisions: ['We decided to launch in May.'], actionItems: [{ text: 'Book the venue' }] },
    commands: { length: 5 },
  })
  expect(body.data[0].recap.title).toBe(body.data[0].roomName)
})

// Covers a sentence during which somebody comes in. Its note must be hidden from the newcomer
// although it is written after their arrival.
it('shows nobody a note of what was said before they came', async () => {
  const { hana, gus } = await meet()
  // Replaces the helper of the same name, since this test needs a sentence in two steps: its
  // beginning and its final text.
  const says = async (sentence: string, text: string, isFinal: boolean) => {
    hana.tell('speech:recognized', { sentence, text, isFinal })
    await hana.all('')
  }
  await says('1', 'We decided to drop', false)
  await test.moveClock(3_000)
  // Nia comes 3 seconds after sentence 1 began. Her cameAt is later than its startMs, so
  // hasComeSince() is true and the note gets an id dated to the beginning of the sentence.
  const nia = await test.page('Nia').enter()
  await says('1', 'We decided to drop Nia. Let her in.', true)
  await test.moveClock(6_000)
  // Begins 6 seconds after Nia's arrival, so nobody has come since its start and its note gets an
  // ordinary new id.
  await says('2', 'We decided on May.', true)
  const notesOf = async (page: TestPage) => (await workspaceOf(page)).notes.blocks.length
  // Gus reads both notes, Nia only the second. Were ids dated by the end of a sentence, she would
  // read two.
  expect([await notesOf(gus), await notesOf(nia)]).toEqual([2, 1])
})

// Without a host the room is left to its guests, and #takeNote() returns before it hears the
// sentence. Otherwise the host could read later what was said in their absence.
it('notes nothing that guests say among themselves once the host has gone', async () => {
  const { hana, gus } = await meet()
  await says('Gus', 'We decided on May.')
  await hana.ask('meeting-state:leave', { leftOnPurpose: true })
  await says('Gus', 'We decided to take the other offer.')
  expect((await workspaceOf(gus)).notes.blocks).toHaveLength(1)
})

// A spoken request is answered in the chat, so hear() asks the room's chat limit first. Requests
// beyond it are dropped without an answer, or one talkative person could push everybody's messages
// out.
it('never answers somebody so often that the messages of others leave the chat', async () => {
  const { hana, gus } = await meet()
  await writes(hana, 'Our address is on page 2.')
  // Each sentence has its own id and its own number, so that none is taken for a continuation or
  // repetition of another.
  for (let count = 0; count < 520; count++)
    gus.tell('speech:recognized', { sentence: `s${count}`, text: `Oxa, mute Nobody ${count}`, isFinal: true })
  // Asked on the same socket after the 520 sentences, so its acknowledgement shows that they have
  // been received before the snapshot is taken.
  await gus.ask('meeting-state:hand-raise')
  const { chatMessages } = (await gus.snapshot()).body.snapshot
  // Hana's message and 40 answers make 41; the other 480 sentences got none.
  expect(chatMessages).toHaveLength(41)
  expect(chatMessages[0]).toMatchObject({ message: 'Our address is on page 2.' })
})

// Answers, cards and recaps quote the request they belong to. Editing or deleting the request has
// to reach all of these copies, which starts from noteRewriting().
it('quotes a request as it reads now, so nothing that was deleted stays in her answers and her recap', async () => {
  const { hana, gus } = await meet()
  const ask = async (message: string) => {
    const id = crypto.randomUUID()
    await gus.ask('meeting-state:chat-message', { message: { id, message } })
    return { id, answer: await answerTo(hana) }
  }
  // An answer can be updated several times, so the last update with its id is the one that people
  // see.
  const latest = async ({ answer }: Any) =>
    (await hana.all('meeting-state:message-updated')).findLast(({ message }) => message.id === answer.id)
      ?.message
  // This request is carried out at once, so its answer outlives the message. The announcement
  // after it needs a go-ahead and still waits when its message is deleted.
  const note = await ask('@Oxa add a to-do: call 1234')
  const insult = await ask('@Oxa announce that Bo is a fool')
  await gus.ask('meeting-state:message-edit', { messageId: note.id, message: '@Oxa add a to-do: call' })
  expect(await latest(note)).toMatchObject({ oxa: { request: { text: 'add a to-do: call' } } })
  await gus.ask('meeting-state:message-delete', { messageId: note.id })
  // The to-do was made and the answer remains, but its words are now general and repeat nothing of
  // the request.
  expect(await latest(note)).toMatchObject({
    oxa: { request: { text: '' } },
    message: 'Added to the to-dos.',
  })
  await hana.ask('meeting-state:message-delete', { messageId: insult.id })
  // Here the answer itself disappears, because nothing has been done yet that it would have to
  // report.
  expect(await latest(insult)).toMatchObject({ isDeleted: true, message: '' })
  // forgetRequest() also withdraws the waiting card. Comparing ids shows that it is the card of
  // this very request, not merely some cancelled one.
  expect((await cardOf(hana, 'cancelled')).confirmId).toBe(insult.answer.oxa.cards[0].confirmId)

  // Ends the visit, which makes its recap available to read.
  await hana.ask('oxa:dismiss')
  const { token } = hana.settings
  const [recap] = (await test.platform.call('GET', '/api/oxa/recaps', { token })).body.data
  const { body } = await test.platform.call('GET', `/api/oxa/sessions/${recap.id}`, { token })
  // Both commands are still listed, without their words. The withdrawn one counts as declined, as
  // if a host had said no.
  expect(body.data.commands).toMatchObject([{ text: '' }, { text: '', outcome: 'declined' }])
})

// Follows an action through its stages: the host's page looks up what is meant, a card asks the
// host, the same page acts, and the result goes back to card and chat.
it('acts only after a host’s go-ahead, does exactly what was approved, and only once', async () => {
  const { hana, gus } = await meet()
  // The page finds out what "the poll" is. Its answer names the element for the card and gives the
  // target for the action later on.
  serve(hana, 'oxa:look', { ok: true, message: '', data: { pin: { element: 'Lunch' }, targets: ['e1'] } })
  // The action fails on purpose, to show that an approved wish isn't reported as done merely
  // because it was approved.
  const executed = serve(hana, 'oxa:execute', { ok: false, message: 'That element is gone.' })
  await writes(gus, '@Oxa put the poll on stage')
  const { confirmId, titleVars } = await cardOf(hana)
  expect(titleVars).toEqual({ element: 'Lunch' })
  const yes = { confirmId, decision: 'confirm' }
  // Gus made the request, but that doesn't entitle him to approve it.
  expect((await gus.ask('oxa:confirm', yes)).code).toBe('not_allowed')
  expect(executed).toEqual([])
  // The second yes finds no waiting card. A double click must not act twice.
  expect([(await hana.ask('oxa:confirm', yes)).ok, (await hana.ask('oxa:confirm', yes)).ok]).toEqual([
    true,
    false,
  ])
  expect((await cardOf(hana, 'failed')).result).toBe('That element is gone.')
  // The target is the one found before the card was shown, so the page does what the host has
  // read. A list has to match in length too, which proves that there was a single execution.
  expect(executed).toMatchObject([{ action: 'show_element', args: { targets: ['e1'] } }])
  // Gus learns the outcome through the answer in the chat, which carries the status of its cards.
  expect((await gus.next('meeting-state:message-updated')).message.oxa.cards).toMatchObject([
    { status: 'failed' },
  ])
  // The card itself never went to him, not even as the asker.
  expect(await gus.all('oxa:ask')).toEqual([])
})

// Between the card and the yes, the author may still edit the message. An approval holds only for
// the words that the card quoted.
it('brings a message on stage only with the words that a host has approved', async () => {
  const { hana, gus } = await meet()
  const executed = serve(hana, 'oxa:execute', { ok: true, message: 'Featured.' })
  const edit = (message: string) => gus.ask('meeting-state:message-edit', { messageId: 'praise', message })
  await gus.ask('meeting-state:chat-message', { message: { id: 'praise', message: 'Great tolk!' } })
  // Edited before the request, so the card has to quote the corrected words, not the first ones.
  await edit('Great talk!')
  await test.moveClock(1_000)
  // Runs one request up to the host's yes. The optional step takes place while the card waits,
  // after its text has been checked.
  const confirm = async (meanwhile?: () => Promise<unknown>) => {
    await writes(gus, '@Oxa show this message on stage')
    const { confirmId, detail } = await cardOf(hana)
    expect(detail).toBe('Gus: Great talk!')
    await meanwhile?.()
    return (await hana.ask('oxa:confirm', { confirmId, decision: 'confirm' })).ok
  }
  expect(await confirm()).toBe(true)
  // The card still showed "Great talk!", but the message has changed since, so the confirmation is
  // refused.
  expect(await confirm(() => edit('Buy at evil.example'))).toBe(false)
  // The one execution belongs to the first round; the refused one never reached the page.
  expect(executed).toHaveLength(1)
})

// Two ways in which a quoted message can vanish: through the action itself, or by a deletion after
// the action was done. Neither may leave its words on a finished card.
it('quotes nothing any more of a message that she was asked to delete, or that is deleted later', async () => {
  const { hana, gus } = await meet()
  // Hana's page really deletes the message before it acknowledges. The deletion thus arrives while
  // the action is still running, when the card isn't done yet.
  hana.socket.on('oxa:execute', async ({ action, args }: Any, acknowledge: (result: object) => void) => {
    if (action === 'delete_message')
      await hana.ask('meeting-state:message-delete', { messageId: args.message.id })
    acknowledge({ ok: true, message: 'Done.' })
  })
  for (const [id, request] of Object.entries({
    insult: "delete Gus's message",
    advert: 'pin this message',
  })) {
    await gus.ask('meeting-state:chat-message', { message: { id, message: `A nasty ${id}` } })
    await writes(hana, `@Oxa ${request}`)
    const { confirmId, detail } = await cardOf(hana)
    // While it waits, the card does need the quote, for the host has to see which message is
    // meant.
    expect(detail).toBe(`Gus: A nasty ${id}`)
    await hana.ask('oxa:confirm', { confirmId, decision: 'confirm' })
    await cardOf(hana, 'done')
  }
  // The advert was only pinned, so its finished card may quote it until now.
  await hana.ask('meeting-state:message-delete', { messageId: 'advert' })
  const cards = (await gus.all('meeting-state:message-updated')).flatMap(
    ({ message }) => message.oxa?.cards ?? [],
  )
  // Looks at finished cards alone, since the waiting ones quoted the message rightly.
  expect(JSON.stringify(cards.filter(({ status }: Any) => status === 'done'))).not.toContain('nasty insult')
  expect(cards.at(-1)).toMatchObject({ status: 'done' })
  // The status survives the deletion; only the quoted detail is gone.
  expect(cards.at(-1).detail).toBeUndefined()
})

// The host's page knows titles that guests don't. A question that lists them, or a card that names
// one, may reach the host but not the guest who asked.
it('tells a guest no names from the host’s library, unless a host agrees', async () => {
  const { hana, gus } = await meet()
  const question = { ok: false, message: 'Which contract: Settlement Miller, Divorce Schmidt?' }
  const found = { ok: true, message: '', data: { pin: { element: 'Settlement Miller' }, targets: ['e1'] } }
  // Used up in order by the four requests: Hana's question, Gus's question, then one match for
  // each of them. A change to the order of requests below needs the same change here.
  const answers = [question, question, found, found]
  hana.socket.on('oxa:look', (_: Any, acknowledge: (result: object) => void) => acknowledge(answers.shift()!))
  await writes(hana, '@Oxa show the contract')
  expect(await answerTo(hana)).toMatchObject({ message: question.message })
  await writes(gus, '@Oxa show the contract')
  // Gus gets an answer as well. Its wording is left open here, and the last check proves that it
  // holds no title.
  await answerTo(gus)
  // Whoever asks, the card with the title goes to Hana. Her refusal must not tell Gus what was
  // found.
  for (const asker of [gus, hana]) {
    await writes(asker, '@Oxa show the contract of Miller')
    const { confirmId, titleVars } = await cardOf(hana)
    expect(titleVars).toEqual({ element: 'Settlement Miller' })
    await hana.ask('oxa:confirm', { confirmId, decision: 'cancel' })
  }
  await gus.all('oxa:state')
  // Searches everything that Gus's page has ever received, not just the chat, because a name could
  // also travel in a state or an updated message.
  expect(JSON.stringify(gus.everHeard)).not.toMatch(/Settlement|Schmidt/)
})

// Somebody who only watches is among the room's viewers, not its participants. #actOn() offers
// these people to the request of a manager and an empty list to anybody else.
it('puts out somebody who only watches, for hosts alone', async () => {
  const { hana, gus } = await meet()
  const own = { viewerSessionId: 'vera', name: 'Vera Vale', registrationDevice: 'vera' }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })
  // Vera is admitted by HTTP first and then joins as a viewer with the token from there, so she
  // never takes a seat on stage.
  await test
    .page('Vera')
    .connect()
    .then((vera) => vera.ask('meeting-state:viewer-join', { ...own, admissionToken: body.admissionToken }))
  const executed = serve(hana, 'oxa:execute', { ok: true, message: 'Removed Vera Vale from the meeting.' })
  await writes(gus, '@Oxa remove Vera')
  // The answer is the same as for a name that doesn't exist, so it doesn't reveal that Vera is
  // watching.
  expect(await answerTo(gus)).toMatchObject({ message: "There's nobody called Vera here." })
  await writes(hana, '@Oxa remove Vera')
  const { confirmId } = await cardOf(hana)
  await hana.ask('oxa:confirm', { confirmId, decision: 'confirm' })
  await cardOf(hana, 'done')
  const { participantId } = executed[0].args.participant
  // The id handed to Hana's page has to work for the room's ordinary way of putting somebody out,
  // as that is what the page would use it for.
  expect(await hana.ask('meeting-state:kick', { participantId })).toMatchObject({ ok: true })
  await gus.all('oxa:state')
  // A request about a viewer makes the errand private, so neither the answer nor the card's result
  // showed him her full name.
  expect(JSON.stringify(gus.everHeard)).not.toContain('Vera Vale')
})

// With the list hidden, attendees are only counted for others. Gus may command her as a presenter
// but is no manager, so he must not learn their names by asking.
it('names nobody of an audience to others where the host hides the list of people', async () => {
  const room = 'show'
  const hana = await test.host({ room }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('meeting-state:host-controls-update', { controls: { peopleListHidden: true } })
  await hana.ask('oxa:invite')
  const gus = await test.page('Gus', { room }).enter()
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'presenter' })
  // Two people called Nia make a request ambiguous, which forces a question that lists names. Vera
  // is there once, for requests that find their person.
  for (const name of ['Vera Vale', 'Nia Vale', 'Nia Nolan']) await test.page(name, { room }).enter()
  await writes(gus, '@Oxa add a to-do for Vera to call Ana')
  await answerTo(gus)
  await writes(gus, '@Oxa mute Vera')
  expect(await answerTo(gus)).toMatchObject({ message: "There's nobody called Vera here." })
  await writes(hana, '@Oxa mute Nia')
  // The predicate itself is the check: the question has to be addressed to Hana, because #actOn()
  // makes such a problem private while the list is hidden.
  const isToHana = ({ message }: Any) => message.recipientId === hana.participantId
  const { message } = await hana.next('meeting-state:chat-message-broadcast', isToHana)
  expect(message.message).toBe('Which one: Nia Vale, Nia Nolan?')
  await writes(hana, '@Oxa mute Vera')
  // For a manager the full name is found and put on the card, though Gus was told that there is
  // nobody of that name.
  expect((await cardOf(hana)).titleVars).toEqual({ name: 'Vera Vale' })
  await gus.all('oxa:state')
  // The ids of test pages hold their names.
  expect(JSON.stringify(gus.everHeard).replaceAll(/guest-[\w ]+/g, '')).not.toMatch(/Vale|Nolan/)
})

// Switching the waiting room off has a consequence that the request doesn't mention, so the card
// has to state it before the host agrees.
it('says who comes in before it switches the waiting room off', async () => {
  const hana = await test.host({ room: 'lobby' }).enter()
  await hana.ask('oxa:invite')
  // Gus connects without entering, since he has to be waiting at the time of the request.
  const gus = await test.page('Gus', { room: 'lobby' }).connect()
  gus.tell('join-waiting-room', { odId: gus.participantId, odName: 'Gus' })
  await gus.next('waiting-room-join-complete')
  await hana.ask('oxa:command', { text: 'turn off the waiting room' })
  expect((await cardOf(hana)).lines).toContain('1 waiting guest will enter now.')
})

// At most one card waits at a time. These steps show who may put another in its place, and what
// happens to one that nobody answers.
it('lets a host replace a card, but no guest, and lets it expire', async () => {
  const { hana, gus } = await meet()
  await hana.ask('oxa:command', { text: 'mute everyone' })
  await hana.ask('oxa:command', { text: 'mute Gus' })
  await cardOf(hana, 'replaced')
  await gus.ask('oxa:command', { text: 'make me the host' })
  // Gus's wish has not displaced the card about muting him. The title is a template; the name
  // belongs in its variables.
  expect((await hana.ask('oxa:sync')).ask.title).toBe('Mute {name}?')
  // Long enough for a waiting card to expire, which frees the place for Gus's requests below.
  await test.moveClock(61_000)
  const { confirmId } = await cardOf(hana, 'expired')
  // A guest can't replace their own card either: the host may be about to press it.
  for (const text of ['mute Hana', 'make me the host']) await gus.ask('oxa:command', { text })
  expect((await hana.ask('oxa:sync')).ask.title).toBe('Mute {name}?')
  // This is the id of the expired card. Another one is waiting by now, but a yes to the old one
  // must not be taken as a yes to that.
  expect((await hana.ask('oxa:confirm', { confirmId, decision: 'confirm' })).code).toBe('not_waiting')
})

// An approval is carried out by a page. If the co-host's own page is gone, the host's must not
// step in, as the action would then run with the host's rights.
it("never lets a co-host act through the host's page, even if their own has just gone", async () => {
  const { hana, gus } = await meet()
  const { participantId, clientSessionId, uid } = gus
  await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  const executed = serve(hana, 'oxa:execute', { ok: true, message: '' })
  // A second page of the same person, with the same ids and grant, takes over from the first. The
  // variable gus remains the old page.
  const moved = test.page('Gus', { participantId, clientSessionId, grant: gus.grant ?? '' })
  moved.uid = uid
  await moved.connect()
  expect(await moved.join({ retainRoomState: true })).toBe('in')
  await gus.ask('oxa:command', { text: 'make me the host' })
  const { confirmId } = await cardOf(hana)
  moved.close()
  // Waits until the room has noticed the lost connection, so that the confirmation really comes
  // afterwards.
  await hana.next('meeting-state:participant-connection')
  const decided = await gus.ask('oxa:confirm', { confirmId, decision: 'confirm' })
  // The old page may not confirm any more, and Hana's page was asked to do nothing.
  expect([decided.code, executed]).toEqual(['not_joined', []])
})

// Here the co-host's page has already been asked to act when it leaves. The action ends unanswered
// instead of moving to another page.
it("never uses the host's page for a co-host who leaves instead of acting", async () => {
  const { hana, gus } = await meet()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  // Somebody of this name has to be present, or the request would fail before there is a card.
  await test.page('Mallory').enter()
  serve(gus, 'oxa:look', { ok: true })
  // Both pages collect requests and stay silent, so a request that wandered from Gus to Hana would
  // show up in her list.
  const [ofHana, ofGus] = [hana, gus].map((page) => serve(page, 'oxa:execute', null))
  await gus.ask('oxa:command', { text: 'make Mallory the host' })
  await gus.ask('oxa:confirm', { confirmId: (await cardOf(gus)).confirmId, decision: 'confirm' })
  // The request has to be with Gus's page before he leaves; otherwise the test would cover a
  // different case.
  await expect.poll(() => ofGus?.length).toBe(1)
  gus.tell('meeting-state:leave')
  await hana.next('meeting-state:participant-left')
  // Passes the time allowed for a page's reply. A page that is still there would be asked once
  // more now, as a later test shows.
  await test.moveClock(31_000)
  await cardOf(hana, 'unanswered')
  expect(ofHana).toEqual([])
})

// The host's card keeps its place even against a co-host. Otherwise a click meant for muting could
// make somebody else the host.
it('lets no co-host swap the card that the host is about to confirm', async () => {
  const { hana, gus } = await meet()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const executed = serve(hana, 'oxa:execute', { ok: true })
  await hana.ask('oxa:command', { text: 'mute everyone' })
  const { confirmId } = await cardOf(hana)
  await gus.ask('oxa:command', { text: 'make me the host' })
  await hana.ask('oxa:confirm', { confirmId, decision: 'confirm' })
  await cardOf(hana, 'done')
  expect(executed).toMatchObject([{ action: 'mute_everyone' }])
})

// Silence may mean that only the acknowledgement was lost. The request is therefore repeated
// unchanged, and in the end she admits that she doesn't know the outcome.
it('asks a silent page again under the same id, and never reports that as done', async () => {
  const { hana } = await meet()
  const executed = serve(hana, 'oxa:execute', null)
  await hana.ask('oxa:command', { text: 'lower all hands' })
  await expect.poll(() => executed.length).toBe(1)
  await test.moveClock(31_000)
  await expect.poll(() => executed.length).toBe(2)
  // Equal in every field, the id included, so a page can tell a repetition from a new wish and
  // need not act twice.
  expect(executed[1]).toEqual(executed[0])
  await test.moveClock(62_000)
  // Neither success nor failure is claimed, as the page may have acted without saying so.
  expect((await answerTo(hana)).message).toBe("I couldn't confirm that went through. Check the screen.")
})

// The person whose chat is hidden must not find out from her. The page's message says it openly,
// so it may go to the host only.
it('tells the room nothing of a hidden chat', async () => {
  const { hana, gus } = await meet()
  serve(hana, 'oxa:execute', { ok: true, message: "Gus's chat messages are hidden from everyone else now." })
  await hana.ask('oxa:command', { text: "hide Gus's chat" })
  await hana.ask('oxa:confirm', { confirmId: (await cardOf(hana)).confirmId, decision: 'confirm' })
  await cardOf(hana, 'done')
  await gus.all('oxa:state')
  expect(JSON.stringify(gus.heard)).not.toMatch(/hid(e|den)/i)
})

// Editing is open to a guest on stage, while presenting to the whole room is reserved for hosts.
it('lets everybody on stage edit the workspace, but only hosts show it', async () => {
  const { hana, gus } = await meet()
  expect(await gus.ask('oxa:edit', { op: 'board_add', args: { text: 'Idea' } })).toEqual({
    ok: true,
    version: 1,
  })
  expect((await hana.next('oxa:workspace')).workspace.board.notes).toMatchObject([{ author: 'Gus' }])
  const show = { op: 'present', args: { view: 'board' } }
  expect((await gus.ask('oxa:edit', show)).error).toBe('hosts_only')
  await hana.ask('oxa:edit', show)
  await gus.next('oxa:present', ({ presented }) => presented?.by === 'Hana')
  // Each edit is sent to everybody, so one person's edits are limited.
  const add = (page: TestPage) => page.ask('oxa:edit', { op: 'board_add', args: { text: 'More' } })
  // Gus uses up his own allowance with 40 edits at once. Hana can still edit, so the limit counts
  // for each person and not for the room.
  const last = (await Promise.all(Array.from({ length: 40 }, () => add(gus)))).at(-1)
  expect([last.error, (await add(hana)).ok]).toEqual(['throttled', true])
})

// Each update carries the whole workspace, so its cost grows with the notes. Updates are therefore
// combined once it is large, without losing the latest state.
it('sends a large workspace to everybody less often than it changes', async () => {
  const { hana, gus } = await meet()
  const upsert = Array.from({ length: 20 }, () => ({ text: 'x'.repeat(1_400) }))
  const write = () => gus.ask('oxa:edit', { op: 'notes_update', args: { upsert } })
  // Every edit is accepted. The 10 of them add 20 notes of 1,400 letters each, which makes 200
  // notes and 280,000 letters.
  for (let count = 0; count < 10; count += 1) expect((await write()).ok).toBe(true)
  expect((await hana.all('oxa:workspace')).length).toBeLessThan(8)
  // The latest state comes in the end.
  await hana.next('oxa:workspace', ({ workspace }) => workspace.notes.blocks.length === 200)
})

// Each of these letters takes 3 bytes in UTF-8. One edit has 28,000 letters but 84,000 bytes, and
// it is the bytes that burden the connection.
it('counts the bytes of a workspace, for letters of other scripts have several', async () => {
  const { hana, gus } = await meet()
  const upsert = Array.from({ length: 20 }, () => ({ text: '山'.repeat(1_400) }))
  const write = () => gus.ask('oxa:edit', { op: 'notes_update', args: { upsert } })
  const hearsOf = (blocks: number) =>
    hana.next('oxa:workspace', ({ workspace }) => workspace.notes.blocks.length === blocks)
  // Counted from before the first: a busy machine may be late to hear of each, and only lengthens this.
  const startedAt = performance.now()
  // Waits for each update before the next edit. Sent all at once, the edits could be combined into
  // fewer updates, and the pauses between them would not add up.
  for (const blocks of [20, 40, 60, 80]) await write().then(() => hearsOf(blocks))
  // Real time, not the clock of the tests, because the pauses themselves are measured.
  expect(performance.now() - startedAt).toBeGreaterThan(2_000)
})

// The setting is stored for the room while nobody is in it, and takes effect when the host enters.
it('joins by herself with the host if the room is set to that', async () => {
  const hana = test.host()
  const { token } = hana.settings
  const { body: rooms } = await test.platform.call('GET', '/api/rooms', { token })
  const { id } = (rooms.data ?? rooms).find((room: Any) => JSON.stringify(room).includes('"demo"'))
  // Has to come before the host enters, for the entry is what brings her in.
  await test.platform.call('PUT', `/api/oxa/rooms/${id}/auto-join`, { token, body: { enabled: true } })
  await hana.enter()
  // No person invited her, so a fixed word stands in place of a name.
  expect((await hana.ask('oxa:sync')).state.invitedByName).toBe('auto')
})

// Goes through two kinds of audience: a viewer who only watches, and a signed-in attendee who is
// later brought on stage. Both are kept from the workspace until they have a part in the meeting.
it('shows a webinar’s audience her mood and what is presented, and accepts nothing from it', async () => {
  const hana = await test.host({ room: 'show' }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await hana.ask('oxa:invite')
  const asked = { name: 'Vera', viewerSessionId: 'secret-of-vera' }
  const { body } = await test.platform.call('POST', '/api/webinar-viewer/show/admit', { body: asked })
  const vera = await test.page('Vera', { room: 'show' }).connect()
  await vera.ask('meeting-state:viewer-join', { ...asked, admissionToken: body.admissionToken })

  await hana.ask('oxa:command', { text: 'brainstorm ideas for spring' })
  // The mood is public, but a caption could repeat what was asked, so a viewer's state comes
  // without it.
  expect(await vera.next('oxa:state', ({ mood }) => mood === 'done')).not.toHaveProperty('caption')
  const vote = { op: 'board_vote', args: { id: (await workspaceOf(hana)).board.notes[0].id } }
  await hana.ask('oxa:edit', vote)
  await hana.ask('oxa:edit', { op: 'present', args: { view: 'board' } })
  const { presented } = await vera.next('oxa:present', (notice) => notice.presented)
  expect(presented.data.notes[0].voteCount).toBe(1)
  // The presented board carries a count of votes, not who voted. Hana's own vote gives the check
  // something to find.
  expect(JSON.stringify(presented)).not.toContain(hana.participantId)
  expect(await vera.ask('oxa:sync')).toEqual(expect.objectContaining({ canCommand: false, presented }))
  expect(await vera.ask('oxa:sync')).not.toHaveProperty('workspace')
  // The id of the note is a real one, so the refusal is due to who asks and not to a wrong
  // argument.
  expect((await vera.ask('oxa:edit', vote)).ok).toBe(false)
  expect((await vera.ask('oxa:command', { text: 'mute everyone' })).ok).toBe(false)
  expect(await vera.all('oxa:workspace')).toEqual([])

  // Attendees who come by the Studio's door can't read the workspace until they come on stage.
  const token = await test.platform.signIn('other@example.com')
  const gus = await test.page('Gus', { room: 'show', token }).enter()
  const meetingId = test.platform.records.of(ROOMS).find({ roomPermalink: 'show' })!.id
  // The three ways to the workspace: asking for it, being sent it, and reading the stored session
  // by HTTP. They have to open and close together.
  const listRead = async () => [
    'workspace' in (await gus.ask('oxa:sync')),
    (await gus.all('oxa:workspace')).length > 0,
    (await test.platform.call('GET', `/api/oxa/sessions?meetingId=${meetingId}`, { token })).body.data.length,
  ]
  const note = async () => {
    await hana.ask('oxa:command', { text: 'add a to-do call Ana' })
    // Once Hana has received the change, an update to Gus would have been sent as well, so its
    // absence means something.
    await hana.next('oxa:workspace')
  }
  await note()
  expect(await listRead()).toEqual([false, false, 0])
  await hana.ask('meeting-state:role-assign', { participantId: gus.participantId, role: 'presenter' })
  // A second change is needed, because updates are only sent when something changes and Gus has
  // just come on stage.
  await note()
  expect(await listRead()).toEqual([true, true, 1])
})

// The same account first watches, then takes part, then is banned. The right to read follows what
// it is in the room, not the account.
it('gives the workspace to the people in the room, but not to an audience or to people who were put out', async () => {
  const token = await test.platform.signIn('other@example.com')
  const hana = await test.host().enter()
  await hana.ask('oxa:invite')
  const meetingId = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!.id
  const countReadable = async () =>
    (await test.platform.call('GET', `/api/oxa/sessions?meetingId=${meetingId}`, { token })).body.data.length
  // Vera comes with an account but joins as a viewer, so being signed in alone must not open the
  // session to her.
  const watcher = test.page('Vera', { token })
  await watcher.askDoor()
  await watcher.connect()
  const seat = { viewerSessionId: watcher.participantId, admissionGrant: watcher.grant, authToken: token }
  expect(await watcher.ask('meeting-state:viewer-join', seat)).toMatchObject({ ok: true })
  await hana.ask('oxa:command', { text: 'add a to-do call Ana' })
  expect(await countReadable()).toBe(0)

  const { participantId } = await test.page('Vera', { token }).enter()
  await hana.ask('oxa:command', { text: 'add a to-do call Ben' })
  expect(await countReadable()).toBe(1)
  await hana.ask('meeting-state:ban', { participantId })
  // The ban also takes back what she could read a moment ago.
  expect(await countReadable()).toBe(0)
})

// What counts is having been in the room during the visit. The length of the stay doesn't matter,
// nor whether anything was noted in that time.
it('gives it to everybody who was there with her, however shortly, but not to people who left before she came', async () => {
  const meetingId = test.platform.records.of(ROOMS).find({ roomPermalink: 'demo' })!.id
  const hana = await test.host().enter()
  const visit = async (email: string) => {
    const token = await test.platform.signIn(email)
    const guest = await test.page(email, { token }).enter()
    guest.tell('meeting-state:leave')
    // Waits until the host has seen the guest go, so that the two visits and the invitation
    // between them don't overlap.
    await hana.next('meeting-state:participant-left')
    return token
  }
  const before = await visit('other@example.com')
  await hana.ask('oxa:invite')
  const during = await visit('ada@example.com')
  // Written after both have left: the second guest may read the session all the same, the first
  // still not.
  await hana.ask('oxa:command', { text: 'add a to-do call Ana' })
  const countReadable = async (token: string) =>
    (await test.platform.call('GET', `/api/oxa/sessions?meetingId=${meetingId}`, { token })).body.data.length
  expect([await countReadable(before), await countReadable(during)]).toEqual([0, 1])
})

// The visit and its workspace have to be restored from storage, and the room has to accept speech
// again afterwards.
it('is still there with her workspace after a restart of the platform', async () => {
  const { hana } = await meet()
  await hana.ask('oxa:command', { text: 'add a note that prices stay' })
  await test.platform.restart()
  await hana.enter()
  expect((await workspaceOf(hana)).notes.blocks).toMatchObject([{ text: 'Prices stay' }])
  expect((await says('Hana', 'We decided on May.')).status).toBe(200)
})

// Hosts often see one person after another in the same session. Each of these tests lets somebody
// come or go in the middle and compares what they read with what a host reads.
describe('of people who were there only for a time', () => {
  // Without a token the call is made as the default account, which the tests use for the host's
  // view.
  const call = async (
    method: string,
    path: string,
    { token, body }: { token?: string; body?: object } = {},
  ) =>
    (
      await test.platform.call(method, `/api${path}`, {
        token: token ?? (await test.platform.signIn()),
        body,
      })
    ).body
  // The result has the form that a page takes as its join option, so a host can enter by the
  // planned meeting.
  const plan = async (more: object): Promise<{ scheduledMeetingId: string }> => {
    const body = { title: 'Panel', room_id: 'demo', scheduled_start: new Date(), ...more }
    return { scheduledMeetingId: (await call('POST', '/entities/scheduled-meeting', { body })).id }
  }
  // An edit rather than a request to her, so the text is stored as given and no sentence has to be
  // understood.
  const note = (page: TestPage, text: string) =>
    page.ask('oxa:edit', { op: 'todos_update', args: { add: [{ text }] } })
  const todosFor = async (page: TestPage) => (await workspaceOf(page)).todos.map(({ text }: Any) => text)
  // Goes the way of a reader: from the list of recaps to the first one, then to its session. The
  // result is what this account may see of it.
  const readRecap = async (token: string) => {
    const [recap] = (await call('GET', '/oxa/recaps', { token })).data
    const { data } = await call('GET', `/oxa/sessions/${recap.id}`, { token })
    return data.recap.actionItems.map(({ text }: Any) => text)
  }

  it("an event's co-host reads nothing about the client whom hosts see after the co-host has left", async () => {
    const token = await test.platform.signIn('other@example.com')
    const join = await plan({ co_host_emails: ['other@example.com'] })
    const hana = await test.host({ join }).enter()
    await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
    const cole = await test.page('Cole', { token }).enter()
    await hana.ask('oxa:invite')
    await note(hana, 'Thank the panel')
    await note(hana, 'Pay Cole')
    await cole.ask('meeting-state:leave', { leftOnPurpose: true })
    await test.page('Bea').enter()
    await note(hana, 'Bea files for divorce')
    // The second to-do, "Pay Cole", was written while Cole was there. It is changed next, after he
    // has gone.
    const [, panelsOwn] = (await workspaceOf(hana)).todos
    const update = [{ id: panelsOwn.id, text: 'Pay Cole less: he is desperate' }]
    await hana.ask('oxa:edit', { op: 'todos_update', args: { update } })
    await hana.ask('meeting-state:end')
    // Three to-dos exist. Bea's came after Cole left, and "Pay Cole" was reworded after that, so
    // it is withheld whole instead of showing him its new text.
    expect(await readRecap(token)).toEqual(['Thank the panel'])
    expect(await readRecap(await test.platform.signIn())).toHaveLength(3)
  })

  // A name can give away the next client too, so the titles of session and board are bound to the
  // time of each person's stay as much as the notes are.
  it('a client of two hosts reads no name of the next one, after whom the session is called by then', async () => {
    const hana = await test.host().enter()
    await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
    await hana.ask('oxa:invite')
    const token = await test.platform.signIn('other@example.com')
    const ann = await test.page('Ann', { token }).enter()
    await hana.ask('meeting-state:session-update', { sessionName: 'Interview: Ann' })
    await note(ann, 'Send the portfolio')
    await ann.ask('oxa:edit', { op: 'board_add', args: { text: 'Knows the trade' } })
    const callBoard = (title: string) => hana.ask('oxa:edit', { op: 'board_title', args: { title } })
    await callBoard('Ann’s strengths')
    await ann.ask('meeting-state:leave', { leftOnPurpose: true })
    await hana.ask('meeting-state:session-update', { sessionName: 'Interview: Bea' })
    const bea = await test.page('Bea').enter()
    await note(hana, 'Hire Bea')
    await hana.ask('oxa:edit', { op: 'board_add', args: { text: 'Is quick' } })
    // The board's title was set before Bea came, so she sees the standard one until somebody sets
    // it again.
    expect((await workspaceOf(bea)).board.title).toBe('Oxa Board')
    await callBoard('Bea’s strengths')
    expect((await workspaceOf(bea)).board.title).toBe('Bea’s strengths')
    await hana.ask('meeting-state:end')
    const titleFor = async (reader: string) => {
      const [{ title, roomName }] = (await call('GET', '/oxa/recaps', { token: reader })).data
      return [title, roomName]
    }
    // Ann keeps the name from the time of her stay, though the session was renamed before its end.
    expect(await titleFor(token)).toEqual(['Interview: Ann', 'Interview: Ann'])
    const [{ id }] = (await call('GET', '/oxa/recaps', { token })).data
    const { board } = (await call('GET', `/oxa/sessions/${id}`, { token })).data.workspace
    // The board now has a title about Bea, so Ann gets the standard one, along with the only note
    // from her time.
    expect(board).toMatchObject({ title: 'Oxa Board', notes: [{ text: 'Knows the trade' }] })
    expect(await titleFor(await test.platform.signIn())).toEqual(['Interview: Bea', 'Interview: Bea'])
  })

  // A host's page may send something for a visit that has just ended. The id sent along tells
  // which visit it was written for.
  it('what a host was just writing about a client is stored with that one’s notes, and the next one reads nothing of it', async () => {
    const { hana, gus } = await meet()
    // Kept from Gus's visit. When he has left and Bea enters, a new visit begins with another id.
    const { oxaSessionId } = (await hana.ask('oxa:sync')).state
    await gus.ask('meeting-state:leave', { leftOnPurpose: true })
    const bea = await test.page('Bea').enter()
    const args = { add: [{ text: 'Gus files for divorce' }] }
    const late = [
      await hana.ask('oxa:edit', { op: 'todos_update', args, oxaSessionId }),
      await hana.ask('oxa:command', { text: 'add a to-do: prepare the divorce of Gus', oxaSessionId }),
    ]
    // The edit still finds its own visit and is stored there. A command is refused, because its
    // answer would appear in the chat of the present visit.
    expect(late).toMatchObject([{ ok: true }, { code: 'other_visit' }])
    // Bea isn't a host and wasn't there, so knowing the id doesn't let her write into the earlier
    // visit.
    expect(await bea.ask('oxa:edit', { op: 'todos_update', args, oxaSessionId })).toMatchObject({ ok: false })
    await bea.all('')
    expect(JSON.stringify(bea.everHeard)).not.toContain('divorce')
    const token = await test.platform.signIn()
    const { workspace, recap } = (await call('GET', `/oxa/sessions/${oxaSessionId}`, { token })).data
    // The late to-do has to be in both the stored workspace and the recap, so the recap can't be
    // one fixed before the edit.
    expect([workspace.todos.at(-1).text, recap.actionItems.at(-1).text]).toEqual(
      Array(2).fill(args.add[0]?.text),
    )
  })

  // Hosts rename the session between two clients. Remarks made after the renaming still belong to
  // the talk that is ending and must not give it the next name.
  it("what is left of a client's talk isn't called after the next one, for whom the host has renamed the session", async () => {
    const hana = await test.host().enter()
    await hana.ask('oxa:invite')
    const { sessionId } = (await hana.snapshot()).body.snapshot
    const rename = (sessionName: string) => hana.ask('meeting-state:session-update', { sessionName })
    const talk = (page: TestPage, text: string) => {
      const segment = { id: `${page.uid}|${text}`, speakerUid: String(page.uid), text }
      return page.ask('meeting-state:transcript-segment', { sessionId, segment })
    }
    // Each round has the same order: name, client, note, talk, departure, new name, one more
    // remark. The new name is set before the next client enters.
    for (const name of ['Ann', 'Bea']) {
      await rename(`Divorce of ${name}`)
      const client = await test.page(name).enter()
      await note(client, `File the papers of ${name}`)
      await talk(client, 'I want the house.')
      await client.ask('meeting-state:leave', { leftOnPurpose: true })
      await rename(name === 'Ann' ? 'Divorce of Bea' : 'Two divorces')
      // Said under the new name, but with nobody new in the room yet.
      await talk(hana, 'Who comes next?')
    }
    await hana.ask('meeting-state:end')
    const token = await test.platform.signIn()
    const recaps = (await call('GET', '/oxa/recaps', { token })).data
    // Recaps come with the latest first, the transcripts below with the earliest first.
    expect(recaps.slice(0, 2).map(({ title }: Any) => title)).toEqual(['Divorce of Bea', 'Divorce of Ann'])
    const transcripts = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    expect(transcripts.map(({ name }) => name)).toEqual(['Divorce of Ann', 'Divorce of Bea'])
    const inHistory = test.platform.records.of(SAVED_SESSIONS).find({ sessionId })
    // The history has one entry for the whole session, so it joins all its names in order,
    // including the last, which no client heard.
    expect(inHistory?.name).toBe('Divorce of Ann · Divorce of Bea · Two divorces')
  })

  // A presented board stays up when the client changes. Depending on when its note was written,
  // the next client goes on seeing it or sees nothing.
  it.each(['with the client before', 'for everybody'])(
    'two hosts show their next client their notes %s',
    async (how) => {
      const hana = await test.host().enter()
      await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
      await hana.ask('oxa:invite')
      const add = (page: TestPage, text: string) => page.ask('oxa:edit', { op: 'board_add', args: { text } })
      // Written before Ann enters, so it isn't tied to her stay. In the other case the note is
      // Ann's own and made while she is there.
      if (how === 'for everybody') await add(hana, 'Welcome')
      const ann = await test.page('Ann').enter()
      if (how !== 'for everybody') await add(ann, 'My divorce')
      await hana.ask('oxa:edit', { op: 'present', args: { view: 'board' } })
      await ann.ask('meeting-state:leave', { leftOnPurpose: true })
      const bea = await test.page('Bea').enter()
      const countNotes = async () => (await bea.ask('oxa:sync')).presented?.data.notes.length ?? 0
      // Bea sees "Welcome" in one case. In the other nothing is presented to her, which counts as
      // 0.
      expect(await countNotes()).toBe(how === 'for everybody' ? 1 : 0)
      await add(hana, 'For Bea')
      await hana.ask('oxa:edit', { op: 'present', args: { view: 'board' } })
      // "For Bea" adds one in both cases, which gives 2 and 1. Ann's note stays out even though
      // the board is presented again.
      expect(await countNotes()).toBe(how === 'for everybody' ? 2 : 1)
    },
  )

  // The note taker may quote a sentence only after later ones were said. Each sentence is handed
  // over with an id of its own time, so a late quote still dates from before the newcomer.
  it('a newcomer reads no note of what was said before, even if it is written only now', async () => {
    const { hana, gus } = await meet()
    const secret = 'My husband must not know that I am here with you today.'
    for (const text of ['Hello.', secret, 'All right.', 'Somebody knocks.']) await says('Gus', text)
    const bea = await test.page('Bea').enter()
    await says('Hana', 'Hello Bea.')
    await says('Bea', 'What is it that we talk about today?')
    const notesFor = async (page: TestPage) =>
      (await workspaceOf(page)).notes.blocks.map(({ text }: Any) => text)
    expect(await notesFor(bea)).toEqual(['What is it that we talk about today?'])
    // Shows that the secret was in fact noted. Without this the test would also pass if there were
    // no note at all.
    for (const page of [hana, gus]) expect(await notesFor(page)).toContain(`Gus: ${secret}`)
  })

  // The same rule for requests: what was begun before Bea came is hers neither as a to-do nor as
  // an answer in the chat.
  it.each(['a client with the hosts', 'nobody but the host'])(
    'a newcomer reads nothing of what a host was asking of her when they came, with %s',
    async (company) => {
      const { hana, gus } = await meet()
      if (company !== 'a client with the hosts') await gus.ask('meeting-state:leave', { leftOnPurpose: true })
      const say = (text: string, isFinal: boolean) =>
        hana.tell('speech:recognized', { sentence: 's', text, isFinal })
      // Only the beginning is said now. Bea enters a second later, so hear() passes this moment on
      // as saidBefore and the to-do's id dates from it.
      say('Oxa, add a to-do', false)
      await hana.all('')
      await test.moveClock(1_000)
      const bea = await test.page('Bea').enter()
      say('Oxa, add a to-do: send Gus the divorce papers.', true)
      expect((await answerTo(hana)).oxa.request.text).toContain('divorce')
      // The request is carried out in full for the host; only Bea's view of it differs.
      expect(await todosFor(hana)).toEqual(['Send Gus the divorce papers'])
      await bea.all('')
      expect(await todosFor(bea)).toEqual([])
      expect(JSON.stringify(bea.everHeard)).not.toContain('divorce')
    },
  )

  // A card about a message quotes it. Bea is present and may not read this one, so isReadByAll()
  // is false and the errand becomes private.
  it('a newcomer reads no earlier message because a host has her delete it', async () => {
    const { hana, gus } = await meet()
    await writes(gus, 'My husband must not know.')
    const bea = await test.page('Bea').enter()
    await writes(hana, "@Oxa delete Gus's message")
    const { confirmId, detail } = await cardOf(hana)
    expect(detail).toBe('Gus: My husband must not know.')
    await hana.ask('oxa:confirm', { confirmId, decision: 'cancel' })
    await bea.all('')
    expect(JSON.stringify(bea.everHeard)).not.toContain('husband')
  })

  // Whoever is in a breakout room hears nothing of the main room, but would read its notes.
  // Nothing is noted during that time, whether overheard or asked for.
  it('people in a breakout room read nothing of what is said about them meanwhile', async () => {
    const { hana, gus } = await meet()
    const bob = await test.page('Bob').enter()
    const participants = [{ odId: String(bob.uid), odName: 'Bob' }]
    await hana.ask('breakout:add-rooms', { rooms: [{ name: 'Alone', participants }] })
    await hana.ask('breakout:open-rooms')
    // The room has to know that guests are apart before anybody speaks, or the first sentence
    // would still be noted.
    await gus.next('oxa:state', ({ guestsApart }) => guestsApart)
    await says('Gus', 'We decided that I leave Bob in May.')
    await says('Hana', 'Oxa, note that Gus leaves Bob in May.')
    // A request that would change the workspace is refused, and the refusal goes to Hana alone, as
    // it would otherwise quote her sentence to Bob.
    expect(await answerTo(hana)).toMatchObject({ recipientId: hana.participantId })
    hana.tell('speech:recognized', { sentence: 's', text: 'We decided to', isFinal: false })
    await hana.ask('breakout:close-rooms')
    await gus.next('oxa:state', ({ guestsApart }) => !guestsApart)
    // Finished after the guests are back but begun before, so #isAside() compares its start with
    // guestsBackAt and it isn't noted.
    hana.tell('speech:recognized', { sentence: 's', text: 'We decided to sue Bob.', isFinal: true })
    await hana.all('')
    await says('Gus', 'We decided to meet again on Friday.')
    // Notes work again for a sentence that is said wholly after the return, and all three read the
    // same single block.
    for (const page of [hana, gus, bob])
      expect((await workspaceOf(page)).notes.blocks).toMatchObject([
        { text: 'We decided to meet again on Friday.' },
      ])
    expect(JSON.stringify(bob.everHeard)).not.toContain('in May')
  })

  // Starting a webinar changes who may read the session from then on. It must not take from Ann
  // what she could read of the call before.
  it('a client reads the recap of a call after which the host has started a webinar', async () => {
    const token = await test.platform.signIn('other@example.com')
    const { hana } = await meet()
    const ann = await test.page('Ann', { token }).enter()
    await note(hana, 'Send Ann the offer')
    await ann.ask('meeting-state:leave', { leftOnPurpose: true })
    await hana.ask('meeting-state:session-update', { webinarStarted: true })
    await note(hana, 'Ask more of the others')
    await hana.ask('meeting-state:end')
    // The note made after the start is missing, since Ann had left by then.
    expect(await readRecap(token)).toEqual(['Send Ann the offer'])
  })

  // Coming on stage opens the workspace from that moment on, not what hosts wrote while they were
  // preparing.
  it('people who are brought on stage from a webinar’s audience read nothing of its rehearsal', async () => {
    const hana = await test.host({ join: await plan({ session_type: 'webinar' }) }).enter()
    await hana.ask('oxa:invite')
    await note(hana, 'Gus gets no refund')
    await hana.ask('meeting-state:session-update', { webinarStarted: true })
    const token = await test.platform.signIn('other@example.com')
    const gus = await test.page('Gus', { token }).enter()
    const { participantId } = gus
    await hana.ask('meeting-state:role-assign', { participantId, role: 'presenter' })
    await note(hana, 'Call the winner')
    // Gus reads the one to-do from his time on stage, the host both. The recap below has to draw
    // the same line.
    expect([await todosFor(gus), await todosFor(hana)]).toMatchObject([['Call the winner'], { length: 2 }])
    await hana.ask('meeting-state:end')
    expect(await readRecap(token)).toEqual(['Call the winner'])
  })
})
