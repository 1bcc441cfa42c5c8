/*
 * Lets real pages meet in a media channel and checks what one gets when another publishes, mutes,
 * changes role, shares a screen or loses the link. A peer's does runs a function with the client
 * and the tracks of that peer, and values from the test go in as its second argument. The outcome
 * is then read on the other side, from pictures, sound, reported events or byte counts.
 * Disturbances are ordered through /local/faults and name the channel of the test, so they must be
 * set after the peers whose calls they disturb have joined.
 */
import { screenShareUidFor } from '../protocol/mediaUids'
import { ANNA, BEN, CARL, PATIENTLY, test } from './support/networkPeers'
import { expect } from './support/test'

test.setTimeout(120_000)

test('three people see and hear each other, and notice who mutes, leaves the air and goes', async ({
  join,
}) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  const carl = await join(CARL, 'audience')
  // Carl is in the audience and sends nothing, so there are pairs in which he watches but none in
  // which he is seen.
  for (const [viewer, seen] of [
    [anna, BEN],
    [ben, ANNA],
    [carl, ANNA],
    [carl, BEN],
  ] as const) {
    await viewer.sees(seen)
    await viewer.hears(seen)
  }
  // The hosts learn nothing of somebody who only listens.
  expect(await anna.knows(CARL)).toBeNull()
  await carl.isTold(`first-frame-decoded ${ANNA}`)

  await anna.does(({ microphone }) => microphone.setMuted(true))
  await ben.isTold(`user-info-updated ${ANNA} mute-audio`)
  expect(await ben.knows(ANNA)).toMatchObject({ hasAudio: false, level: 0 })
  await anna.does(({ microphone }) => microphone.setMuted(false))
  await ben.hears(ANNA)

  await anna.does(({ client, camera }) => client.unpublish(camera))
  await expect(ben.video(ANNA)).toBeHidden()
  // Only the camera was taken off the air; the microphone stays published and must still be heard.
  await ben.hears(ANNA)
  await anna.does(({ client, camera }) => client.publish(camera))
  await ben.sees(ANNA)

  await anna.does(({ client }) => client.leave())
  // The last word is the reason. Quit means a departure by choice; the tests below meet
  // BecomeAudience and ServerTimeOut in its place.
  await ben.isTold(`user-left ${ANNA} Quit`)
})

test('somebody comes from the audience onto the stage and goes back', async ({ join, credentials }) => {
  const anna = await join(ANNA)
  const ben = await join(BEN, 'audience')
  // The order counts: first the token that allows publishing, then the role, then the tracks. A
  // client whose role is audience cannot publish.
  await ben.does(
    async ({ client, microphone, camera }, { token }) => {
      await client.renewToken(token)
      await client.setClientRole('host')
      await client.publish([microphone, camera])
    },
    await credentials(BEN),
  )
  await anna.sees(BEN)
  await anna.hears(BEN)
  await ben.does(({ client }) => client.setClientRole('audience'))
  await anna.isTold(`user-left ${BEN} BecomeAudience`)
  // Giving up the stage ends what Ben sends, not what he receives.
  await ben.sees(ANNA)
})

test('a shared screen is somebody of its own', async ({ join, credentials }) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  const screen = screenShareUidFor(ANNA)
  // The screen gets a client of its own in Anna's page, with its own uid and token, because one
  // client cannot publish a second video track beside the camera.
  await anna.does(
    async ({ engine }, { appId, channel, token, uid }) => {
      const client = engine.createClient({ mode: 'rtc', codec: 'vp8' })
      await client.join(appId, channel, token, uid)
      await client.publish(await engine.createScreenVideoTrack({ encoderConfig: '1080p_1' }))
    },
    await credentials(screen),
  )
  // 1920 is the full width of the 1080p setting, so the screen must arrive unreduced while the
  // camera goes on beside it.
  await expect.poll(() => ben.receivedWidth(screen), PATIENTLY).toBe(1920)
  await ben.sees(ANNA)
})

test('a cut link stops media both ways; both sides recover when it is back in time', async ({
  join,
  mediaChannel: channel,
  platform,
}) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  await ben.sees(ANNA)
  // Three seconds are short enough for Anna to keep her place: Ben is told of a reconnect, and his
  // own connection is not touched.
  await platform.call('POST', '/local/faults', { switch: 'media.cut', channel, uid: ANNA, seconds: 3 })
  await anna.is('RECONNECTING')
  await ben.is('CONNECTED')
  await ben.isTold(`media-reconnect-start ${ANNA}`)
  await anna.is('CONNECTED')
  for (const [viewer, seen] of [
    [anna, BEN],
    [ben, ANNA],
  ] as const) {
    await viewer.sees(seen)
    await viewer.hears(seen)
  }
  // Looked at last, when both sides have recovered, so that it covers the whole cut.
  expect(await ben.events()).not.toContain('user-left')
})

