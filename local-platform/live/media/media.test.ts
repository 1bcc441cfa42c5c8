/*
 * Exercises the media signalling over real sockets against one platform that all the tests share.
 * Each client records what the server tells it, and a test compares those records with the answers
 * to its requests. News on a client's own socket arrives before an answer that was sent after it,
 * while news to another client mostly has to be polled for. Tests move the platform's clock
 * instead of waiting. They also meet in the same channel, so a clock, fault or seat left over from
 * one test could change the next.
 */
import { io, type Socket } from 'socket.io-client'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import {
  type ChannelMember,
  type JoinRequest,
  MEDIA_NAMESPACE,
  type MediaNews,
  type MediaRequests,
  type Wish,
} from '@protocol/mediaSignaling'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'

let platform: TestPlatform
/**
 * Each Line adds itself here, so its socket is closed even when its test fails halfway.
 */
const lines: Line[] = []
beforeAll(async () => {
  platform = await startTestPlatform()
})
beforeEach(() => platform.call('DELETE', '/local/faults'))
afterEach(async () => {
  for (const line of lines.splice(0)) line.socket.disconnect()
  // The clock belongs to the shared platform, so the next test would otherwise start as far ahead
  // as this one went.
  await platform.call('POST', '/local/clock', { body: { aheadMs: 0 } })
})
afterAll(() => platform.stop())

const SILENT = { audio: 'off', video: 'off', hasLowStream: false } as const
const LOUD = { audio: 'on', video: 'on', hasLowStream: true } as const

/** One client as a page has it, and what it was told. */
class Line {
  readonly socket: Socket<MediaNews, MediaRequests>
  readonly members = new Map<string, ChannelMember>()
  /**
   * Holds only the reasons, in order of arrival. Nothing is taken out of members when somebody
   * leaves, so that map keeps the last known state of those who are gone.
   */
  readonly left: string[] = []
  readonly wanted = new Map<string, Wish | null>()
  /**
   * Mixes three kinds of news in order of arrival: reasons for being put out, token states, and
   * messages as pairs of uid and text.
   */
  readonly news: unknown[] = []

  constructor() {
    // Each Line needs a connection of its own, because the tests break them one by one.
    // Reconnection stays on and is quick, which the test of the cut relies on.
    this.socket = io(platform.origin + MEDIA_NAMESPACE, {
      forceNew: true,
      transports: ['websocket'],
      reconnectionDelay: 50,
    })
    this.socket.on('member', (member) => this.members.set(String(member.uid), member))
    this.socket.on('left', (_, reason) => this.left.push(reason))
    this.socket.on('wanted', (by, wish) => this.wanted.set(by, wish))
    this.socket.on('put-out', (reason) => this.news.push(reason))
    this.socket.on('token', (state) => this.news.push(state))
    this.socket.on('stream-message', (uid, message) => this.news.push([uid, Buffer.from(message).toString()]))
    lines.push(this)
  }

  /**
   * The defaults describe a silent host, and whatever is in `more` overrides them. The token is
   * taken out first, so that one is fetched only when the caller brings none. A refusal is
   * returned, not thrown.
   */
  async join(uid: number, { token, ...more }: Partial<JoinRequest> = {}) {
    const answer = await this.socket.emitWithAck('join', {
      appId: 'halvo-local-media',
      channel: 'room',
      token: token ?? (await tokenFor(uid)),
      uid,
      mode: 'live',
      role: 'host',
      ...SILENT,
      ...more,
    })
    // Those who were there before come only with this answer; later changes come as 'member'
    // events.
    if (answer.ok) for (const member of answer.members) this.members.set(String(member.uid), member)
    return answer
  }
}

async function tokenFor(uid: number, role = 'host', channel = 'room'): Promise<string> {
  const { body } = await platform.call('POST', '/local/media-token', { body: { channel, uid, role } })
  return body.token
}

const fault = (body: object) => platform.call('POST', '/local/faults', { body })
const codeOf = (answer: object) => ('code' in answer ? answer.code : 'ok')

