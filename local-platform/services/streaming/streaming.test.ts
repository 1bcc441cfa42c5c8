/*
 * Drives the streaming routes through a running test platform, from the sockets of the people in a
 * room to the requests of a player. All tests but the last put the host Hana in the room "demo"
 * with hostInRoom, and then start streams over HTTP and watch what her socket is told. Where
 * pictures matter, a test takes the capture browser from fakeBrowsers, reports it as ready and
 * lets it capture a number of seconds. That order counts: the browser appears only when a player
 * or a recording asks for it, so the first fetch of a stream is started without waiting for its
 * answer.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { JoinPayload } from '@protocol/room/events'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import { sessionsIn } from '../../events/eventRecords'
import { startLiveTest } from '../../live/startLiveTest'
import { RECORDINGS } from '../../workspace/recordings/recordingRecords'
import { ROOMS } from '../../workspace/rooms/roomRecord'
import { fakeBrowsers } from '../recorder/testing/fakeBrowsers'

const test = startLiveTest()
afterEach(() => vi.unstubAllEnvs())

/**
 * Gives the host both ways in that the tests need: her page's socket, and a token for HTTP
 * requests. Starting a stream needs both, because the routes refuse a caller who isn't in the
 * room. The test's own body is spread last and can override the room's names.
 */
async function hostInRoom(join?: Partial<JoinPayload>) {
  const hana = await test.host({ join }).enter()
  const token = await test.platform.signIn()
  const ask = (path: string, body: object = {}) =>
    test.platform.call('POST', `/api${path}`, {
      token,
      body: { channelName: 'demo', meetingId: 'demo', ...body },
    })
  /** Whether the room stays live when a page says that it streams nothing itself. */
  const staysLive = async () => {
    // The broadcast that follows carries what the room has decided and not what the page claimed,
    // so true here means that some stream still holds the room live.
    hana.socket.emit('meeting-state:livestream-update', { meetingId: 'demo', isLiveStreaming: false })
    return (await hana.next('meeting-state:livestream-changed')).isLiveStreaming
  }
  return { hana, token, ask, staysLive }
}

it('streams a webinar from its first viewer until its end, with the browser that also records it', async () => {
  const browsers = fakeBrowsers()
  const { hana, ask } = await hostInRoom()
  const { playbackUrl } = (await ask('/webinar-broadcast/demo/start')).body
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  expect(browsers, 'nobody watches yet').toEqual([])

  // Not awaited, because this request is what brings up the browser, and it is held until there is
  // something to play or fifteen seconds have passed. Its answer is read after the captures below.
  const master = fetch(playbackUrl)
  const browser = await vi.waitUntil(() => browsers[0])
  await ask('/recording/ready', { readyToken: browser.readyToken })
  await ask('/recording/start')
  browser.captures(61)
  // Resolving against the playback address replaces only the file name and so keeps the viewer's
  // ticket in the path.
  const read = (name = '') => fetch(new URL(name, playbackUrl))
  // The last line of a master playlist is the address of the playlist that lists the segments.
  const playlistName = (await (await master).text()).trim().split('\n').at(-1)
  const readPlaylist = async () => (await read(playlistName)).text()
  // The playlist is a moving window. Its media sequence is the number of the first segment still
  // listed, so those before 22 have dropped out.
  await expect.poll(readPlaylist).toContain('#EXT-X-MEDIA-SEQUENCE:22')
  const files = (await readPlaylist()).match(/[\w-]+\.m(p4|4s)/g) ?? []
  expect(files).toHaveLength(9)
  for (const name of files) expect((await read(name)).status).toBe(200)
  // Puts 1 in place of the number before the extension, which turns a listed name into that of a
  // segment long out of the window.
  expect((await read(files[1]?.replace(/\d+(?=\.)/, '1'))).status, 'old segments are let go').toBe(404)

  await ask('/agora/force-end-meeting/demo', { webinarEnd: true })
  // The route sets the header before it looks up the ticket, so the refusal carries it as well.
  // Without it, a page of another origin couldn't read the status and would not learn that the
  // stream is over.
  const gone = await read(playlistName)
  const readers = gone.headers.get('Access-Control-Allow-Origin')
  expect([gone.status, readers], 'pages on an agency’s domain read it, too').toEqual([410, '*'])
  // The list must hold exactly one browser, which shows that the recording and the stream shared
  // it.
  await expect.poll(() => browsers).toMatchObject([{ isClosed: true }])
})

