/*
 * Plays out whole sessions of a room in which a host stays while guests come, go, lose their
 * connection or return, and checks what each of them can read, see or play of the time of the
 * others. The cases share one harness, `test`, whose pages act over the live connection and whose
 * `platform` answers HTTP calls. People come in through `visit`, from one common computer unless a
 * case gives them another, and what they may read is taken from a new snapshot. The later cases
 * make recordings, often through `recordAs`, and compare which parts, names and participants end
 * up together. The order of the steps is the subject of nearly all cases, so waits for notices and
 * moves of the clock must stay where they are.
 */
import { expect, it, vi } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { USERS } from '../../accounts/users/users'
import { fakeBrowsers } from '../../services/recorder/testing/fakeBrowsers'
import { readMessages } from '../../testMailbox'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { wordsOf } from '../../workspace/recordings/words/recordingWords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { startLiveTest } from '../startLiveTest'
import type { Any, PageSettings, TestPage } from '../TestPage'

/**
 * One harness serves all cases, so the clock and ids of one case may already be ahead when the
 * next begins.
 */
const test = startLiveTest()

/**
 * The text doubles as the id of the message, so that later steps can pin, feature or react to it
 * by its words. Two messages in one session therefore need different texts.
 */
const say = (page: TestPage, message: string) =>
  page.ask('meeting-state:chat-message', { message: { id: message, message } })
/**
 * A goodbye on purpose. `closeTab`, `close` and `cut` stand for other ways of going, after which
 * the room may still keep somebody's place, so they cannot be exchanged for this one.
 */
const leave = (page: TestPage) => page.ask('meeting-state:leave', { leftOnPurpose: true })
/**
 * Reads from a new snapshot and not from the notices heard so far, so it tells what the room would
 * give to this page now, in the order of the chat.
 */
const readsIn = async (page: TestPage): Promise<string[]> =>
  (await page.snapshot()).body.snapshot.chatMessages.map(({ message }: { message: string }) => message)
/** Everybody enters from one computer, as two clients of the same office may. */
const visit = (name: string, settings: PageSettings = {}) =>
  test.page(name, { door: { registrationDevice: 'office' }, ...settings }).enter()

// Ada and Bea use the same computer and differ in their names alone. Hana stays all the time, so
// the session goes on from one guest to the next.
it('tells a guest nothing about people whom a host who stays has seen before', async () => {
  const hana = await test.host().enter()
  await say(hana, 'Welcome')
  const ada = await visit('Ada')
  await say(ada, 'My divorce')
  await say(hana, 'Your next steps')
  // Pins both messages, because a pinned one is also shown to people who come later. Bea must then
  // get the pinned welcome, but not the pinned words from Ada's talk.
  for (const messageId of ['Welcome', 'My divorce'])
    await hana.ask('meeting-state:message-pin', { messageId, isPinned: true })
  expect(await readsIn(ada)).toEqual(['Welcome', 'My divorce', 'Your next steps'])
  await ada.closeTab()
  // Ada has closed her tab without a goodbye, and ten seconds go by before the next guest comes.
  await test.moveClock(10_000)

  const bea = await visit('Bea')
  await say(bea, 'My debts')
  expect(await readsIn(bea)).toEqual(['Welcome', 'My debts'])
  // Also looks through the notices that Bea has received, because a clean chat list alone would
  // not show that Ada's words had reached her page in another way.
  expect(bea.everHeard.filter(({ notice }) => JSON.stringify(notice ?? '').includes('divorce'))).toEqual([])
  // Bea does not hear of changes in an earlier message either.
  await hana.ask('meeting-state:message-reaction', { messageId: 'My divorce', emoji: '👍', action: 'add' })
  // Waits until Hana has the update, so that the empty list of Bea is read after the change has
  // gone out and not just before it.
  await hana.next('meeting-state:message-updated', ({ message }) => message.id === 'My divorce')
  expect(await bea.all('meeting-state:message-updated')).toEqual([])
  await leave(bea)

  // Ada comes back, because she has forgotten something.
  expect(await readsIn(await visit('Ada'))).toEqual(['Welcome', 'My divorce', 'Your next steps'])
  // The host who stayed reads the words of both guests in the order in which they were written:
  // Ada's two visits bring nothing new, and Bea's message comes last.
  expect(await readsIn(hana)).toEqual(['Welcome', 'My divorce', 'Your next steps', 'My debts'])
})

it('goes on with all guests whose connections were lost at once, as by a restart', async () => {
  const hana = await test.host().enter()
  const guests = [await visit('Ada'), await visit('Bea')]
  await say(hana, 'Welcome')
  for (const guest of guests) await guest.ask('meeting-state:hand-raise')
  // Both guests are gone before the first of them returns in the next loop. Each loss is awaited
  // at Hana's page, or somebody might come back while the other one still counts as connected.
  for (const guest of guests) {
    guest.close()
    await hana.next('meeting-state:participant-connection')
  }
  for (const guest of guests) {
    await guest.enter()
    const { raisedHands } = (await guest.snapshot()).body.snapshot
    // When Ada is back, Bea is still cut off, and yet two hands are raised. A count of one would
    // mean that the first to return had begun a new talk and lost what belonged to the other.
    expect([await readsIn(guest), raisedHands.length]).toEqual([['Welcome'], 2])
  }
})

// The first message is written before any guest has come, so neither Ada nor Bea may read it. Bea
// comes after the agenda, and of what was said before her gets the pinned house rules alone.
it('gives guests the messages from the time when they are there, and pinned ones', async () => {
  const hana = await test.host().enter()
  await say(hana, 'They will want a discount')
  const ada = await visit('Ada')
  for (const message of ['House rules', 'The agenda']) await say(hana, message)
  await hana.ask('meeting-state:message-pin', { messageId: 'House rules', isPinned: true })
  const bea = await visit('Bea', { door: { registrationDevice: 'at home' } })
  expect(await readsIn(ada)).toEqual(['House rules', 'The agenda'])
  expect(await readsIn(bea)).toEqual(['House rules'])

  // Bea was not there for the agenda. She reads the answer, and not what it answers.
  const answer = { id: 'Agreed', message: 'Agreed', replyTo: { id: 'The agenda' } }
  // The answer names the earlier message by its id only. The quoted text that listeners get is
  // thus filled in for each of them: Hana sees it, while Bea gets none.
  await ada.ask('meeting-state:chat-message', { message: answer })
  const isAnswer = ({ message }: Any) => message.id === 'Agreed'
  // Gives the quoted text as this page has heard it, or null if the broadcast came without one.
  const heardBy = async (page: TestPage) =>
    (await page.next('meeting-state:chat-message-broadcast', isAnswer)).message.replyTo?.message ?? null
  expect([await heardBy(hana), await heardBy(bea)]).toEqual(['The agenda', null])
  // Searches the whole snapshot as text, so that the agenda cannot come back to Bea through a
  // quote or some other field either.
  expect(JSON.stringify((await bea.snapshot()).body)).not.toContain('The agenda')

  // A page that is reloaded, or loses its connection for a moment, misses nothing.
  await bea.closeTab()
  // Written while Bea has no page open. As her place is still kept and no new company has come
  // meanwhile, `noteArrival` continues her last stay from its old beginning, which closes the gap.
  await say(hana, 'Just now')
  const again = await visit('Bea', { door: { registrationDevice: 'at home' } })
  // Waits for the notice about Ada herself, because Hana also hears of Bea's connection, and an
  // earlier notice of that kind must not end the wait.
  const loseLink = async () => {
    ada.cut()
    const isAda = (notice: Any) => notice.participantId === ada.participantId
    await hana.next('meeting-state:participant-connection', isAda)
  }
  await loseLink()
  await say(hana, 'And now')
  await ada.connect()
  await ada.join()
  expect(await readsIn(again)).toEqual(['House rules', 'Agreed', 'Just now', 'And now'])
  expect(await readsIn(ada)).toEqual(['House rules', 'The agenda', 'Agreed', 'Just now', 'And now'])

  // A phone that has slept does miss something, because hosts may have gone on among themselves.
  // But private messages to its owner wait.
  await loseLink()
  // Three minutes are long enough for Ada's absence to count. The same loss without this step,
  // just above, leaves no gap in what she reads.
  await test.moveClock(180_000)
  await say(hana, 'Ada must not know')
  const message = { id: 'For Ada', message: 'For Ada', recipientId: ada.participantId }
  await hana.ask('meeting-state:chat-message', { message })
  await ada.connect()
  await ada.join()
  // The last two messages are enough here: had the hosts' own one reached Ada, it would stand
  // between these two and push the first of them out.
  expect((await readsIn(ada)).slice(-2)).toEqual(['And now', 'For Ada'])
})

