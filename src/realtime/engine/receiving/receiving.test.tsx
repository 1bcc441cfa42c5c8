/*
 * Runs a whole engine session against a simulated network and checks what the page ends up with:
 * tiles, sounds, subscriptions and the highlighted speaker. Each test drives one session by
 * changing what the room says (`isTold`), who arrives or drops out (`meets`, `loses`) and how much
 * time passes (`waits`), then reads the tiles or the recorded client calls. Steps build on the
 * state that earlier ones left, so their order matters. The waits are measured against the
 * engine's own timers, so a changed timing constant can call for a changed wait here.
 */
import { expect, it } from 'vitest'
import { screenShareUidFor, toCompanionUid } from '@protocol/mediaUids'
import { subscriptionDiagnostics } from '../subscriptions/diagnostics'
import { sharedPlacesOf } from '../subscriptions/translationVoices'
import { OWN_UID, startTestSession } from '../testing/startTestSession'

const BEN = 1_000_002
const CARL = 1_000_003
const people = (count: number) => Array.from({ length: count }, (_, index) => 2_000_000 + index)

it('shows somebody from the moment the room expects them until it no longer does', async () => {
  const participants = { [BEN]: { participantId: 'ben', displayName: 'Ben' } }
  const anna = startTestSession({ participants, presenceByUid: { [BEN]: {} } })
  await anna.waits()
  expect(anna.tile(BEN)).toMatchObject({ name: 'Ben', isConnecting: true, isMuted: true })
  await anna.meets([BEN, CARL])
  expect(anna.tile(BEN)).toMatchObject({ isConnecting: false, isMuted: false, isCameraOn: true })
  expect(anna.tile(CARL)?.name).toBe(`Participant ${CARL}`)

  const before = anna.session()
  // The copy has equal content but a new identity. Neither it nor a volume report may produce a
  // new session object, or everything that reads the session would update for nothing.
  await anna.isTold({ participants: { ...participants } })
  anna.client().events.tell('volume-indicator', [
    { uid: BEN, level: 40 },
    { uid: 77, level: 90 },
  ])
  await anna.waits(6_000)
  expect(anna.session()).toBe(before)
  // Uid 77 was neither announced nor met, so its level is dropped although it is the louder one.
  expect([...before.speakerLevels.get()]).toEqual([[String(BEN), 40]])

  await anna.loses(BEN)
  expect(anna.tile(BEN)).toMatchObject({ isReconnecting: true, videoTrack: null })
  // Losing the media connection alone keeps the tile, marked as reconnecting. It goes once the
  // room's presence no longer lists Ben.
  await anna.isTold({ presenceByUid: {} })
  expect(anna.tile(BEN)).toBeUndefined()
})

it('shows nobody whom the room does not name until something arrives from them', async () => {
  const anna = startTestSession()
  // With subscribing broken, both people are in the channel but no media of theirs can arrive.
  // That separates being named by the room, which gives Ben a tile at once, from being known by
  // media alone, which has to wait for the first track.
  anna.network.faults.subscribe = new Error('The page of this user does not answer.')
  await anna.meets([BEN, CARL])
  expect([anna.tile(BEN), anna.tile(CARL)]).toEqual([undefined, undefined])
  await anna.isTold({ participants: { [BEN]: { participantId: 'ben', displayName: 'Ben' } } })
  expect([anna.tile(BEN)?.name, anna.tile(CARL)]).toEqual(['Ben', undefined])
  anna.network.faults.subscribe = undefined
  // The failed subscriptions must be tried again without a new event from the channel; clearing
  // the fault and letting time pass has to be enough.
  await anna.waits(2_000)
  expect(anna.sees()).toEqual([BEN, CARL])
})