it('marks a planned live stream as held while it is on air, and makes its replay only from that', async () => {
  const browsers = fakeBrowsers()
  const { call, records, signIn } = test.platform
  const plan = { title: 'Kiln', room_id: 'demo', session_type: 'live_stream', scheduled_start: new Date() }
  const token = await signIn()
  const { id } = (await call('POST', '/api/entities/scheduled-meeting', { token, body: plan })).body
  const { hana, ask } = await hostInRoom({ scheduledMeetingId: id, sessionType: 'livestream' })
  const { sid } = (await ask('/recording/start')).body
  const browser = browsers[0]!
  await ask('/recording/ready', { readyToken: browser.readyToken })
  browser.captures(5)
  const channel = { name: 'youtube', rtmpUrl: 'rtmp://live.example.com/app', streamKey: 'key' }
  // Starts or stops over HTTP and then reports it by socket as the page does. It waits for the
  // room's answer, so that the seconds captured next fall on the right side of the switch.
  const stream = async (isLiveStreaming: boolean) => {
    await ask(`/agora/streaming/${isLiveStreaming ? 'start' : 'stop'}`, { platforms: [channel] })
    hana.tell('meeting-state:livestream-update', { isLiveStreaming })
    await hana.all('meeting-state:livestream-changed')
  }
  await stream(true)
  expect(sessionsIn(test.platform).need(id)).toMatchObject({ currentStatus: 'live' })
  browser.captures(2)
  // The stream continues on another channel.
  await stream(false)
  browser.captures(4)
  await stream(true)
  browser.captures(1)
  await stream(false)
  // By now 5 + 2 + 4 + 1 + 9 = 21 seconds are captured, but only the 2 and the 1 were on air. The
  // replay must therefore last about 3 seconds, whatever else was recorded.
  browser.captures(9)
  await hana.ask('meeting-state:end')
  // Reads the records anew at each call, because the recordings are completed only some time after
  // the meeting has ended.
  const parts = () => records.of(RECORDINGS).list({ sid, status: 'completed' })
  await vi.waitUntil(() => parts().length === 4, { timeout: 20_000 })
  const event = sessionsIn(test.platform).need(id)
  const replay = parts().find((part) => part.id === event.replayRecordingId)
  expect([event.currentStatus, replay?.file?.duration]).toEqual(['ended', expect.closeTo(3, 1)])
})

it('plays nothing that was captured before it went on air', async () => {
  const browsers = fakeBrowsers()
  const { hana, ask } = await hostInRoom({ sessionType: 'webinar' })
  const { playbackUrl } = (await ask('/webinar-broadcast/demo/start')).body
  const master = fetch(playbackUrl)
  const browser = await vi.waitUntil(() => browsers[0])
  await ask('/recording/ready', { readyToken: browser.readyToken })
  // The webinar hasn't started yet, so these twenty seconds show the hosts among themselves. They
  // may be played until the start, but not after it.
  browser.captures(20)
  const playlistName = (await (await master).text()).trim().split('\n').at(-1)
  const readPlaylist = async () => (await fetch(new URL(playlistName ?? '', playbackUrl))).status
  expect(await readPlaylist()).toBe(200)
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // The address stays valid across the new beginning. A 503 tells the player to try again, unlike
  // the 410 of a stream that has ended.
  expect(await readPlaylist(), 'it begins anew').toBe(503)
  browser.captures(20)
  await expect.poll(readPlaylist).toBe(200)
})

