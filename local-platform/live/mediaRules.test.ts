import { type ChannelMember, MEDIA_NAMESPACE } from '@protocol/mediaSignalling'
import { screenShareUidFor } from '@protocol/mediaUids'
import { io, type Socket } from 'socket.io-client'
import { afterEach, expect, it } from 'vitest'
import { startLiveTest } from './startLiveTest'
import type { TestPage } from './TestPage'

const test = startLiveTest()
const lines: Socket[] = []
afterEach(() => lines.splice(0).forEach((line) => line.disconnect()))

/** Joins the room's media as a page does, with the token of the door, and watches what the others send. */
async function openMedia(page: TestPage, uid = page.uid) {
  await page.askDoor()
  const renewal = { channelName: page.room, uid, admissionGrant: page.grant }
  const { body } = await test.platform.call('POST', '/api/agora/rtc-token/renew', { body: renewal })
  const { token, appId, mediaChannel } = body
  const line = io(test.platform.origin + MEDIA_NAMESPACE, { forceNew: true, transports: ['websocket'] })
  lines.push(line)
  const heard = new Map<string, string>()
  let isPutOut = false
  const note = ({ uid: sender, audio }: ChannelMember) => heard.set(String(sender), audio)
  line.on('member', note)
  line.on('put-out', () => {
    isPutOut = true
  })
  const sent = { audio: 'on', video: 'on', hasLowStream: false }
  const place = { appId, channel: mediaChannel, token, uid, mode: 'live', role: 'host' }
  const { members } = await line.emitWithAck('join', { ...place, ...sent })
  members.forEach(note)
  return { hears: (other: TestPage) => heard.get(String(other.uid)), isPutOut: () => isPutOut }
}

it('keeps backstage people from the ears of the others, and removed ones out of the media', async () => {
  const hana = await test.host().enter()
  const [gus, nia] = [await test.page('Gus').enter(), await test.page('Nia').enter()]
  const gusMedia = await openMedia(gus)
  const [atHost, atNia] = [await openMedia(hana), await openMedia(nia)]
  expect([atHost.hears(gus), atNia.hears(gus)]).toEqual(['on', 'on'])

  const backstage = (inGreenRoom: boolean) =>
    hana.ask('meeting-state:green-room', { participantId: gus.participantId, inGreenRoom })
  await backstage(true)
  await expect.poll(() => [atHost.hears(gus), atNia.hears(gus)]).toEqual(['on', 'off'])
  await backstage(false)
  await expect.poll(() => atNia.hears(gus)).toBe('on')

  const gusShare = await openMedia(gus, screenShareUidFor(gus.uid))
  await hana.ask('meeting-state:kick', { participantId: gus.participantId })
  await expect.poll(() => [gusMedia, gusShare].map((media) => media.isPutOut())).toEqual([true, true])
})

it('lets a co-host be heard in a webinar from the first token on', async () => {
  await test.host({ room: 'show' }).enter()
  const ada = test.page('Ada', { room: 'show', token: await test.platform.signIn('ada@example.com') })
  expect((await ada.askDoor()).body).toMatchObject({ rtcRole: 'publisher' })
})