describe('the door', () => {
  // The last column holds functions because the table is built before beforeAll has started the
  // platform that issues the tokens.
  test.each<[string, string, () => Promise<Partial<JoinRequest>>]>([
    ['a token for another uid', 'INVALID_TOKEN', async () => ({ token: await tokenFor(2) })],
    ['a token for another channel', 'INVALID_TOKEN', async () => ({ channel: 'other' })],
    ['a token for another app', 'INVALID_TOKEN', async () => ({ appId: 'x' })],
    ['no token', 'INVALID_TOKEN', async () => ({ token: 'x.y' })],
    ['its own token', 'ok', async () => ({})],
  ])('%s: %s', async (_, code, more) => {
    expect(codeOf(await new Line().join(1, await more()))).toBe(code)
  })

  test('warns before a token ends, tells when it has ended, and then disconnects the client', async () => {
    const line = new Line()
    const token = await tokenFor(1)
    await line.join(1, { token })
    const ahead = (minutes: number) =>
      platform.call('POST', '/local/clock', { body: { aheadMs: minutes * 60_000 } })
    await ahead(59.6)
    await expect.poll(() => line.news).toEqual(['will-expire'])
    // A renewal is checked against the uid that the client joined with, so a good token for uid 2
    // is refused and the old one stays in force.
    expect(await line.socket.emitWithAck('renew-token', { token: await tokenFor(2) })).toMatchObject({
      code: 'INVALID_TOKEN',
    })
    expect(await line.socket.emitWithAck('renew-token', { token: await tokenFor(1) })).toEqual({ ok: true })
    await ahead(61)
    // The expired token is refused before the server looks for a holder of uid 1, so this attempt
    // does not push out the line that is still seated.
    expect(codeOf(await new Line().join(1, { token }))).toBe('TOKEN_EXPIRE')
    expect(line.news).toEqual(['will-expire'])
    await ahead(125)
    // A set, because the renewed token may give its own warning, and the repetition does not
    // matter here.
    await expect
      .poll(() => new Set(line.news))
      .toEqual(new Set(['will-expire', 'did-expire', 'TOKEN_EXPIRE']))
  })
})