it('plays nothing of the last talk for the next guest', async () => {
  const browsers = fakeBrowsers()
  const { ask } = await hostInRoom()
  const ann = await test.page('Ann').enter()
  const { playbackUrl } = (await ask('/webinar-broadcast/demo/start')).body
  const master = fetch(playbackUrl)
  const browser = await vi.waitUntil(() => browsers[0])
  await ask('/recording/ready', { readyToken: browser.readyToken })
  browser.captures(20)
  expect((await master).status).toBe(200)
  // The master playlist is fetched a second time, since the first answer served only for its
  // status.
  const playlistName = (await (await fetch(playbackUrl)).text()).trim().split('\n').at(-1)
  const readPlaylist = async () => (await fetch(new URL(playlistName ?? '', playbackUrl))).status
  expect(await readPlaylist()).toBe(200)
  // No host does anything here. One guest leaving and the next one entering must be enough to drop
  // what was captured, or Ben would see Ann's talk.
  await ann.ask('meeting-state:leave', { leftOnPurpose: true })
  await test.page('Ben').enter()
  expect(await readPlaylist()).toBe(503)
  browser.captures(20)
  await expect.poll(readPlaylist).toBe(200)
})

it('does not start a webinar again because its audience watches the replay', async () => {
  fakeBrowsers()
  const plan = { title: 'Glaze', room_id: 'demo', session_type: 'webinar', scheduled_start: new Date() }
  const token = await test.platform.signIn()
  const sessions = '/api/entities/scheduled-meeting'
  const { id } = (await test.platform.call('POST', sessions, { token, body: plan })).body
  const { hana, ask } = await hostInRoom({ scheduledMeetingId: id, sessionType: 'webinar' })
  // Returns the code along with the status, because a host who isn't in the room is refused with
  // 409 too, but without a code.
  const start = async () => {
    const { status, body } = await ask('/webinar-broadcast/demo/start')
    return [status, body.code]
  }
  expect(await start()).toEqual([200, undefined])
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // Hana stays in the room after the end, so the second start passes the check for her presence
  // and reaches the one for ended webinars.
  await ask('/agora/force-end-meeting/demo', { webinarEnd: true })
  expect(await start()).toEqual([409, 'WEBINAR_ALREADY_ENDED'])
})

it('plays for nobody with the address of somebody who was put out, or of a guest who has left', async () => {
  const browsers = fakeBrowsers()
  const { hana, ask } = await hostInRoom()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  // Gus has no account. The grant that his page got on entering is all that tells the route who
  // asks.
  const startAsGus = { body: { admissionGrant: gus.grant } }
  // Each host who starts gets an address of their own. That is why one of them can be shut out
  // below while others go on watching.
  const ofGus = (await test.platform.call('POST', '/api/webinar-broadcast/demo/start', startAsGus)).body
  const master = fetch(ofGus.playbackUrl)
  const browser = await vi.waitUntil(() => browsers[0])
  await ask('/recording/ready', { readyToken: browser.readyToken })
  browser.captures(20)
  expect((await master).status).toBe(200)
  const lea = await test.page('Lea').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: lea.participantId, isCohost: true })
  const startAsLea = { body: { admissionGrant: lea.grant } }
  // Lea starts a stream that already runs, and her address plays it without any new captures.
  const ofLea = (await test.platform.call('POST', '/api/webinar-broadcast/demo/start', startAsLea)).body

  const admit = async (viewerSessionId: string) => {
    const body = { viewerSessionId, registrationDevice: viewerSessionId }
    return (await test.platform.call('POST', '/api/webinar-viewer/demo/admit', { body })).body
  }
  // The first five viewers get no address of the stream. They have to come first so that Ann and
  // Sam, who follow, do get one.
  for (const early of ['1', '2', '3', '4', '5'])
    expect(await admit(early)).toMatchObject({ playbackUrl: null })
  const [ann, sam] = [await admit('ann'), await admit('sam')]
  // Viewers ask for admission again and again while they watch. Another address each time would
  // make the player load the stream anew.
  expect((await admit('sam')).playbackUrl, 'a heartbeat interrupts no player').toBe(sam.playbackUrl)
  const page = await test.page('Sam').connect()
  const joining = { viewerSessionId: 'sam', admissionToken: (await admit('sam')).admissionToken }
  // Sam also joins by socket, because a ban needs a participant id, and admission alone gives him
  // none.
  const { participantId } = await page.ask('meeting-state:viewer-join', joining)

  const playing = () =>
    Promise.all([ann, sam, ofGus, ofLea].map(async ({ playbackUrl }) => (await fetch(playbackUrl)).status))
  expect(await playing()).toEqual([200, 200, 200, 200])
  // Two hundred requests at once with Ann's address must mostly fail, while Sam's still plays. The
  // limit thus belongs to the single address and not to the stream.
  const friends = await Promise.all(Array.from({ length: 200 }, () => fetch(ann.playbackUrl)))
  expect(friends.filter(({ ok }) => ok).length, 'one seat serves no crowd').toBeLessThan(100)
  expect((await fetch(sam.playbackUrl)).status).toBe(200)
  await test.moveClock(11_000)
  await lea.ask('meeting-state:leave')
  for (const put of [participantId, gus.participantId])
    expect(await hana.ask('meeting-state:ban', { participantId: put })).toMatchObject({ ok: true })
  // In the order of the list above: Ann plays again after the burst, Sam and Gus were banned, and
  // Lea left by herself.
  expect(await playing()).toEqual([200, 403, 403, 403])
})