it('gives people who come back another way their own part of the chat and of Oxa’s recap', async () => {
  const { platform, host } = test
  const { token } = (await host().enter()).settings
  // Plans an event in the room that begins now, and returns the page settings with which a host
  // enters by that event.
  const planned = async (title: string) => {
    const body = { title, room_id: 'demo', scheduled_start: new Date(), duration_minutes: 30 }
    const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return { join: { scheduledMeetingId: id } }
  }
  const [first, second] = [await planned('First'), await planned('Second')]
  const hana = await host(first).enter()
  const cora = await visit('Cora', { door: { registrationDevice: 'her own' } })
  // Cora is co-host by Hana's choice in the room and not by an account, and she takes that role
  // with her into the second event.
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })

  // Cora goes on into the next event, and loses her connection there.
  const again = await host(second).enter()
  await say(again, 'Welcome to the second')
  cora.cut()
  await again.next('meeting-state:participant-connection')
  await cora.connect()
  await cora.join()
  // Cora's page is the one from the first event. She was cut off just after the welcome, so this
  // shows that her reading goes on across both the change of event and the reconnection.
  expect((await readsIn(cora)).at(-1)).toBe('Welcome to the second')

  // Signed out, somebody is still the one who has that account.
  const account = await platform.signIn('other@example.com')
  const note = (text: string) => again.ask('oxa:edit', { op: 'todos_update', args: { add: [{ text }] } })
  await again.ask('oxa:invite')
  // Ann comes with her account first. The second visit below has the same name and computer but no
  // account, and must not cost the account its part of the recap.
  const ann = await visit('Ann', { token: account })
  await note('With Ann')
  await leave(ann)
  await leave(await visit('Ann'))
  // Noted when Ann has left for the second time, so it lies outside both of her stays.
  await note('After Ann')
  await again.ask('meeting-state:end')
  const ask = async (path: string) =>
    (await platform.call('GET', `/api/oxa/${path}`, { token: account })).body.data
  const [recap] = await ask('recaps')
  const { todos } = (await ask(`sessions/${recap.id}`)).workspace
  // An array in `toMatchObject` must have the same length, so this also fails if the note made
  // after Ann had left is in her recap.
  expect(todos).toMatchObject([{ text: 'With Ann' }])
})

it('hides from the next guest, who was let in too early, what the one before has written meanwhile', async () => {
  // Gives each name a browser of its own. Calling it twice with one name therefore brings back the
  // same person on a new page.
  const own = (name: string) => visit(name, { door: { registrationDevice: `browser of ${name}` } })
  // Ids never go back in time, and those of the tests before may be ahead.
  await test.moveClock(60_000)
  const hana = await test.host().enter()
  // Rita has come and gone before Ada writes anything. She returns near the end as somebody with
  // an earlier stay that covers none of Ada's time.
  await leave(await own('Rita'))
  const ada = await own('Ada')
  // Bea looks in while Ada is there and leaves again. Her first stay thus ends before Ada's
  // message, drawing and the note, though Ada's talk goes on.
  const early = await own('Bea')
  await say(early, 'Am I early?')
  await leave(early)
  await hana.ask('oxa:invite')
  await say(ada, 'My husband must not know')
  await ada.ask('meeting-state:annotation-start', { stroke: { id: 'Our house', points: [{ x: 0, y: 0 }] } })
  await hana.ask('oxa:edit', { op: 'todos_update', args: { add: [{ text: 'File the divorce' }] } })
  await test.moveClock(62_000)
  await leave(ada)
  const bea = await own('Bea')
  // Bea keeps her own early message, which lies in her first stay. What was written between her
  // two stays belongs to neither.
  expect(await readsIn(bea)).toEqual(['Am I early?'])
  expect((await bea.ask('oxa:sync')).workspace.todos).toEqual([])
  expect(JSON.stringify((await bea.snapshot()).body)).not.toContain('Our house')
  // Bea does not read it in a new tab either, and neither do people who join her.
  expect(await readsIn(await own('Bea'))).toEqual(['Am I early?'])
  // Ben is new and Rita returns, so both kinds of later guests are tried. The name is passed to
  // the check to tell which of them failed.
  for (const name of ['Ben', 'Rita']) expect(await readsIn(await own(name)), name).toEqual([])
  await hana.ask('meeting-state:message-reaction', {
    messageId: 'My husband must not know',
    emoji: '👍',
    action: 'add',
  })
  // Hana's copy of the update comes first, so that the check of Bea's page cannot pass merely
  // because nothing has been sent yet.
  await hana.next('meeting-state:message-updated')
  expect(await bea.all('meeting-state:message-updated')).toEqual([])
})

// Cem has a long visit of 30 minutes before Ada comes, and then a very short one during her talk.
// Neither may open to him what was drawn with her, even though his second visit began after the
// drawing.
it('shows an earlier client who has only looked in on the next one nothing that was drawn with that one', async () => {
  const own = (name: string) => visit(name, { door: { registrationDevice: `browser of ${name}` } })
  const hana = await test.host().enter()
  const cem = await own('Cem')
  await test.moveClock(30 * MINUTE_MS)
  await leave(cem)
  const ada = await own('Ada')
  await ada.ask('meeting-state:annotation-start', { stroke: { id: 'Our house', points: [{ x: 0, y: 0 }] } })
  // Cem closes the tab without a goodbye, so his place outlasts the visit. The notice is awaited
  // before the clock moves, to have his going noted at the earlier time.
  await (await own('Cem')).closeTab()
  await hana.next('meeting-state:participant-connection')
  // His place is still kept.
  await test.moveClock(30 * MINUTE_MS + 10_000)
  await leave(ada)
  expect(JSON.stringify((await (await own('Cem')).snapshot()).body)).not.toContain('Our house')
})