test('whoever stays away is gone for the others, and has to join again', async ({
  join,
  mediaChannel: channel,
  platform,
}) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  await ben.sees(ANNA)
  // Sixty seconds outlast the patience of both sides. Ben is told that Anna has gone, and Anna's
  // client stops trying by itself.
  await platform.call('POST', '/local/faults', { switch: 'media.cut', channel, uid: ANNA, seconds: 60 })
  await anna.is('RECONNECTING')
  await ben.isTold(`user-left ${ANNA} ServerTimeOut`)
  // Reads as the new state, the state before it and the reason.
  await anna.isTold('DISCONNECTED RECONNECTING NETWORK_ERROR')
})

test('a token that is renewed in time is not noticed; one that is not ends the call', async ({
  join,
  credentials,
  mediaChannel: channel,
  platform,
}) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  const { token } = await credentials(ANNA)
  // The handler must be in place before the fault shortens the tokens' life to two seconds. The
  // fresh token is fetched ahead, so that the handler has it at hand when the warning comes.
  await anna.does(
    ({ client }, fresh) => client.on('token-privilege-will-expire', () => void client.renewToken(fresh)),
    token,
  )
  await platform.call('POST', '/local/faults', { switch: 'media.tokenLife', channel, seconds: 2, times: 1 })
  // Ben has no such handler, so he shows what happens without renewal. Anna is checked after his
  // call has ended, which proves that hers outlasted it.
  await ben.is('DISCONNECTED')
  await ben.isTold('token-privilege-did-expire')
  await ben.isTold('TOKEN_EXPIRE')
  await anna.is('CONNECTED')
  await anna.isTold('token-privilege-will-expire')
})

test('the same uid on a second page pushes out the first', async ({ join }) => {
  const first = await join(ANNA)
  const second = await join(ANNA)
  // The newcomer wins. The first page goes from CONNECTED straight to DISCONNECTED, without a try
  // to reconnect in between.
  await first.isTold('DISCONNECTED CONNECTED UID_BANNED')
  await second.is('CONNECTED')
})

test('publishing and devices keep their rules', async ({ join, mediaChannel: channel, platform }) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  await ben.hears(ANNA)
  const outcomes = await anna.does(async ({ client, engine, camera }) => {
    // Turns a refusal into its code, so that one run can collect all outcomes instead of stopping
    // at the first error.
    const codeOf = async (work: Promise<unknown>) =>
      work.then(
        () => 'ok',
        (error: unknown) => (error as { code?: string }).code,
      )
    // A destination node with nothing connected to it gives a valid audio track that carries
    // silence.
    const silence = new AudioContext().createMediaStreamDestination().stream.getAudioTracks()[0]
    if (!silence) throw new Error('No silence.')
    const quiet = engine.createCustomAudioTrack({ mediaStreamTrack: silence })
    // A track that bypasses Web Audio cannot be mixed with others, so it is refused beside the
    // microphone, whereas the silent track is mixed in and accepted.
    const raw = await engine.createMicrophoneAudioTrack({ bypassWebAudio: true })
    const second = await engine.createCameraVideoTrack()
    let ended = 0
    second.on('track-ended', () => (ended += 1))
    // Acts as a device that has gone away: the browser's event must come out as track-ended,
    // counted once.
    second.getMediaStreamTrack().dispatchEvent(new Event('ended'))
    second.close()
    // The entries are evaluated from top to bottom, and the order is part of the test. The silent
    // track is first refused together with a camera, nothing of that call may stay pending, and
    // then the same track goes through alone.
    return {
      again: await codeOf(client.publish(camera)),
      secondCamera: await codeOf(client.publish(await engine.createCameraVideoTrack())),
      rawBesideMicrophone: await codeOf(client.publish(raw)),
      silenceWithCamera: await codeOf(client.publish([quiet, await engine.createCameraVideoTrack()])),
      leftOver: client.pendingLocalTracks?.length,
      silenceBesideMicrophone: await codeOf(client.publish(quiet)),
      closed: await codeOf(client.publish(second)),
      ended,
      published: client.localTracks.length,
    }
  })
  // Three tracks are published at the end: the microphone, the first camera and the silence. The
  // refused ones must not be among them.
  expect(outcomes).toEqual({
    again: 'TRACK_ALREADY_PUBLISHED',
    secondCamera: 'MULTIPLE_VIDEO_TRACKS',
    rawBesideMicrophone: 'MULTIPLE_AUDIO_TRACKS',
    silenceWithCamera: 'MULTIPLE_VIDEO_TRACKS',
    leftOver: 0,
    silenceBesideMicrophone: 'ok',
    closed: 'INVALID_TRACK',
    ended: 1,
    published: 3,
  })
  await ben.hears(ANNA)

  await platform.call('POST', '/local/faults', { switch: 'media.unpublish', channel, never: true })
  const isStillPublished = () =>
    anna.does(async ({ client, camera }) => {
      // Until the fault has arrived, unpublishing works and takes the camera away, so each try
      // first puts it back.
      if (!client.localTracks.includes(camera)) await client.publish(camera)
      // Under the fault unpublish never settles. The timer ends the wait after 300 ms, and a
      // camera that is still listed shows that the fault is at work.
      await Promise.race([client.unpublish(camera), new Promise((resolve) => setTimeout(resolve, 300))])
      return client.localTracks.includes(camera)
    })
  // The page learns about the fault only after a moment.
  await expect.poll(isStillPublished).toBe(true)
})