it('lets no guest who was made co-host stream a meeting secretly', async () => {
  fakeBrowsers()
  const { hana } = await hostInRoom()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const body = { admissionGrant: gus.grant }
  const started = await test.platform.call('POST', '/api/webinar-broadcast/demo/start', { body })
  // Nothing is captured in this test, so the request can stay open beyond its end. Its failure is
  // swallowed, as only the fact that somebody plays the stream counts.
  void fetch(started.body.playbackUrl).catch(() => {})
  // Gus's page has reported nothing, so this message can only come from the server.
  expect(await hana.next('meeting-state:livestream-changed')).toEqual({ isLiveStreaming: true })
})

it('shows a meeting only to people in it, whatever they may do by their account', async () => {
  const browsers = fakeBrowsers()
  const { hana, ask } = await hostInRoom()
  const token = await test.platform.signIn('ada@example.com')
  const start = () => test.platform.call('POST', '/api/webinar-broadcast/demo/start', { token, body: {} })
  // Ada's account lets her manage the room, but both ways of starting a stream also need her
  // presence. Nobody in the room would otherwise see who shows it to others.
  expect(await start()).toMatchObject({ status: 409 })
  const platforms = [{ rtmpUrl: 'rtmps://ada.example/live', streamKey: 'hers' }]
  const body = { channelName: 'demo', platforms }
  const outside = await test.platform.call('POST', '/api/agora/streaming/start', { token, body })
  expect(outside.status).toBe(409)

  const ada = await test.page('Ada', { token }).enter()
  const { playbackUrl } = (await start()).body
  const master = fetch(playbackUrl)
  const browser = await vi.waitUntil(() => browsers[0])
  await ask('/recording/ready', { readyToken: browser.readyToken })
  browser.captures(20)
  expect((await master).status).toBe(200)
  // The message is sent without waiting for an answer, so Hana's notice is what tells that Ada is
  // out before the address is tried again.
  ada.tell('meeting-state:leave')
  await hana.next('meeting-state:participant-left')
  expect((await fetch(playbackUrl)).status).toBe(403)
})

it('stops playing for a thief when the password is changed', async () => {
  const browsers = fakeBrowsers()
  const { token, ask } = await hostInRoom()
  // A second sign-in to Hana's account, with its own token. It never enters the room itself: her
  // presence under the same account is enough for the start.
  const thief = { token: await test.platform.signIn(), body: {} }
  const { playbackUrl } = (await test.platform.call('POST', '/api/webinar-broadcast/demo/start', thief)).body
  const master = fetch(playbackUrl)
  const browser = await vi.waitUntil(() => browsers[0])
  await ask('/recording/ready', { readyToken: browser.readyToken })
  browser.captures(20)
  expect((await master).status).toBe(200)
  const body = { oldPassword: 'correct horse battery', newPassword: 'another horse battery 9' }
  // Changed with Hana's token and not the thief's. The address got with the other token must stop
  // playing, although Hana remains in the room.
  await test.platform.call('POST', '/api/auth/change-password', { token, body })
  expect((await fetch(playbackUrl)).status).toBe(403)
})