describe('a channel', () => {
  test('tells who is there, what they send, and who wants it', async () => {
    const [anna, ben] = [new Line(), new Line()]
    const annaIn = await anna.join(1, LOUD)
    const benIn = await ben.join(2)
    if (!annaIn.ok || !benIn.ok) throw new Error('Nobody got in.')
    expect(benIn.members).toEqual([{ ...LOUD, stay: annaIn.stay, uid: 1, isLost: false }])

    const wish = { audio: true, video: 'low' } as const
    await ben.socket.emitWithAck('receive', { from: annaIn.stay, wish })
    await expect.poll(() => anna.wanted.get(benIn.stay)).toEqual(wish)
    await anna.socket.emitWithAck('send', { ...LOUD, audio: 'muted' })
    expect(ben.members.get('1')?.audio).toBe('muted')
    // No polling is needed: muting cuts Ben's wish down to what is still sent, and Anna is told so
    // before her own request is answered.
    expect(anna.wanted.get(benIn.stay)).toEqual({ audio: false, video: 'low' })
    // Ben had not heard of the mute when he changed his mind about the picture.
    for (const video of ['high', 'off'] as const) {
      await ben.socket.emitWithAck('receive', { from: annaIn.stay, wish: { audio: true, video } })
      await expect.poll(() => anna.wanted.get(benIn.stay)).toEqual({ audio: false, video })
    }
    await ben.socket.emitWithAck('leave')
    // Null means that the wish has ended, unlike undefined for a wish never heard of. 'left' is
    // sent to Anna before this, so the next line can check it at once.
    await expect.poll(() => anna.wanted.get(benIn.stay)).toBeNull()
    expect(anna.left).toEqual(['Quit'])
  })

  test('passes on what two clients need to connect, but no flood of it', async () => {
    const [anna, ben] = [new Line(), new Line()]
    const annaIn = await anna.join(1, LOUD)
    await ben.join(2)
    const from = annaIn.ok ? annaIn.stay : ''
    await ben.socket.emitWithAck('receive', { from, wish: { audio: true, video: 'off' } })
    const heard: unknown[] = []
    anna.socket.on('handshake', (_, step) => heard.push(step?.link))
    // Steps without a link are dropped before they are counted, so these three use up nothing of
    // the limits tested below.
    for (const step of [null, {}, { link: null, candidate: null }])
      ben.socket.emit('handshake', from, step as never)
    const describe = (link: string, sdp: string) =>
      ben.socket.emit('handshake', from, { link, description: { type: 'offer', sdp } })
    const offer = (link: string, length = 0) => describe(link, 'x'.repeat(length))
    const name = (link: string, length = 1) =>
      ben.socket.emit('handshake', from, { link, candidate: { candidate: 'x'.repeat(length) } })
    // Browsers freeze while they read a long description.
    offer('endless', 50_000)
    const lines = ['m=video 9 UDP/TLS/RTP/SAVPF 96', 'a=rtcp-fb:* x', 'a=x']
    // Each of the three texts exceeds the 500 lines allowed, and the first two also exceed the
    // limit for their kind of line. Such a description is refused before it is counted.
    for (const line of lines) describe('laborious', `v=0\r\n${`${line}\r\n`.repeat(550)}`)
    // An offer of 20,000 characters counts as 1 + floor(20000 / 10000) = 3, one of 8,000 as 1. If
    // the first ten get through, they use 5 * 3 + 5 * 1 = 20.
    for (let count = 0; count < 30; count += 1) offer('offer', count < 5 ? 20_000 : 8_000)
    name('huge', 5_000)
    for (let count = 0; count < 600; count += 1) name('address')
    const isKept = (link: unknown) => heard.filter((one) => one === link).length
    // The server handles one socket's messages in order, so this answer shows that it has dealt
    // with the whole flood.
    await ben.socket.emitWithAck('send', SILENT)
    // The huge candidate was counted before its size was checked, so it used one place: 399 + 1 =
    // 400. It and the offers were sent earlier, so any that passed have arrived by now.
    await expect.poll(() => isKept('address')).toBe(399)
    const kept = ['endless', 'laborious', 'offer', 'huge', undefined, null].map(isKept)
    expect(kept).toEqual([0, 0, 10, 0, 0, 0])
    for (const { socket } of [anna, ben]) await socket.emitWithAck('leave')
  })

  test('no crowd fills the connection of somebody whom it seems to call, and others still get through', async () => {
    const [anna, ...crowd] = Array.from({ length: 6 }, () => new Line())
    const annaIn = await anna!.join(1, LOUD)
    const to = annaIn.ok ? annaIn.stay : ''
    const heard: unknown[] = []
    anna!.socket.on('handshake', (_, { link }) => heard.push(link))
    for (const [index, line] of crowd.entries()) {
      await line.join(index + 2)
      await line.socket.emitWithAck('receive', { from: to, wish: { audio: true, video: 'off' } })
      const isLast = index === crowd.length - 1
      const candidate = { candidate: 'x'.repeat(isLast ? 100 : 1_900) }
      // 390 stays below what one pair may send, as the test above shows. What has to stop the four
      // flooders is therefore the limit on all that Anna receives, not the limit for each pair.
      for (let count = 0; count < (isLast ? 10 : 390); count += 1)
        line.socket.emit('handshake', to, { link: isLast ? 'honest' : 'flood', candidate })
      await line.socket.emitWithAck('send', SILENT)
    }
    // The honest client sends last, so once its ten have arrived, every flood message that was let
    // through has arrived too. Without a limit there would be 4 * 390 + 10 = 1,570.
    await expect.poll(() => heard.filter((link) => link === 'honest')).toHaveLength(10)
    expect(heard.length).toBeLessThan(1_200)
    for (const { socket } of [anna!, ...crowd]) await socket.emitWithAck('leave')
  })

  test('no crowd stops the pages of others by beginning to send all the time, and others still can', async () => {
    const [anna, ben, ...crowd] = Array.from({ length: 9 }, () => new Line())
    for (const [index, line] of [anna!, ben!, ...crowd].entries()) await line.join(index + 1)
    let begun = 0
    anna!.socket.on('member', ({ audio }) => (begun += audio === 'on' ? 1 : 0))
    // Even rounds begin and odd rounds stop, so seven clients try to begin 7 * 50 = 350 times.
    for (let count = 0; count < 100; count += 1)
      await Promise.all(crowd.map(({ socket }) => socket.emitWithAck('send', count % 2 ? SILENT : LOUD)))
    expect(await ben!.socket.emitWithAck('send', LOUD)).toEqual({ ok: true })
    // Ben begins after the crowd has finished, so once Anna knows of him the count is final. It
    // includes his own beginning.
    await expect.poll(() => anna!.members.get('2')?.audio).toBe('on')
    expect(begun).toBeGreaterThan(200)
    expect(begun).toBeLessThan(270)
    // Leaving frees the seats at once, whereas a mere disconnect keeps them for ten seconds. The
    // next test expects its host to see nobody.
    for (const { socket } of [anna!, ben!, ...crowd]) await socket.emitWithAck('leave')
  })

  test('the audience is invisible, sends nothing, and goes on stage with a token for it', async () => {
    const [host, viewer] = [new Line(), new Line()]
    await host.join(1)
    await viewer.join(2, { role: 'audience', token: await tokenFor(2, 'audience') })
    expect(host.members.size).toBe(0)
    await viewer.socket.emitWithAck('set-role', { role: 'host' })
    // Changing the role is accepted but is not enough: the rights from the audience token still
    // keep this client off the stage until it renews with a host's token.
    expect(codeOf(await viewer.socket.emitWithAck('send', LOUD))).toBe('INVALID_OPERATION')
    await viewer.socket.emitWithAck('renew-token', { token: await tokenFor(2) })
    expect(codeOf(await viewer.socket.emitWithAck('send', LOUD))).toBe('ok')
    expect(host.members.get('2')?.video).toBe('on')
    await viewer.socket.emitWithAck('set-role', { role: 'audience' })
    await expect.poll(() => host.left).toEqual(['BecomeAudience'])
  })

  test('the second of two equal uids pushes out the first, which cannot push back', async () => {
    const [first, second] = [new Line(), new Line()]
    const seat = await first.join(1)
    await second.join(1)
    await expect.poll(() => first.news).toEqual(['UID_BANNED'])
    // Giving the former stay marks this as a return. The uid now belongs to another stay, so the
    // server refuses instead of pushing out the second client.
    expect(codeOf(await first.join(1, { stay: seat.ok ? seat.stay : '' }))).toBe('UID_BANNED')
    expect(second.news).toEqual([])
  })

  test('a client that is back before its old connection was missed gets its media again', async () => {
    const [anna, ben] = [new Line(), new Line()]
    const annaIn = await anna.join(1, LOUD)
    const benIn = await ben.join(2, LOUD)
    if (!annaIn.ok || !benIn.ok) throw new Error('Nobody got in.')
    const wants: (Wish | null)[] = []
    ben.socket.on('wanted', (_, wish) => wants.push(wish))
    const wish = { audio: true, video: 'off' } as const
    await anna.socket.emitWithAck('receive', { from: benIn.stay, wish })
    const { stay } = annaIn
    expect(await new Line().join(1, { ...LOUD, stay })).toMatchObject({ ok: true, stay })
    // The null comes from ending the old connection, which the server still took for alive. The
    // wish itself was kept, so it is sent again once the new connection has joined.
    await expect.poll(() => wants).toEqual([wish, null, wish])
    expect(ben.left).toEqual([])
  })

  test('a lost client keeps its seat for a while', async () => {
    const [anna, ben] = [new Line(), new Line()]
    const seat = await anna.join(1, LOUD)
    await ben.join(2)
    anna.socket.disconnect()
    await expect.poll(() => ben.members.get('1')?.isLost).toBe(true)
    // After a deliberate disconnect the socket does not reconnect by itself. The join below waits
    // in its buffer until the connection stands.
    anna.socket.connect()
    const back = await anna.join(1, { ...LOUD, stay: seat.ok ? seat.stay : '' })
    expect(back).toMatchObject({ ok: true, stay: seat.ok && seat.stay })
    await expect.poll(() => ben.members.get('1')?.isLost).toBe(false)

    anna.socket.disconnect()
    await expect.poll(() => ben.members.get('1')?.isLost).toBe(true)
    expect(ben.left).toEqual([])
    // Just past the ten seconds for which a seat is kept. The timer of the first loss was
    // cancelled by the return, so only the second one can strike.
    await platform.call('POST', '/local/clock', { body: { aheadMs: 11_000 } })
    await expect.poll(() => ben.left).toEqual(['ServerTimeOut'])
  })
})