// Cora runs the room without an account of it, so she reads by her stays and not without limit.
// She has been there throughout, which is why Ada's message stays hers after Ada has left.
it('lets an outsider whom the host has made co-host read what was written since they came', async () => {
  const hana = await test.host().enter()
  const cora = await visit('Cora', { door: { registrationDevice: 'her own' } })
  await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
  await say(cora, 'Our plan')
  const ada = await visit('Ada')
  // Cora's message was written before Ada came. Being co-host gives its writer no wider audience.
  expect(await readsIn(ada)).toEqual([])
  await say(ada, 'My divorce')
  await leave(ada)
  expect(await readsIn(await visit('Bea'))).toEqual([])
  expect(await readsIn(cora)).toEqual(['Our plan', 'My divorce'])
})

it('tells people who help the hosts later nothing about a guest whom these have seen before', async () => {
  const { platform, host } = test
  const hana = await host().enter()
  const { token } = hana.settings
  const ada = await visit('Ada')
  await say(ada, 'My divorce')
  const question = { folderId: 'demo', question: 'My divorce?', askerName: 'Ada' }
  // Ada asks with the admission of her page in place of an account, so the question is stored as
  // one from a guest of this session.
  const ofAda = { headers: { 'X-Halvo-Admission': ada.grant ?? '' }, body: question }
  expect(await platform.call('POST', '/api/entities/webinar-question', ofAda)).toMatchObject({ status: 201 })
  await leave(ada)

  const bea = await visit('Bea')
  // Bea becomes co-host only after Ada has left. The role lets her help from now on, but must not
  // open the chat or the questions of the talk before.
  await hana.ask('meeting-state:cohost-set', { participantId: bea.participantId, isCohost: true })
  await say(bea, 'My debts')
  expect(await readsIn(bea)).toEqual(['My debts'])
  const asked = { headers: { 'X-Halvo-Admission': bea.grant ?? '' } }
  const list = '/api/entities/webinar-question/session?folderId=demo'
  expect((await platform.call('GET', list, asked)).body.questions).toEqual([])
  // The host's account still finds the question, so the empty list above is due to who asks and
  // not to a question that was lost.
  expect((await platform.call('GET', list, { token })).body.questions).toHaveLength(1)
})

it.each(['early', 'late'])(
  'tells nothing about them to the outside co-host of an event that begins meanwhile, who comes %s',
  async (time) => {
    const { platform, host, page } = test
    const { token } = (await host().enter()).settings
    const ada = await visit('Ada')
    await say(ada, 'My divorce')
    await leave(ada)
    const email = 'other@example.com'
    // A function and not a page, because the time of coming is what the two runs differ in: in
    // one, Cole is there before the event is planned, in the other he comes after the host has
    // opened it.
    const comeAsCoHost = async () => page('Cole', { token: await platform.signIn(email) }).enter()
    const early = time === 'early' ? await comeAsCoHost() : null
    // Cole's address in the plan makes him co-host of this event alone, not of the room.
    const plan = { title: 'Panel', room_id: 'demo', scheduled_start: new Date(), co_host_emails: [email] }
    const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan }))
      .body
    const hana = await host({ join: { scheduledMeetingId: id } }).enter()
    await say(hana, 'Welcome')
    const cole = early ?? (await comeAsCoHost())
    // Makes sure that Cole is co-host in both runs. Without this, the next check would also pass
    // for a plain guest who had simply come later.
    expect((await cole.snapshot()).body.snapshot.cohostIds).toContain(cole.participantId)
    // What an event's co-host may read starts with the event. Ada's words were written earlier,
    // and the welcome after it had been opened.
    expect(await readsIn(cole)).toEqual(['Welcome'])
  },
)

// Both kinds of poll are tried, since an anonymous one must forget the votes of a guest who has
// left just as one with names does.
it.each([false, true])(
  'counts no vote of a guest who is gone for the next one (anonymous: %s)',
  async (isAnonymous) => {
    const hana = await test.host().enter()
    const data = {
      question: 'Well?',
      options: ['Yes', 'No'],
      results_settings: { anonymous_voting: isAnonymous },
    }
    await hana.ask('meeting-state:element-add', {
      element: { id: 'poll', type: 'poll', name: 'Poll', data },
      stageScope: '',
    })
    const vote = (page: TestPage, answer: number) =>
      page.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [answer] })
    // Reads the poll as the host's page gets it. Missing votes count as zero or as an empty list,
    // so a poll that was reset compares equal to one in which nobody has voted.
    const readPoll = async () => {
      const { elements } = await hana.ask('meeting-state:stage-sync')
      const { options, votes = [], _pollRound: round } = elements[0].data
      return { counts: options.map((option: Any) => option.votes ?? 0), voters: votes.length, round }
    }
    const ada = await visit('Ada')
    await vote(ada, 0)
    // Keeps the round in which Ada has voted. After she has left it must be another one, by which
    // a page can tell that an old vote no longer counts.
    const { round } = await readPoll()
    await leave(ada)
    const bea = await visit('Bea')
    // Bea may use the page on which Ada has voted, so Ada's votes must be gone.
    expect(await readPoll()).toEqual({ counts: [0, 0], voters: 0, round: expect.not.stringMatching(round) })
    // Hana may vote again because the round is new, and Bea's vote is accepted although Ada has
    // voted from the same computer.
    expect([await vote(hana, 1), await vote(bea, 0)]).toMatchObject([{ ok: true }, { ok: true }])
    await leave(bea)
    const before = await readPoll()
    const cem = await visit('Cem')
    // Bea's vote for the first option is gone and Hana's for the second remains, hence [0, 1] and
    // one voter. The round was read after Bea had left, so Cem's coming alone does not begin
    // another.
    expect(await readPoll()).toEqual({ counts: [0, 1], voters: 1, round: before.round })
    // Hana's vote still stands in this round, so her second one is refused, while Cem has not
    // voted yet.
    expect([await vote(hana, 0), await vote(cem, 1)]).toMatchObject([{ ok: false }, { ok: true }])
  },
)

// Ada and Cora are both co-hosts and both return, but Ada closed her tab before Bea came, while
// Cora was still connected when Bea entered. Only Cora was part of Bea's talk.
it('makes nobody who comes back into the next talk its co-host', async () => {
  const hana = await test.host().enter()
  const [ada, cora] = [await visit('Ada'), await visit('Cora', { door: { registrationDevice: 'her own' } })]
  for (const { participantId } of [ada, cora])
    await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
  await ada.closeTab()
  await test.moveClock(10_000)
  await visit('Bea', { door: { registrationDevice: 'at home' } })
  // This must come after Bea's entry. Cut off earlier, Cora would be in the same position as Ada.
  cora.cut()
  await hana.next(
    'meeting-state:participant-connection',
    ({ participantId }) => participantId === cora.participantId,
  )
  for (const page of [ada, cora]) await page.enter()
  const { participants } = (await hana.snapshot()).body.snapshot
  const roleOf = (name: string) =>
    (Object.values(participants) as Any[]).find((person) => person.name === name).role
  // The co-host's role reads `admin` here. Ada falls back to an attendee, and Cora keeps hers
  // through the reconnection.
  expect(['Ada', 'Cora'].map(roleOf)).toEqual(['attendee', 'admin'])
})