test('a camera that is switched off lets go of its device, and comes back as a new capture', async ({
  join,
}) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  await ben.sees(ANNA)
  const switchCamera = (isOn: boolean) =>
    anna.does(async ({ camera }, enabled) => {
      // The capture is taken hold of before the switch, as the camera may hold another one
      // afterwards. Its state ended shows that the device was let go.
      const before = camera.getMediaStreamTrack()
      await camera.setEnabled(enabled)
      return before.readyState
    }, isOn)
  expect(await switchCamera(false)).toBe('ended')
  await expect(ben.video(ANNA)).toBeHidden()
  await ben.isTold(`user-info-updated ${ANNA} disable-local-video`)
  await switchCamera(true)
  await ben.sees(ANNA)
})

test('the figures stand still when nothing arrives, though everybody believes that it does', async ({
  join,
  mediaChannel: channel,
  platform,
}) => {
  await join(ANNA)
  const ben = await join(BEN)
  await ben.sees(ANNA)
  const received = () =>
    ben.does(({ client }, uid) => {
      // Before there are figures for a uid, it counts as 0 bytes.
      const sound = client.getRemoteAudioStats()[uid]?.receiveBytes ?? 0
      const picture = client.getRemoteVideoStats()[uid]?.receiveBytes ?? 0
      return { sound, picture }
    }, ANNA)
  /** How much more there is two measurements later. */
  const growth = async () => {
    // The counters only add up, so the difference tells what arrived in between: 40,000 and then
    // 65,000 bytes are a growth of 25,000, and a standstill is 0.
    const before = await received()
    await ben.page.waitForTimeout(2_500)
    const after = await received()
    return { sound: after.sound - before.sound, picture: after.picture - before.picture }
  }
  await expect.poll(async () => (await received()).picture).toBeGreaterThan(0)
  const flowing = await growth()
  // The smaller of the two must be above 0, so sound cannot make up for a missing picture.
  expect(Math.min(flowing.sound, flowing.picture)).toBeGreaterThan(0)

  const held = { switch: 'media.holdBack', channel, uid: ANNA }
  await platform.call('POST', '/local/faults', [
    { ...held, media: 'audio' },
    { ...held, media: 'video' },
  ])
  // The first span may still contain the moment at which the flow stopped, so it is measured again
  // until a whole span brings nothing.
  await expect.poll(growth).toEqual({ sound: 0, picture: 0 })
  // Anna still counts as sending both, so her announced state does not give the standstill away;
  // the byte counts do.
  expect(await ben.knows(ANNA)).toMatchObject({ hasAudio: true, hasVideo: true })
  await platform.call('DELETE', '/local/faults')
  await ben.hears(ANNA)
  await ben.sees(ANNA)
})

test('what the network and its services say reaches the page', async ({
  join,
  mediaChannel: channel,
  platform,
}) => {
  const anna = await join(ANNA)
  // Ben has not joined this channel. The fallback merely names his uid, and Anna's page must pass
  // the news on all the same.
  await platform.call('POST', '/local/faults', [
    { switch: 'media.message', channel, uid: 999_001, text: 'Good morning' },
    { switch: 'media.exception', channel, uid: ANNA, code: 1001 },
    { switch: 'media.fallback', channel, uid: ANNA, of: BEN, change: 'fallback' },
  ])
  for (const news of [
    'stream-message 999001 Good morning',
    `exception ${ANNA}`,
    `stream-fallback ${BEN} fallback`,
  ])
    await anna.isTold(news)
})

test('of unpublishing and publishing without a wait, the last one counts', async ({ join }) => {
  const anna = await join(ANNA)
  const ben = await join(BEN)
  await ben.sees(ANNA)
  const isPublishedAfter = (calls: ('publish' | 'unpublish')[]) =>
    anna.does(async ({ client, camera }, names) => {
      // All calls start in the order of the names, none waiting for the one before. With unpublish
      // and publish the camera ends up on the air; a further unpublish takes it off, and Ben's
      // page must agree both times.
      await Promise.all(names.map((name) => client[name](camera)))
      return client.localTracks.includes(camera)
    }, calls)
  expect(await isPublishedAfter(['unpublish', 'publish'])).toBe(true)
  await ben.sees(ANNA)
  expect(await isPublishedAfter(['unpublish', 'publish', 'unpublish'])).toBe(false)
  await expect(ben.video(ANNA)).toBeHidden()
})