it('goes live only on usable destinations, says that nothing is sent, and never shows a key again', async () => {
  const { token, ask } = await hostInRoom()
  const { destinations } = (await test.platform.call('GET', '/api/streaming/destinations', { token })).body
  const typed = {
    name: 'x',
    requestIdentity: 'mine',
    rtmpUrl: 'rtmps://x.example/live',
    streamKey: 'hush-hush',
  }
  const destinationIds = [...destinations.map(({ id }: { id: string }) => id), 'unknown']
  // Six targets are asked for: four saved ones, the unknown id and the typed one. Two saved ones
  // and the typed one run, which leaves three unavailable.
  const { body } = await ask('/agora/streaming/start', { destinationIds, platforms: [typed] })
  expect(body.converters).toMatchObject([
    { platform: 'youtube', state: 'running', notice: expect.stringContaining('sends nothing') },
    { platform: 'twitch' },
    { requestIdentity: 'mine' },
  ])
  expect(body.unavailableConverters).toHaveLength(3)
  // Both the answer and the local log are searched, since a key could come out through either.
  expect(JSON.stringify([body, (await test.platform.call('GET', '/local/log')).body])).not.toContain(
    'hush-hush',
  )

  // The two saved channels are ended and started afresh, while the typed stream has no destination
  // id to compare and stays. That makes 2 + 1 = 3 running, where merely adding would make 5.
  await ask('/agora/streaming/start', { destinationIds })
  expect((await ask('/agora/streaming/stop')).body.results, 'each channel gets one stream').toHaveLength(3)

  expect((await ask('/agora/streaming/layout', { layoutRevision: 2 })).status).toBe(200)
  // A lower revision than the last is refused. An equal one would pass, so a page may send its
  // layout twice.
  expect((await ask('/agora/streaming/layout', { layoutRevision: 1 })).status).toBe(409)
  await ask('/agora/streaming/start', { platforms: [typed], replaceExisting: true })
  // After a restart the room is still shown as live, so stopping must work, too.
  await test.platform.restart()
  // Nobody has entered the room since the restart. Unlike a start, a stop needs no presence, and
  // without names it ends whatever the stored session lists.
  expect((await ask('/agora/streaming/stop')).body.results).toMatchObject([{ deleted: true }])
})

it("keeps one host's streams running when another ends theirs", async () => {
  const { hana, token, staysLive } = await hostInRoom()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  // Hana is known by her token and Gus by nothing but his grant, so the two count as different
  // starters.
  const askAs = async (page: typeof gus, action: string, body: object) => {
    const request = { channelName: 'demo', admissionGrant: page.grant, ...body }
    const path = `/api/agora/streaming/${action}`
    return (
      await test.platform.call('POST', path, { token: page === hana ? token : undefined, body: request })
    ).body
  }
  const to = (name: string) => ({ platforms: [{ name, rtmpUrl: 'rtmps://x.example/live', streamKey: 'k' }] })
  await askAs(hana, 'start', to('youtube'))
  await askAs(gus, 'start', to('x'))
  // Replaces only what Gus himself started, his stream to "x". Hana's must survive it.
  const { converters } = await askAs(gus, 'start', { ...to('twitch'), replaceExisting: true })
  expect(await askAs(gus, 'stop', { converterStops: converters })).toMatchObject({
    results: [{ converterId: converters[0].converterId }],
  })
  // The replacement above told nobody of an ended stream, so the first such message names the one
  // that was stopped.
  expect(await hana.next('meeting-state:streams-ended')).toEqual({
    converterIds: [converters[0].converterId],
    ownStream: false,
  })
  expect(await staysLive(), "Hana's stream goes on").toBe(true)
  const running = await test.platform.call('GET', '/api/agora/streaming/running?channelName=demo', { token })
  expect(running.body.converters, 'each host can find and stop it').toMatchObject([{ platform: 'youtube' }])

  hana.cut()
  // Started and stopped while Hana is cut off, so she can't hear of it when it happens.
  const [missed] = (await askAs(gus, 'start', to('vimeo'))).converters
  await askAs(gus, 'stop', { converterStops: [missed] })
  await hana.connect()
  await hana.join()
  const { converterIds } = await hana.next('meeting-state:streams-ended')
  // The session remembers the last hundred ended ids. The message can therefore name earlier ones
  // as well, and only the missed one is looked for.
  expect(converterIds, 'she hears it once she is back').toContain(missed.converterId)

  await askAs(gus, 'start', to('x'))
  // The only name given is that of a stream that ended long ago, but "all" overrules the names.
  // Hana's first stream and the new one of Gus make two.
  expect((await askAs(gus, 'stop', { converterStops: converters, all: true })).results).toHaveLength(2)
  expect(await staysLive()).toBe(false)

  // Skips the broadcasts that still say live, because each new start may add one before the room
  // goes off.
  const goesOff = () =>
    hana.next('meeting-state:livestream-changed', ({ isLiveStreaming }) => !isLiveStreaming)
  const role = { participantId: gus.participantId }
  await askAs(gus, 'start', to('a channel of his own'))
  // Taking the role away is a change of the room, and on each change the converters look for
  // starters who may no longer manage it. The ban below takes the same path.
  await hana.ask('meeting-state:cohost-set', { ...role, isCohost: false })
  await goesOff()
  await hana.ask('meeting-state:cohost-set', { ...role, isCohost: true })
  await askAs(gus, 'start', to('a channel of his own'))
  await hana.ask('meeting-state:ban', role)
  await goesOff()
  expect((await askAs(hana, 'stop', {})).results, 'he is out, and his stream with him').toEqual([])
})