it('makes nobody co-host of the next talk because they were host of theirs for a while', async () => {
  const hana = await test.host().enter()
  const ann = await visit('Ann', { door: { registrationDevice: 'her laptop' } })
  // Nothing is awaited from the sending itself, so the next line waits until Ann's page knows that
  // she is host. Cutting her off sooner might end the connection before the transfer.
  hana.tell('meeting-state:host-transfer', { newHostParticipantId: ann.participantId })
  await ann.next('meeting-state:host-changed')
  ann.cut()
  await hana.next('meeting-state:participant-connection')
  // Another guest comes while Ann is away, which makes it a new talk. Ann's time as host belongs
  // to the one before, so she returns as an attendee.
  await visit('Bea', { door: { registrationDevice: 'at home' } })
  await test.moveClock(60_000)
  await ann.enter()
  const { participants } = (await hana.snapshot()).body.snapshot
  expect(participants[ann.uid].role).toBe('attendee')
})

it('recognizes people who come back, by another name or signed in', async () => {
  const token = await test.platform.signIn('other@example.com')
  const hana = await test.host().enter()
  // Each row holds a name and settings for the first visit, the same for the second, and whether
  // both are one person. At one computer a longer form of the name will do, a shared surname will
  // not, and an account is enough on another device.
  const comesBack: [string, PageSettings, string, PageSettings, boolean][] = [
    ['Ann', {}, 'Ann Smith', {}, true],
    ['Ann', {}, 'Ann Smith', { token }, true],
    ['Ann', { token }, 'Mrs Smith', { token, door: { registrationDevice: 'phone' } }, true],
    // Clients at an office's computer.
    ['Ann Smith', {}, 'Bob Smith', {}, false],
    ['Ann', {}, 'Bob', { token }, false],
  ]
  // Each row has a computer of its own, so that no row meets guests of another. The settings are
  // spread after the door, which lets the third row replace it by a phone.
  for (const [index, [name, settings, nextName, nextSettings, isKnown]] of comesBack.entries()) {
    const door = { registrationDevice: `office ${index}` }
    const first = await visit(name, { door, ...settings })
    await say(first, `Words ${index}`)
    await leave(first)
    // Somebody else comes and goes between the two visits, so the person must be recognized across
    // a change of guests and is not just continuing an unbroken stay.
    const other = await visit('Other', { door: { registrationDevice: 'elsewhere' } })
    await leave(other)
    const next = await visit(nextName, { door, ...nextSettings })
    expect((await readsIn(next)).includes(`Words ${index}`), `${name}, then ${nextName}`).toBe(isKnown)
    await leave(next)
  }
  expect(await readsIn(hana)).toHaveLength(comesBack.length)
})

// Bob takes Ann's name only when he is already inside. The name then belongs to him as a known
// person, and must open neither Ann's chat nor the private message that waits for her.
it('takes nobody for the other person at the same computer because they use that name once they are in', async () => {
  const hana = await test.host().enter()
  const ann = await visit('Ann')
  await say(ann, 'I want a divorce')
  const message = { id: 'For Ann', message: 'For Ann', recipientId: ann.participantId }
  await hana.ask('meeting-state:chat-message', { message })
  await leave(ann)
  const bob = await visit('Bob')
  await bob.ask('meeting-state:participant-rename', { participantId: bob.participantId, name: 'Ann' })
  await bob.closeTab()
  await bob.enter()
  expect(await readsIn(bob)).toEqual([])
})

it("keeps what Oxa notes of a team's meeting for the team while guests look in one after the other", async () => {
  const { platform, host, page } = test
  const hana = await host().enter()
  const token = await platform.signIn('other@example.com')
  await hana.ask('oxa:invite')
  const rooms = platform.records.of(ROOMS)
  const coHostIds = [platform.records.of(USERS).find({ email: 'alma@example.com' })!.id]
  // Writes Alma into the room's record directly. She is thereby a host by her account, with the
  // rights of the team, unlike guests who are made co-host during a session.
  rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, { coHostIds })
  const colleague = await page('Alma', { token: await platform.signIn('alma@example.com') }).enter()
  const add = (by: TestPage, text: string) =>
    by.ask('oxa:edit', { op: 'todos_update', args: { add: [{ text }] } })
  const todosOf = async (reader: TestPage) =>
    (await reader.ask('oxa:sync')).workspace.todos.map(({ text }: { text: string }) => text)
  await add(hana, 'Ours')
  const ada = await visit('Ada')
  await add(ada, 'With Ada')
  await leave(ada)
  const bea = await visit('Bea', { token })
  await add(bea, 'With Bea')
  // The two of the team read all notes, also those made with Ada. Bea's list begins with her own
  // visit, though the hosts' meeting has been going on all the time.
  expect(await Promise.all([hana, colleague, bea].map(todosOf))).toEqual([
    ['Ours', 'With Ada', 'With Bea'],
    ['Ours', 'With Ada', 'With Bea'],
    ['With Bea'],
  ])
  // Also checks the copy that is sent to Bea unasked, which must be cut down in the same way as
  // the one she asks for.
  const { workspace } = await bea.next('oxa:workspace')
  expect(workspace.todos).toMatchObject([{ text: 'With Bea' }])
  // Alma leaves before the last note is added. This makes no difference while she is co-host, and
  // decides what she reads once she no longer is.
  await leave(colleague)
  await add(hana, 'Later')
  await hana.ask('meeting-state:end')
  const readRecaps = async (reader?: string) => {
    const ask = async (path: string) =>
      (await platform.call('GET', `/api/oxa/${path}`, { token: reader })).body.data
    const [recap] = await ask('recaps')
    return (await ask(`sessions/${recap.id}`)).recap.actionItems.map(({ text }: { text: string }) => text)
  }
  const all = ['Ours', 'With Ada', 'With Bea', 'Later']
  // Bea was still there when the last note was added, so it is hers, while the two notes from
  // before her visit are not.
  expect(await readRecaps(token)).toEqual(['With Bea', 'Later'])
  for (const { settings } of [hana, colleague]) expect(await readRecaps(settings.token)).toEqual(all)
  // Takes Alma's right away after the session has ended, which shows that the recap is opened by
  // present rights and not by those of that day.
  rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, { coHostIds: [] })
  // Without the role, Alma's own stay counts. It covers the first three notes and ended before the
  // last.
  expect(await readRecaps(colleague.settings.token), 'no co-host any more').toEqual(all.slice(0, -1))
})