it('names the role of the own tile as the others see it, so that all stages pick the same host', async () => {
  const cohost = { role: 'admin' }
  const anna = startTestSession({ participants: { [OWN_UID]: cohost, [BEN]: cohost } })
  await anna.meets([BEN])
  expect([anna.tile(OWN_UID), anna.tile(BEN)]).toMatchObject([cohost, cohost])
  await anna.isTold({ participants: { [OWN_UID]: { role: 'viewer' }, [BEN]: cohost } })
  expect(anna.tile(OWN_UID)?.role).toBe('viewer')
})

it('gives a companion’s sound to its person, and a screen a tile only with a picture', async () => {
  const anna = startTestSession()
  const screen = screenShareUidFor(BEN)
  await anna.meets([BEN], { audio: false })
  // All three arrive with sound alone, and none may add a tile: the count stays at 2. The
  // companion's sound is heard as Ben's, while the screen's is listed apart with Ben as its owner.
  await anna.meets([toCompanionUid(BEN) ?? 0, screen, 991_000_001], { video: false })
  expect(anna.session().participants).toHaveLength(2)
  expect(anna.hears()).toEqual([BEN])
  expect(anna.session().remoteAuxAudio).toMatchObject([{ uid: String(screen), ownerUid: String(BEN) }])
  await anna.meets([screen])
  expect(anna.tile(screen)).toMatchObject({ id: `screen-${screen}`, name: 'Shared screen' })
  await anna.isTold({ participants: { [BEN]: { micMuted: true } } })
  expect(anna.tile(BEN)).toMatchObject({ isMuted: true, audioTrack: null })
})

it('keeps the green room, with its screens, from everybody but hosts and those who are in it', async () => {
  const participants = { [BEN]: { participantId: 'ben' }, 1_000_001: { participantId: 'anna' } }
  const anna = startTestSession({ participants })
  const screen = screenShareUidFor(BEN)
  await anna.meets([BEN, CARL, screen])
  await anna.isTold({ greenRoomParticipants: ['ben'] })
  // Looks at the tracks on the client itself, not at the tiles: media from the green room must not
  // be received at all, rather than received and hidden.
  const received = anna.client().remoteUsers.filter((user) => user.audioTrack ?? user.videoTrack)
  expect([received.map(({ uid }) => uid), anna.tile(BEN), anna.session().remoteAuxAudio]).toEqual([
    [CARL],
    undefined,
    [],
  ])

  await anna.isTold({ runsRoom: true })
  expect(anna.sees()).toEqual([BEN, CARL, screen])
  // Anna is now on the list herself. `findHiddenUids` hides nobody from a page whose own uid is
  // backstage, so Ben is heard again even though she no longer runs the room.
  await anna.isTold({ runsRoom: false, greenRoomParticipants: ['ben', 'anna'] })
  expect(anna.hears()).toContain(BEN)
})

it('follows the gallery’s page with pictures, keeps all sound, and asks for the small stream of small tiles', async () => {
  const anna = startTestSession()
  const all = people(40)
  const show = (uids: number[]) =>
    anna.session().setDesiredVideoUids(uids, { highUids: uids.slice(0, 1), totalCameraParticipants: 40 })
  show(all.slice(0, 9))
  await anna.meets(all)
  expect([anna.sees(), anna.hears()]).toEqual([all.slice(0, 9), all])
  // Joins the last argument of each call. The first of the nine shown uids is in `highUids` and
  // gets 0; the other eight get 1, the small stream.
  expect(
    anna
      .calls('setRemoteVideoStreamType')
      .map((call) => call.at(-1))
      .join(''),
  ).toBe('011111111')

  show(all.slice(9, 18))
  // Turning the page swaps the nine pictures, while the sound of all 40 people must stay
  // subscribed throughout.
  await anna.waits(16_000)
  expect([anna.sees(), anna.hears()]).toEqual([all.slice(9, 18), all])
})