it('ends the stream of a co-host who started it by their account alone, or has left, together with their right', async () => {
  const { hana } = await hostInRoom()
  const { platform } = test
  const [other, rooms] = [await platform.signIn('other@example.com'), platform.records.of(ROOMS)]
  const userId = platform.records.of(USERS).find({ email: 'other@example.com' })?.id ?? ''
  const { id: roomId = '' } = rooms.find({ roomPermalink: 'demo' }) ?? {}
  const own = [{ name: 'own', rtmpUrl: 'rtmps://x.example/live', streamKey: 'k' }]
  const enterAndStream = async () => {
    // Written at each call, because the demotion between the two rounds takes the right away
    // again.
    rooms.update(roomId, { coHostIds: [userId] })
    const olga = await test.page('Olga', { token: other }).enter()
    const body = { channelName: 'demo', platforms: own }
    // No grant is sent, so the route knows Olga by her account alone.
    await platform.call('POST', '/api/agora/streaming/start', { token: other, body })
    // Waiting for this message makes sure that the next one can only be about the end.
    expect((await hana.next('meeting-state:livestream-changed')).isLiveStreaming).toBe(true)
    return olga
  }
  const gone = await enterAndStream()
  // Her page is closed before she is demoted. It can't stop the stream any more, so the server has
  // to judge by the starter stored with it.
  gone.close()
  const demotion = { meetingId: roomId, targetUserId: userId, action: 'demote' }
  await platform.call('POST', '/api/meeting/update-cohost', {
    token: await platform.signIn(),
    body: demotion,
  })
  expect((await hana.next('meeting-state:livestream-changed')).isLiveStreaming).toBe(false)

  // In the second round she is still in the room and loses her right by a ban.
  await hana.ask('meeting-state:ban', { participantId: (await enterAndStream()).participantId })
  expect((await hana.next('meeting-state:livestream-changed')).isLiveStreaming).toBe(false)
})

it('streams to a saved destination of a co-host from outside, for as long as they are co-host', async () => {
  const { hana } = await hostInRoom()
  const { call, signIn } = test.platform
  const token = await signIn('other@example.com')
  const own = { provider: 'youtube', rtmpUrl: 'rtmp://live.example.com/app', streamKey: 'key' }
  // Saved in Olga's own workspace and not in the room's. The start looks in both, and marks what
  // it finds in hers as belonging to others.
  const { destination } = (await call('POST', '/api/streaming/destinations', { token, body: own })).body
  const olga = await test.page('Olga', { token }).enter()
  const role = { participantId: olga.participantId }
  await hana.ask('meeting-state:cohost-set', { ...role, isCohost: true })
  const body = { channelName: 'demo', admissionGrant: olga.grant, destinationIds: [destination.id] }
  const { converters } = (await call('POST', '/api/agora/streaming/start', { token, body })).body
  expect(converters).toMatchObject([{ platform: 'youtube', state: 'running' }])
  await hana.next('meeting-state:livestream-changed')
  await hana.ask('meeting-state:cohost-set', { ...role, isCohost: false })
  // A saved channel of the room's workspace would go on here. This one ends with her role, as a
  // typed one does.
  expect((await hana.next('meeting-state:livestream-changed')).isLiveStreaming).toBe(false)
})