it('stores separately what is said and noted with each guest', async () => {
  const hana = await test.host().enter()
  const { sessionId } = (await hana.snapshot()).body.snapshot
  await hana.ask('oxa:invite')
  const accounts = ['other@example.com', 'silvia@example.com']
  const tokens = await Promise.all(accounts.map((email) => test.platform.signIn(email)))
  for (const [index, token] of tokens.entries()) {
    const client = await visit(`Client ${index}`, { token })
    // The client's address is part of the decision, so that each recap can be recognized later by
    // whose plan it contains.
    const upsert = [{ kind: 'decision', text: `Plan of ${accounts[index]}` }]
    await hana.ask('oxa:edit', { op: 'notes_update', args: { upsert } })
    const segment = { id: `${client.uid}|1`, speakerUid: client.uid, text: `I am client ${index}` }
    await client.ask('meeting-state:transcript-segment', { sessionId, segment })
    await leave(client)
  }
  await hana.ask('meeting-state:end')
  // What was said is stored some time after the end, so this waits until something is there. The
  // next check then demands exactly two entries, one for each client.
  const kept = await vi.waitUntil(() => {
    const all = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    return all.length > 0 && all
  })
  expect(kept.map(({ id }) => wordsOf(test.platform, id).segments.map(({ text }) => text))).toEqual([
    ['I am client 0'],
    ['I am client 1'],
  ])
  const { token } = hana.settings
  // Opens each recording by its public link without an account, as a stranger with the link would.
  // One part each means that neither link leads on to the other client's.
  const partsByLink = kept.map(async ({ id }) => {
    const path = `/api/recording/${id}/share`
    const { shareToken } = (await test.platform.call('PUT', path, { token, body: { isPublic: true } })).body
    const { body } = await test.platform.call('GET', `/api/recording/share/${shareToken}`)
    return body.allParts.length
  })
  expect(await Promise.all(partsByLink)).toEqual([1, 1])
  const ask = async (path: string, token?: string) =>
    (await test.platform.call('GET', `/api/oxa/${path}`, { token })).body.data
  // Tells whose plans show up anywhere in the recaps that a reader may open. Each client must find
  // their own, and the host both.
  const listNamed = async (token?: string) => {
    const recaps: { id: string }[] = await ask('recaps', token)
    const notes = JSON.stringify(await Promise.all(recaps.map(({ id }) => ask(`sessions/${id}`, token))))
    return accounts.filter((account) => notes.includes(`Plan of ${account}`))
  }
  expect(await Promise.all([...tokens, hana.settings.token].map(listNamed))).toEqual([
    [accounts[0]],
    [accounts[1]],
    accounts,
  ])
  const mails = (await readMessages(test.platform, 'host@example.com')).filter(({ subject }) =>
    subject?.startsWith('Recap from Oxa'),
  )
  // Takes the line that says with whom the meeting was. There are two mails with one client each,
  // and not one mail that names both.
  expect(mails.map(({ text }) => /With: .*/.exec(text ?? '')?.[0])).toEqual([
    'With: Client 1',
    'With: Client 0',
  ])
})

/** Records a host's page, and tells what each recording's link opens. */
async function recordAs(hana: TestPage) {
  const browsers = fakeBrowsers()
  const { token } = hana.settings
  const { sessionId } = (await hana.snapshot()).body.snapshot
  const call = async (method: string, path: string, body?: object) =>
    (await test.platform.call(method, `/api/recording/${path}`, { token, body })).body
  // The group is the same for all takes, as if they came from one open page of the host. Any
  // separation between recordings must therefore come from the guests.
  const record = (action: string, more: object = {}) =>
    call('POST', action, { meetingId: 'demo', sessionGroupId: 'one page', ...more })
  // Makes one recording from start to stop. What is passed as `meanwhile` happens while it is
  // running, which lets guests change in the middle of it.
  const take = async (meanwhile?: () => Promise<unknown>) => {
    // The one before is still being saved.
    const sid = await vi.waitUntil(async () => (await record('start')).sid, 10_000)
    const browser = browsers.at(-1)
    await record('ready', { readyToken: browser?.readyToken })
    browser?.captures(1)
    await meanwhile?.()
    expect(await record('stop', { sid })).toMatchObject({ captureStopped: true })
  }
  /** For each recording's link, the numbers of the recordings that it opens, in their order. */
  const partsByLink = async (): Promise<number[][]> => {
    // Looks at the recordings only when all of them are saved, because a link should be tested
    // with its final parts.
    const saved = await vi.waitUntil(() => {
      const all = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
      return all.every(({ status }) => status === 'completed') && all
    }, 20_000)
    const ids = saved.map(({ id }) => id)
    for (const id of ids) await call('PUT', `${id}/share`, { isPublic: true })
    const links = await Promise.all(saved.map(({ shareToken }) => call('GET', `share/${shareToken}`)))
    // Turns ids into positions in order of time, so [0, 1] means that a link opens the first two
    // recordings. A part that is not among the saved ones would show as -1.
    return links.map(({ allParts }) =>
      allParts.map((part: { id?: string; _id?: string }) => ids.indexOf(part.id ?? part._id ?? '')),
    )
  }
  return { sessionId, take, partsByLink }
}

it('shows people with the link to the recording of their own talk no other one', async () => {
  const hana = await test.host().enter()
  const { sessionId, take, partsByLink } = await recordAs(hana)
  const ada = await visit('Ada')
  await take()
  // Hana presses Stop only when the next one is there, and then Record before the third one is.
  let bea = ada
  // Recording 1 begins with Ada and is stopped when Bea is there. By Ada's link it still counts as
  // hers, but Bea's recording 2 must not be reached from there.
  await take(async () => {
    await leave(ada)
    bea = await visit('Bea')
  })
  await take()
  await leave(bea)
  // Started when Bea has left and stopped when Cem is there, so recording 3 belongs to Cem alone.
  await take(() => visit('Cem'))
  const parts = await partsByLink()
  expect([0, 2, 3].map((at) => parts[at])).toEqual([[0, 1], [2], [3]])
  // The history must not take the first recording's link for that of all of them either.
  await hana.ask('meeting-state:end')
  const path = `/api/rooms/get-saved-session-by-id/${encodeURIComponent(sessionId)}`
  const { data } = (await test.platform.call('GET', path, { token: hana.settings.token })).body
  // All four recordings are in the host's history, but it offers no common link, as a single one
  // would stand for the talks of several guests.
  expect([data.recordings.length, data.shareToken]).toEqual([4, undefined])
})

it.each([
  ['said goodbye', [[0, 1], [0, 1], [2]]],
  [
    'shut their laptop',
    [
      [0, 1],
      [0, 1],
      [2, 3],
      [2, 3],
    ],
  ],
])(
  'plays no recording of the guest before to the next one, who had come before they %s',
  async (how, parts) => {
    const hana = await test.host().enter()
    const { take, partsByLink } = await recordAs(hana)
    const ada = await visit('Ada', { door: { registrationDevice: 'at home' } })
    // Ada has been there for 40 minutes before the first two recordings are made, and Bea comes
    // only after both. They must stay apart from what is recorded for Bea.
    await test.moveClock(40 * 60_000)
    await take()
    await take()
    await visit('Bea')
    if (how === 'said goodbye') await leave(ada)
    else {
      // In this run a further recording is made just after Ada's connection is lost. It already
      // belongs with Bea's, hence four recordings in the pairs [0, 1] and [2, 3].
      ada.close()
      await hana.next('meeting-state:participant-connection')
      await take()
    }
    await test.moveClock(50 * 60_000)
    await take()
    expect(await partsByLink()).toEqual(parts)
  },
)

it('shows by the link also the part after a guest has closed the tab and opened another one', async () => {
  const { take, partsByLink } = await recordAs(await test.host().enter())
  const door = { registrationDevice: 'at home' }
  const ada = await visit('Ada', { door })
  await take()
  await leave(ada)
  const second = await visit('Ada', { door })
  await take()
  // Ada is on two pages at the same time for a moment.
  await visit('Ada', { door })
  // Ada's third page is already open when she leaves the second one. `noteDeparture` ends no stay
  // while another page of the same person is connected, so all three recordings remain one talk.
  await leave(second)
  await take()
  const all = [0, 1, 2]
  expect(await partsByLink()).toEqual([all, all, all])
})