it('comes to rest in a full room with translation voices', async () => {
  const anna = startTestSession()
  await anna.waits()
  for (const voice of ['1', '2', '3', '4', '5'])
    sharedPlacesOf(anna.client().asMediaClient()).translationSubscriptions.add(voice)
  anna.session().setDesiredVideoUids([])
  // 44 people send sound while five translation voices are subscribed too, and 40 of the people
  // end up heard. The four left over must not cause endless attempts, which is why the number of
  // calls and the diagnostics' timestamp have to stand still over the last 4 seconds.
  await anna.meets(people(44), { video: false })
  await anna.waits(4_600)
  const { length } = anna.network.calls
  const { updatedAt } = subscriptionDiagnostics.get()
  await anna.waits(4_000)
  expect([anna.hears().length, anna.network.calls.length]).toEqual([40, length])
  expect(subscriptionDiagnostics.get().updatedAt).toBe(updatedAt)
})

it('highlights who speaks, without flicker', async () => {
  const anna = startTestSession()
  await anna.meets([BEN, CARL])
  const speakers = async (ben: number, carl: number, ms: number) => {
    for (const { uid, audioTrack } of anna.client().remoteUsers)
      if (audioTrack) audioTrack.level = uid === BEN ? ben : carl
    await anna.waits(ms)
    return Number(anna.session().activeSpeakerId)
  }
  // The steps share one session, so each starts from the speaker the last one left. Carl's lead of
  // 0.3 is too short-lived at 300 ms, and a lead of 0.05 is too small even after 3 seconds; 0.3
  // held for 1,200 ms wins. Silence keeps Carl after 2 seconds and releases him by 5. Nobody reads
  // as 0, because `Number(null)` is 0.
  expect(await speakers(0.4, 0, 2_100)).toBe(BEN)
  expect(await speakers(0.4, 0.7, 300)).toBe(BEN)
  expect(await speakers(0.4, 0.45, 3_000)).toBe(BEN)
  expect(await speakers(0.4, 0.7, 1_200)).toBe(CARL)
  expect(await speakers(0, 0, 2_000)).toBe(CARL)
  expect(await speakers(0, 0, 3_000)).toBe(0)
})

it('subscribes a frozen picture again, marks it while it stays away, and blames nobody when all are frozen', async () => {
  const anna = startTestSession()
  await anna.meets([BEN, CARL])
  anna.network.frozen = new Set([`${BEN} video`, `${CARL} video`])
  // With every picture frozen the cause is more likely on this side, so no subscription is
  // touched, however long it lasts.
  await anna.waits(30_000)
  expect(anna.calls('unsubscribe')).toEqual([])

  // Carl's picture moves again, which leaves Ben's as the odd one out. It is subscribed again
  // twice, and the tile is marked because that did not help.
  anna.network.frozen.delete(`${CARL} video`)
  await anna.waits(22_000)
  expect(anna.calls('unsubscribe')).toEqual([`unsubscribe ${BEN} video`, `unsubscribe ${BEN} video`])
  expect(anna.tile(BEN)?.isVideoNotArriving).toBe(true)
  anna.network.frozen.clear()
  await anna.waits(2_000)
  expect([anna.tile(BEN)?.isVideoNotArriving, anna.sees()]).toEqual([false, [BEN, CARL]])
})

// Each row gives the voices that stall and the uids whose sound is subscribed again over two
// minutes. When both stall, Ben alone is tried, so that a fault common to all does not interrupt
// every voice.
it.each([
  ['one voice stalls: twice, then a pause', [BEN], [BEN, BEN]],
  ['all voices stall: one probe', [BEN, CARL], [BEN]],
])('subscribes sound again when %s', async (_case, stalled, repaired) => {
  const anna = startTestSession()
  await anna.meets([BEN, CARL])
  anna.network.frozen = new Set(stalled.map((uid) => `${uid} audio`))
  await anna.waits(120_000)
  expect(anna.calls('unsubscribe')).toEqual(repaired.map((uid) => `unsubscribe ${uid} audio`))
  expect(anna.hears()).toEqual([BEN, CARL])
})