it('ends what a colleague who has left streams together with the webinar: its hosts stay for a talk', async () => {
  const { hana, ask } = await hostInRoom()
  const token = await test.platform.signIn('ada@example.com')
  const ada = await test.page('Ada', { token }).enter()
  const { destinations } = (await test.platform.call('GET', '/api/streaming/destinations', { token })).body
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  const body = { channelName: 'demo', destinationIds: [destinations[0].id] }
  await test.platform.call('POST', '/api/agora/streaming/start', { token, body })
  // Ada's stream goes to a channel of the workspace and Hana still runs the room, so Ada's leaving
  // alone doesn't end it.
  await ada.ask('meeting-state:leave', { leftOnPurpose: true })
  // Ends the webinar but not the meeting. Ada's page is gone and can't stop its stream, so the end
  // of the webinar must do it.
  await ask('/agora/force-end-meeting/demo', { webinarEnd: true })
  expect(await hana.next('meeting-state:livestream-changed', (one) => !one.isLiveStreaming)).toBeTruthy()
  expect((await ask('/agora/streaming/stop')).body.results).toEqual([])
})

it('leaves no guests on air when the last host closes the page', async () => {
  const { hana, token, ask } = await hostInRoom()
  const ada = await test.page('Ada', { token: await test.platform.signIn('ada@example.com') }).enter()
  const gus = await test.page('Gus', { token: await test.platform.signIn('other@example.com') }).enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const { destinations } = (await test.platform.call('GET', '/api/streaming/destinations', { token })).body
  // One stream goes to the workspace's channel and one to an address that Hana typed. They must
  // end at different moments.
  await ask('/agora/streaming/start', {
    destinationIds: [destinations[0].id],
    platforms: [{ name: 'x', rtmpUrl: 'rtmps://x.example/live', streamKey: 'k' }],
    admissionGrant: hana.grant,
  })
  const runningWithout = async (page: typeof ada, clockMs: number) => {
    await page.closeTab()
    // The clock is moved only after the room has noticed the lost connection, so that the time
    // counts from then.
    await gus.next('meeting-state:participant-connection')
    await test.moveClock(clockMs)
    await gus.next('meeting-state:participant-left')
    const path = '/api/agora/streaming/running?channelName=demo'
    const { converters } = (await test.platform.call('GET', path, { token })).body
    return converters.map(({ platform }: { platform: string }) => platform)
  }
  // The typed stream goes with Hana, who started it. The workspace's goes on, because Ada runs the
  // room by her account.
  expect(await runningWithout(hana, 31_000), 'Ada goes on with the show').toEqual(['youtube'])
  // Gus is still there and a co-host, but he was only made one in the room. That isn't enough to
  // keep the workspace's stream going.
  expect(await runningWithout(ada, 62_000)).toEqual([])
})

it('goes on with a stream whose host has lost the connection, also when a guest leaves meanwhile', async () => {
  const { hana, token, ask } = await hostInRoom()
  const [gus, ida] = [await test.page('Gus').enter(), await test.page('Ida').enter()]
  const { destinations } = (await test.platform.call('GET', '/api/streaming/destinations', { token })).body
  await ask('/agora/streaming/start', { destinationIds: [destinations[0].id] })
  hana.cut()
  await gus.next('meeting-state:participant-connection')
  // Hana now counts as having left, but she neither pressed Leave nor closed her page. She may be
  // back, and the stream to the workspace's channel waits for her.
  await test.moveClock(31_000)
  await gus.next('meeting-state:participant-left')
  // No host is connected when Ida goes. As she never managed the room, her leaving must not set
  // off the clean-up that a host's leaving does.
  ida.tell('meeting-state:leave', { leftOnPurpose: true })
  await gus.next('meeting-state:participant-left')
  const running = await test.platform.call('GET', '/api/agora/streaming/running?channelName=demo', { token })
  expect(running.body.converters).toHaveLength(1)
})