it('gives each guest a recording of their own when the host leaves one running', async () => {
  const [browsers, hana] = [fakeBrowsers(), await test.host().enter()]
  const record = async (action: string, more: object = {}) => {
    const body = { meetingId: 'demo', ...more }
    return (
      await test.platform.call('POST', `/api/recording/${action}`, { token: hana.settings.token, body })
    ).body
  }
  const { sessionId } = (await hana.snapshot()).body.snapshot
  // Lets one unit of recording pass while the guest is there and another after they have left, so
  // each visit adds two to the length.
  const see = async (name: string) => {
    const guest = await visit(name)
    browsers[0]?.captures(1)
    await leave(guest)
    browsers[0]?.captures(1)
  }
  // Zoe has come and gone before the recording starts, and must not get a part of it.
  await see('Zoe')
  const { sid } = await record('start')
  await record('ready', { readyToken: browsers[0]?.readyToken })
  browsers[0]?.captures(1)
  // The host presses neither Stop nor Record between these guests. The change of guests alone has
  // to divide the recording.
  for (const name of ['Ada', 'Bea', 'Cem']) await see(name)
  await record('stop', { sid })
  const saved = await vi.waitUntil(() => {
    const all = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
    return all.every(({ status }) => status === 'completed') && all
  }, 20_000)
  // The first recording also has what Hana says while she waits for the first guest.
  expect(saved.map(({ file }) => Math.round(file?.duration ?? 0))).toEqual([3, 2, 2])
  // Ada's part has the unit before she came and the two of her visit, which makes 3, and the
  // others have 2 each. Each part also has its own beginning of company.
  expect(new Set(saved.map(({ companySince }) => companySince)).size).toBe(3)
})

it.each(['stays', 'leaves, too'])(
  'gives the next client no name that was typed in front of a co-host of the one before, who %s',
  async (then) => {
    const hana = await test.host().enter()
    const [ada, cora] = [await visit('Ada'), await visit('Cora')]
    await hana.ask('meeting-state:cohost-set', { participantId: cora.participantId, isCohost: true })
    await leave(ada)
    // Typed after Ada has left, but in front of Cora, so the name belongs to the talk that Cora is
    // still in, whether or not she leaves before Bea comes.
    await hana.ask('meeting-state:session-update', { sessionName: 'Typed' })
    if (then !== 'stays') await leave(cora)
    expect((await (await visit('Bea')).snapshot()).body.snapshot.sessionName).toBe('demo')
  },
)

it('calls the meeting of a client by its title, though its host had named the session for another one who has not come', async () => {
  const token = await test.platform.signIn()
  const plan = { title: 'For Cem', room_id: 'demo', session_type: 'meeting', scheduled_start: new Date() }
  const body = { ...plan, invitees: [{ email: 'cem@example.com' }] }
  const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  const hana = await test.host().enter()
  const ada = await visit('Ada')
  ada.cut()
  await hana.next('meeting-state:participant-connection')
  // Named while Ada is cut off and nobody else is there, so the name is meant for whoever comes
  // next. Cem's own meeting has a title, and that must win.
  await hana.ask('meeting-state:session-update', { sessionName: 'For Bea' })
  await test.host({ join: { scheduledMeetingId: id } }).enter()
  const cem = await visit('Cem', { join: { sessionName: plan.title } })
  expect((await cem.snapshot()).body.snapshot.sessionName).toBe('For Cem')
})

it('names only the guest who spoke in what is kept of their words, though the next one said nothing', async () => {
  const hana = await test.host().enter()
  const { sessionId } = (await hana.snapshot()).body.snapshot
  for (const name of ['Ada', 'Bea']) {
    const guest = await visit(name)
    await hana.ask('meeting-state:session-update', { sessionName: `For ${name}` })
    const segment = { id: `${guest.uid}|1`, speakerUid: guest.uid, text: 'My divorce' }
    // Only Ada says something. Bea still has a visit and a session name of her own, which must not
    // get into what is kept of Ada's words.
    if (name === 'Ada') await guest.ask('meeting-state:transcript-segment', { sessionId, segment })
    await leave(guest)
  }
  await hana.ask('meeting-state:end')
  const kept = await vi.waitUntil(() => test.platform.records.of(RECORDINGS).find({ sessionId }))
  // The list must have exactly one participant, so the check also fails if the host or Bea is
  // named beside Ada.
  expect(kept).toMatchObject({ name: 'For Ada', participants: [{ name: 'Ada' }] })
})

it('says of a recording that a team’s guests who came one after the other are all in it', async () => {
  const hana = await test.host().enter()
  const rooms = test.platform.records.of(ROOMS)
  const coHostIds = [test.platform.records.of(USERS).find({ email: 'alma@example.com' })!.id]
  rooms.update(rooms.find({ roomPermalink: 'demo' })!.id, { coHostIds })
  await test.page('Alma', { token: await test.platform.signIn('alma@example.com') }).enter()
  const { sessionId, take } = await recordAs(hana)
  const ada = await visit('Ada')
  await take()
  // Ada is replaced by Bea while this one is running. With Alma there, it stays one recording that
  // is marked as being of several, and is not divided between the guests.
  await take(async () => {
    await leave(ada)
    await visit('Bea')
  })
  const saved = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
  expect(saved.map(({ isOfSeveral }) => isOfSeveral)).toEqual([undefined, true])
})

it('calls the meeting, its recordings and its history as the host has named it with each guest', async () => {
  const [browsers, hana] = [fakeBrowsers(), await test.host().enter()]
  const { token } = hana.settings
  const ask = async (method: string, path: string, body?: object) =>
    (await test.platform.call(method, `/api/${path}`, { token, body })).body
  const { sessionId } = (await hana.snapshot()).body.snapshot
  const nameIt = (sessionName: string) => hana.ask('meeting-state:session-update', { sessionName })
  const titleFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionName
  const { sid } = await ask('POST', 'recording/start', { meetingId: 'demo' })
  await ask('POST', 'recording/ready', { meetingId: 'demo', readyToken: browsers[0]?.readyToken })
  const see = async (name: string, meanwhile?: (guest: TestPage) => Promise<unknown>) => {
    const guest = await visit(name)
    // The title is read on arrival, before `meanwhile` can change it. It therefore shows what the
    // guest finds and not what the host types during the visit.
    const title = await titleFor(guest)
    browsers[0]?.captures(1)
    await meanwhile?.(guest)
    await leave(guest)
    return title
  }
  await see('Ada', async ({ participantId }) => {
    await hana.ask('meeting-state:cohost-set', { participantId, isCohost: true })
    await nameIt('Ada’s divorce')
  })
  expect(await see('Bea')).toBe('demo')
  // This is for the next one, and neither for the one after that nor for the one before, who comes back.
  await nameIt('Cem’s debts')
  // Bea comes back first and must not see the name, Cem gets it as the next new client, and for
  // Dan it is used up.
  expect([await see('Bea'), await see('Cem'), await see('Dan')]).toEqual(['demo', 'Cem’s debts', 'demo'])
  await ask('POST', 'recording/stop', { meetingId: 'demo', sid })
  const saved = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
  // Five visits after the start give four recordings, because Bea's second visit directly follows
  // her first and continues it. The names follow the guests in that order.
  expect(saved.map(({ name }) => name)).toEqual(['Ada’s divorce', 'demo', 'Cem’s debts', 'demo'])
  const { recordings } = await ask('GET', 'recording/user/list?q=bea&limit=20')
  // The search finds Bea's recording although it is called `demo`, so it must look at more than
  // the name.
  expect(recordings.map(({ id }: { id: string }) => id)).toEqual([saved[1]?.id])
  await hana.ask('meeting-state:end')
  const { data } = await ask('GET', `rooms/get-saved-session-by-id/${encodeURIComponent(sessionId)}`)
  // The history joins the names that the host has given and leaves out the two parts that have
  // kept the name of the room.
  expect(data).toMatchObject({ meetingName: 'Ada’s divorce · Cem’s debts', isOfSeveral: true })
})