describe('faults on demand', () => {
  test('reach the clients that they name', async () => {
    const [anna, ben] = [new Line(), new Line()]
    const annaIn = await anna.join(1, LOUD)
    const benIn = await ben.join(2)
    if (!annaIn.ok || !benIn.ok) throw new Error('Nobody got in.')
    await ben.socket.emitWithAck('receive', { from: annaIn.stay, wish: { audio: true, video: 'high' } })

    await fault({ switch: 'media.holdBack', media: 'video', uid: 1 })
    // Only what Anna is told to deliver changes. Ben's wish stays as it was, which is why 'high'
    // comes back once the faults are deleted.
    await expect.poll(() => anna.wanted.get(benIn.stay)).toEqual({ audio: true, video: 'off' })
    expect(ben.members.get('1')?.video).toBe('on')
    await platform.call('DELETE', '/local/faults')
    await expect.poll(() => anna.wanted.get(benIn.stay)).toEqual({ audio: true, video: 'high' })

    await fault({ switch: 'media.message', channel: 'room', uid: 999_001, text: 'hello' })
    await expect.poll(() => ben.news).toEqual([[999_001, 'hello']])
    await fault({ switch: 'media.putOut', uid: 2 })
    await expect.poll(() => ben.news.at(-1)).toBe('UID_BANNED')
    expect(anna.news).toEqual([[999_001, 'hello']])
  })

  test('a cut lasts as long as it was asked for', async () => {
    const anna = new Line()
    await anna.join(1)
    let cuts = 0
    anna.socket.on('disconnect', () => (cuts += 1))
    await fault({ switch: 'media.cut', uid: 1, seconds: 60 })
    await expect.poll(() => cuts).toBe(1)
    await expect.poll(() => anna.socket.connected).toBe(true)
    // Not awaited, because during the cut the server closes the connection without answering the
    // join. The catch keeps a rejection from failing the run.
    anna.join(1).catch(() => undefined)
    await expect.poll(() => cuts).toBe(2)
    await platform.call('POST', '/local/clock', { body: { aheadMs: 61_000 } })
    await expect.poll(() => anna.socket.connected).toBe(true)
    expect(codeOf(await anna.join(1))).toBe('ok')
  })

  test('pages ask for theirs, and each strikes as often as it was meant to', async () => {
    await fault([
      { switch: 'media.subscribe', uid: 1, code: 'TIMEOUT', times: 1 },
      { switch: 'media.effect', effect: 'background', problem: 'no-frames' },
    ])
    const ask = async (question: object) =>
      (await platform.call('POST', '/api/media/faults', { body: question })).body.fault
    // A question from another uid gets nothing and does not use up the single strike meant for uid
    // 1.
    expect(await ask({ on: 'subscribe', uid: 2 })).toBeNull()
    expect(await ask({ on: 'subscribe', uid: 1 })).toMatchObject({ code: 'TIMEOUT' })
    expect(await ask({ on: 'subscribe', uid: 1 })).toBeNull()
    expect(await ask({ on: 'effect', effect: 'background', moment: 'load' })).toBeNull()
    // This problem belongs to a running effect, so the question about loading gets null and this
    // one gets the fault.
    expect(await ask({ on: 'effect', effect: 'background', moment: 'run' })).toMatchObject({
      problem: 'no-frames',
    })
  })
})