it('ends what a guest streams to their own channel when their connection is lost for good, and no colleague’s', async () => {
  const { hana, token } = await hostInRoom()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  const colleague = await test.platform.signIn('ada@example.com')
  const ada = await test.page('Ada', { token: colleague }).enter()
  // Both stream to a typed address and then lose their connection in the same way. They differ
  // only in their standing: Gus is a guest, Ada belongs to the workspace.
  for (const [page, account, name] of [
    [gus, undefined, 'his'],
    [ada, colleague, 'hers'],
  ] as const) {
    const platforms = [{ name, rtmpUrl: 'rtmps://x.example/live', streamKey: 'k' }]
    const body = { channelName: 'demo', admissionGrant: page.grant, platforms }
    await test.platform.call('POST', '/api/agora/streaming/start', { token: account, body })
    page.cut()
    await hana.next('meeting-state:participant-connection')
  }
  await test.moveClock(31_000)
  await hana.all('meeting-state:participant-left')
  const running = await test.platform.call('GET', '/api/agora/streaming/running?channelName=demo', { token })
  // Both may be back, and in that case only a guest's stream to their own channel ends. Exactly
  // one is left.
  expect(running.body.converters).toMatchObject([{ platform: 'hers' }])
})

it("keeps a room live for as long as the platform's own stream runs", async () => {
  fakeBrowsers()
  const { hana, ask, staysLive } = await hostInRoom()
  await ask('/webinar-broadcast/demo/start')
  // No player has asked for the stream yet. Its start alone must hold the room live against what
  // the page says.
  expect(await staysLive()).toBe(true)
  await ask('/webinar-broadcast/demo/stop')
  // The empty list of ids tells the pages that no outside destination was stopped, only the
  // platform's own stream.
  expect(await hana.next('meeting-state:streams-ended')).toEqual({ converterIds: [], ownStream: true })
  expect(await staysLive()).toBe(false)

  await ask('/webinar-broadcast/demo/start')
  await hana.ask('meeting-state:session-update', { webinarStarted: true })
  expect(await staysLive()).toBe(true)
  await ask('/agora/force-end-meeting/demo', { webinarEnd: true })
  expect(await staysLive(), 'it ends with its webinar').toBe(false)
})

// Both rows expect the same answers: whether the co-host works in one room or in all, the shared
// channels can be used but not changed.
it.each([
  ['of one room', false],
  ['of all rooms', true],
])(
  'uses a stream key only for its own address, and hides the shared channels from a co-host %s',
  async (_, allRooms) => {
    const { call, signIn, records } = test.platform
    const members = records.of(TEAM_MEMBERS)
    members.update(members.find({ email: 'cole@example.com' })!.id, { allRooms })
    const [host, cole] = [await signIn(), await signIn('cole@example.com')]
    const path = '/api/streaming/destinations'
    const rtmpUrl = 'rtmps://live.example/app'
    const add = async (token: string) =>
      (await call('POST', path, { token, body: { rtmpUrl, streamKey: 'hush' } })).body.destination.id
    const change = async (token: string, id: string, body: object) =>
      (await call('PATCH', `${path}/${id}`, { token, body })).status

    const [main, own] = [await add(host), await add(cole)]
    // The workspace may have other destinations already, so the list is only searched for these
    // two.
    expect((await call('GET', path, { token: cole })).body.destinations).toMatchObject(
      expect.arrayContaining([
        expect.objectContaining({ id: main, isReadOnly: true }),
        expect.objectContaining({ id: own, isReadOnly: false }),
      ]),
    )
    // Cole sends a key of his own along with the new address and is refused all the same, because
    // the right to change is checked before the body is read.
    expect(await change(cole, main, { rtmpUrl: 'rtmp://other.example/app', streamKey: 'mine' })).toBe(403)
    expect((await call('DELETE', `${path}/${main}`, { token: cole })).status).toBe(403)
    expect(await change(cole, own, { label: 'Rehearsals' })).toBe(200)

    // The host may change the record, so this refusal is about the key: the stored one must not go
    // to another server. The same address with a new label keeps it, and a new address passes once
    // it brings its own key.
    expect(await change(host, main, { rtmpUrl: 'rtmps://other.example/app' })).toBe(400)
    expect(await change(host, main, { rtmpUrl, label: 'Main' })).toBe(200)
    expect(await change(host, main, { rtmpUrl: 'rtmps://other.example/app', streamKey: 'new' })).toBe(200)
  },
)