it('calls nobody’s meeting as the host has called it while the client before was cut off for a moment', async () => {
  const hana = await test.host().enter()
  const nameFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionName
  // Cuts a client off and then names the session after them. With `isLongGone` a minute goes by
  // first, so the name is typed while the client is away for longer.
  const cutOff = async (name: string, { isLongGone = false } = {}) => {
    const client = await visit(name)
    expect(await nameFor(client)).toBe('demo')
    client.cut()
    await hana.next('meeting-state:participant-connection')
    if (isLongGone) await test.moveClock(60_000)
    await hana.ask('meeting-state:session-update', { sessionName: `${name}’s divorce` })
    return client
  }
  const ada = await cutOff('Ada', { isLongGone: true })
  // Ada returns after that minute and still finds the name of the room, not what the host typed in
  // her absence.
  expect(await nameFor(await ada.enter())).toBe('demo')
  await leave(ada)
  // Bea doesn't come back.
  await cutOff('Bea')
  const cem = await visit('Cem')
  // A name that was typed just after Bea's connection broke may be about Bea, so it must not greet
  // the next client.
  expect(await nameFor(cem)).toBe('demo')
  await test.moveClock(2 * MINUTE_MS)
  // Most who close the page have left.
  await cem.closeTab()
  await hana.next('meeting-state:participant-connection')
  await hana.ask('meeting-state:session-update', { sessionName: 'Dan’s will' })
  // Here the name does reach the next client. Cem closed his page instead of losing the
  // connection, so the host can be taken to mean the one who follows.
  expect(await nameFor(await visit('Dan'))).toBe('Dan’s will')
})

it('calls a meeting of several after the room once its people have been there, as somebody else may come', async () => {
  const token = await test.platform.signIn()
  const invitees = ['ann', 'art', 'eva'].map((name) => ({ email: `${name}@example.com` }))
  const time = { scheduled_start: new Date(), duration_minutes: 60, session_type: 'meeting' }
  const body = { title: 'Mortgage of Ann and Art', room_id: 'demo', invitees, ...time }
  const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
  await test.host({ join: { scheduledMeetingId: id } }).enter()
  const see = async (name: string, minutes: number) => {
    const guest = await visit(name)
    const { sessionName } = (await guest.snapshot()).body.snapshot
    await test.moveClock(minutes * MINUTE_MS)
    await leave(guest)
    return sessionName
  }
  // Ann only looks in.
  expect([await see('Ann', 1), await see('Art', 10)]).toEqual([body.title, body.title])
  // Olga is not among the invited. After the visits of Ann and Art the title must not be shown to
  // her, since it names both of them.
  expect(await see('Olga', 1)).toBe('demo')
})

it('begins anew with the first guest of another meeting, though somebody stays who is invited to both', async () => {
  const token = await test.platform.signIn()
  const plan = async (name: string, inMs: number) => {
    const invitees = [name, 'Greta'].map((one) => ({ email: `${one.toLowerCase()}@example.com` }))
    const scheduled_start = new Date(Date.now() + inMs)
    const time = { scheduled_start, duration_minutes: 30, session_type: 'meeting' }
    const body = { title: `Interview: ${name}`, room_id: 'demo', invitees, ...time }
    const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    return { scheduledMeetingId: id, sessionName: body.title }
  }
  // The two interviews are 20 minutes apart and have Greta in common. Her staying from one into
  // the other must not tie Ada's talk to Bea's.
  const [ofAda, ofBea] = [await plan('Ada', 0), await plan('Bea', 20 * MINUTE_MS)]
  const hana = await test.host({ join: ofAda }).enter()
  const { sessionId, take } = await recordAs(hana)
  const come = (name: string, { sessionName }: { sessionName: string }) =>
    visit(name, { join: { sessionName } })
  const drawn = async (page: TestPage) => {
    const { annotation } = (await page.snapshot()).body.snapshot
    return annotation.strokes.map(({ id }: { id: string }) => id)
  }
  const titleFor = async (page: TestPage) => (await page.snapshot()).body.snapshot.sessionName
  const greta = await come('Greta', ofAda)
  await take(async () => {
    const ada = await come('Ada', ofAda)
    await ada.ask('meeting-state:annotation-start', { stroke: { id: 'Ada', points: [{ x: 0, y: 0 }] } })
    await leave(ada)
    // Bea has to knock, since the waiting room is opened just below. Her page is therefore made
    // here without entering, and enters once the host has admitted her.
    const letIn = test.page('Bea', {
      door: { registrationDevice: 'at home' },
      join: { sessionName: ofBea.sessionName },
    })
    await hana.ask('meeting-state:host-controls-update', { controls: { waitingRoomEnabled: true } })
    await letIn.connect()
    await letIn.knock()
    // A separate page in the host's name handles the waiting room. It waits for the list of those
    // who knock before it admits Bea.
    const lobby = await test.page('Lobby').connect()
    lobby.tell('host-join', { hostId: hana.participantId, authToken: token })
    await lobby.next('waiting-room-update')
    await lobby.ask('admit-participant', {
      odId: letIn.participantId,
      hostId: hana.participantId,
      issuedAt: 7,
    })
    const bea = await letIn.enter()
    // Bea and Greta both see the room's name and not Ada's title, and Ada's drawing is gone from
    // what Bea gets, although Greta has never left.
    expect([await titleFor(bea), await titleFor(greta), await drawn(bea)]).toEqual(['demo', 'demo', []])
  })
  const [first] = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
  // Bea comes while the recording is still running, but is not among those named in its first
  // part, which ends with Ada's talk.
  const participants = ['Hana', 'Greta', 'Ada'].map((name) => ({ name }))
  expect(first).toMatchObject({ name: 'Interview: Ada', participants })
})

it.each([true, false])(
  'tells a guest whose connection is lost nothing of the name for the next one, as co-host: %s',
  async (isCohost) => {
    const hana = await test.host().enter()
    const nameIt = (sessionName: string) => hana.ask('meeting-state:session-update', { sessionName })
    const ada = await visit('Ada')
    await hana.ask('meeting-state:cohost-set', { participantId: ada.participantId, isCohost })
    await nameIt('For Ada')
    ada.cut()
    await hana.next('meeting-state:participant-connection')
    await nameIt('For Bea')
    // Both snapshots are taken after the second name was typed. Hana reads the new one, while Ada,
    // who is cut off, keeps the name from her own time, even as co-host.
    const titles = [hana, ada].map(async (page) => (await page.snapshot()).body.snapshot.sessionName)
    expect(await Promise.all(titles)).toEqual(['For Bea', 'For Ada'])
  },
)

it.each(['was still in a call', 'had named the session for the next client'])(
  'calls a webinar after its event, also if its host %s',
  async (how) => {
    const token = await test.platform.signIn()
    const body = { title: 'Show', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
    const { id } = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body })).body
    const hana = await test.host().enter()
    const ada = await visit('Ada')
    // Only in the second run is Ada cut off before the host types a name. In the first she is
    // still connected, and the name is given during her call.
    if (how.includes('next')) {
      ada.cut()
      await hana.next('meeting-state:participant-connection')
    }
    await hana.ask('meeting-state:session-update', { sessionName: 'For a client' })
    const again = await test.host({ join: { scheduledMeetingId: id } }).enter()
    await again.ask('meeting-state:session-update', { webinarStarted: true })
    const { snapshot } = (await (await visit('Bea')).snapshot()).body
    // The event's title wins over the name typed before, as the webinar is for an audience and not
    // for the client of that call.
    expect(snapshot).toMatchObject({ sessionType: 'webinar', sessionName: 'Show' })
  },
)

it('calls a live stream after its event for those who watch, though its host opened it during a call', async () => {
  const token = await test.platform.signIn()
  const body = { title: 'Show', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const webinarId = (await test.platform.call('POST', '/api/entities/scheduled-meeting', { token, body }))
    .body.id
  await test.host().enter()
  const ada = await visit('Ada')
  const hana = await test.host({ join: { scheduledMeetingId: webinarId } }).enter()
  await hana.ask('meeting-state:session-update', { sessionName: 'For Ada' })
  await leave(ada)
  await test.moveClock(MINUTE_MS)
  // The session does not have to change its type in the same moment in which Ada leaves, so this
  // asks repeatedly until it is a live stream, and only then goes on air.
  await expect.poll(async () => (await hana.snapshot()).body.snapshot.sessionType).toBe('livestream')
  hana.tell('meeting-state:livestream-update', { isLiveStreaming: true })
  await hana.next('meeting-state:livestream-changed')
  const own = { viewerSessionId: 'vera', name: 'Vera', webinarId }
  // A viewer is admitted by HTTP first and then joins over the live connection with the token
  // received there, so these two steps cannot change places.
  const seat = (await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body: own })).body
  const vera = await test.page('Vera').connect()
  const { viewerState } = await vera.ask('meeting-state:viewer-join', {
    ...own,
    admissionToken: seat.admissionToken,
  })
  expect(viewerState.session.name).toBe('Show')
})

it('records a guest who comes back once more apart from the next one, for whom the host has pressed Record', async () => {
  const hana = await test.host().enter()
  const { sessionId, take } = await recordAs(hana)
  const nameIt = (sessionName: string) => hana.ask('meeting-state:session-update', { sessionName })
  const ada = await visit('Ada')
  await nameIt('For Ada')
  await leave(ada)
  // Typed for Bea, but Ada is the one who comes next. Her short second visit must be counted with
  // her first, and not use up the name.
  await nameIt('For Bea')
  await take(async () => {
    await leave(await visit('Ada'))
    await visit('Bea')
  })
  const [first] = test.platform.records.of(RECORDINGS).list({ sessionId }, { orderBy: 'startedAt' })
  // The first part keeps Ada's name and has only Hana and Ada in it, though Bea came before the
  // host pressed Stop.
  expect(first).toMatchObject({ name: 'For Ada', participants: [{ name: 'Hana' }, { name: 'Ada' }] })
})

it('keeps on stage what hosts have put there, but nothing that a guest who has left has said, drawn or voted', async () => {
  const hana = await test.host().enter()
  const ada = await visit('Ada')
  // The stroke gets the name of its page as id, so the list of strokes tells who has drawn.
  const draw = (page: TestPage) =>
    page.ask('meeting-state:annotation-start', { stroke: { id: page.name, points: [{ x: 0, y: 0 }] } })
  const element = { id: 'poll', type: 'poll', name: 'Poll', data: { options: ['Tea', 'Coffee'] } }
  await hana.ask('meeting-state:element-add', { element, stageScope: '' })
  const segments = [{ id: 'a', label: 'Course', code: 'FREE' }]
  const wheel = {
    id: 'wheel',
    type: 'spin_wheel',
    data: { segments, eligibility: { requireApproval: false } },
  }
  await hana.ask('meeting-state:element-add', { element: wheel, stageScope: '' })
  // The spin names segment `a` as the winner, whose code is `FREE`. That code is then what the
  // page finds as won on the wheel.
  const _spinState = { spinId: 's', winnerId: 'a', winnerIndex: 0, targetRotation: 9, durationSeconds: 3 }
  hana.tell('meeting-state:element-runtime', { elementId: 'wheel', data: { _spinState } })
  await ada.ask('meeting-state:poll-vote', { elementId: 'poll', optionIndices: [0] })
  for (const page of [hana, ada]) await draw(page)
  await say(ada, 'My divorce')
  await say(hana, 'House rules')
  // Collects in one list the featured comment, those who have drawn, the votes for the first
  // option and the won code. It relies on the poll being added before the wheel.
  const seesOnStage = async (page: TestPage) => {
    const { activeElements, annotation, featuredComment } = (await page.snapshot()).body.snapshot
    const [poll, { data }] = activeElements
    const drawnBy = annotation.strokes.map(({ id }: { id: string }) => id)
    return [featuredComment?.message, drawnBy, poll.data.options[0].votes, data._wonCode]
  }
  await hana.ask('meeting-state:comment-feature', { messageId: 'My divorce' })
  await ada.closeTab()
  const reloaded = await visit('Ada')
  // Ada has closed her tab and come back without a goodbye or another guest in between, so all of
  // it is still there, also her own vote.
  expect(await seesOnStage(reloaded)).toEqual(['My divorce', ['Hana', 'Ada'], 1, 'FREE'])
  await leave(reloaded)
  const bea = await visit('Bea')
  // After her goodbye, Ada's comment, stroke and vote and the won code are gone, while the host's
  // stroke remains.
  expect(await seesOnStage(bea)).toEqual([undefined, ['Hana'], undefined, undefined])
  await hana.ask('meeting-state:comment-feature', { messageId: 'House rules' })
  await leave(bea)
  // The featured comment is Hana's own this time, so it survives the change from Bea to Cem, as
  // her stroke does.
  expect(await seesOnStage(await visit('Cem'))).toEqual(['House rules', ['Hana'], undefined, undefined])
})

it('lets all people who come to a webinar talk with each other, even after a call with a guest', async () => {
  const { platform, host } = test
  const token = await platform.signIn()
  const plan = { title: 'Show', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
  const { id } = (await platform.call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  await host().enter()
  const ada = await visit('Ada')
  await say(ada, 'My divorce')
  await leave(ada)
  const hana = await host({ join: { scheduledMeetingId: id } }).enter()
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  await say(hana, 'We begin soon')
  // Bea enters from the office computer that Ada has used, and Cem from a page without that
  // setting. Both must be treated alike as audience.
  const [bea, cem] = [await visit('Bea'), await test.page('Cem').enter()]
  await say(hana, 'Welcome')
  // The first message was written before the two came. In a call that would hide it from them, but
  // in a webinar they read it, and still nothing of Ada's call.
  for (const page of [bea, cem]) expect(await readsIn(page)).toEqual(['We begin soon', 'Welcome'])
})
