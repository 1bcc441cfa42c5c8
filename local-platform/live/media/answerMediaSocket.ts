import { randomUUID } from 'node:crypto'
import { isRecord, recordOf, textOf } from '@protocol/fields'
import type {
  JoinedChannel,
  JoinRequest,
  MediaAnswer,
  MediaRefusal,
  MediaRequests,
  SentMedia,
  Wish,
} from '@protocol/mediaSignaling'
import { isSameUid, normalizeRtcUid } from '@protocol/mediaUids'
import { findExcess } from '../../ground/findExcess'
import { GuestTraffic } from '../rooms/GuestTraffic'
import type { MediaSocket, ChannelClient } from './ChannelClient'
import { isOnStage, type MediaChannel } from './MediaChannel'
import type { MediaNetwork } from './mediaNetwork'
import type { MediaRights } from './MediaRights'
import { type MediaTokenContent, openMediaToken, roomIdOf } from './tokens'

/** How long somebody whose connection broke keeps the seat. */
const SEAT_KEPT_MS = 10_000

const refuse = (code: string, message: string): MediaRefusal => ({ ok: false, code, message })
const NOT_JOINED = refuse('INVALID_OPERATION', 'The client is not joined to a channel.')
const TOO_FAST = refuse('INVALID_OPERATION', 'This client changes too often. Try again in a moment.')
const NO_HOST = refuse('INVALID_OPERATION', 'The audience cannot publish.')

/** Answers one client for as long as it is connected. */
export function answerMediaSocket(network: MediaNetwork, socket: MediaSocket) {
  let joined: { channel: MediaChannel; client: ChannelClient } | null = null
  /** What the socket has joined, as long as no newer connection of the same client has taken it over. */
  const here = () => (joined?.client.socket === socket ? joined : null)

  socket.emit('faults', network.switches.isArmed)

  on('join', (request, answer) => {
    if (here()) return answer(refuse('INVALID_OPERATION', 'The client has joined already.'))
    const pass = readToken(network, request)
    if ('ok' in pass) return answer(pass)
    if (changesTooOften(network, pass.token, JOIN_COUNTS)) return answer(TOO_FAST)
    const isHeard = request.role === 'host' && sendsAnything(readSent(request))
    if (isHeard && beginsTooOften(network.channelOf(pass.token), pass.token)) return answer(TOO_FAST)
    if (network.switches.isCut(pass.token.channel, pass.token.uid)) {
      socket.conn.close()
      return
    }
    const taken = admitClient(network, socket, request, pass)
    if ('ok' in taken) return answer(taken)
    joined = taken
    answer({ ok: true, ...welcome(network, taken) })
    taken.channel.tellConnection(taken.client)
  })

  socket.on('leave', (answer) => {
    const left = here()
    if (left) {
      left.client.socket = null
      left.channel.remove(left.client, 'Quit')
      network.forgetIfEmpty(left.channel)
    }
    joined = null
    if (typeof answer === 'function') answer()
  })

  on('renew-token', ({ token }, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const { channel, client } = current
    const pass = readToken(network, { token, channel: channel.name, uid: client.uid })
    if ('ok' in pass) return answer(pass)
    if (roomIdOf(pass.token) !== channel.roomId)
      return answer(refuse('INVALID_TOKEN', 'The token belongs to another room.'))
    client.token = pass.token
    network.watchToken(channel, client, pass.token.expiresAt)
    channel.setRights(client, pass.rights)
    answer({ ok: true })
  })

  on('set-role', ({ role }, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const { channel, client } = current
    if (changesTooOften(network, client.token)) return answer(TOO_FAST)
    const isHeard = role === 'host' && client.role !== 'host' && sendsAnything(client.sent)
    if (isHeard && beginsTooOften(channel, client.token)) return answer(TOO_FAST)
    channel.setRole(client, role === 'host' ? 'host' : 'audience')
    answer({ ok: true })
  })

  on('send', (sent, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const { channel, client } = current
    const wanted = readSent(sent)
    const begun = (['audio', 'video'] as const).filter(
      (media) => wanted[media] !== 'off' && client.sent[media] === 'off',
    )
    const sendsInVain = begun.some((media) => !isOnStage(client) || client.rights?.[media] === 'off')
    if (sendsInVain) return answer(NO_HOST)
    if (changesTooOften(network, client.token)) return answer(TOO_FAST)
    if (begun.length > 0 && beginsTooOften(channel, client.token)) return answer(TOO_FAST)
    client.sent = wanted
    channel.tellAbout(client)
    answer({ ok: true })
  })

  on('receive', ({ from, wish }, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const pair = `${current.client.uid} ${from}`
    if (network.wishes.waitSeconds(pair) > 0) return answer(TOO_FAST)
    const isKnown = current.channel.setWish(current.client, from, readWish(wish))
    if (isKnown) network.wishes.count(pair)
    answer(isKnown ? { ok: true } : refuse('INVALID_REMOTE_USER', 'This user is not in the channel.'))
  })

  socket.on('handshake', (to, step) => {
    const current = here()
    const other = current?.channel.clients.get(to)
    if (!current || !other || !current.channel.areLinked(current.client, other)) return
    if (!isAtPace(network, `${current.client.uid} ${to}`, step)) return
    const person = personOf(current.client.token)
    if (other.handshakes.isTooMuch(person)) return
    other.handshakes.add(person, Buffer.byteLength(JSON.stringify(step)))
    other.socket?.emit('handshake', current.client.stay, step)
  })

  socket.on('disconnect', () => {
    const lost = here()
    if (!lost) return
    const { channel, client } = lost
    loseLine(channel, client)
    client.dropLostClient = network.platform.clock.after(SEAT_KEPT_MS, () => {
      channel.remove(client, 'ServerTimeOut')
      network.forgetIfEmpty(channel)
      network.lost.emit(client)
    })
  })

  /** Ignores messages that are no request with an answer, because pages can send anything. */
  function on<Name extends AnsweredRequest>(
    name: Name,
    handle: (request: RequestOf<Name>, answer: (answer: MediaAnswer<AnswerOf<Name>>) => void) => void,
  ) {
    const listener = (request: unknown, answer: unknown) => {
      if (isRecord(request) && typeof answer === 'function')
        handle(request as unknown as RequestOf<Name>, (content) => void answer(content))
    }
    socket.on(name, listener as never)
  }
}

/** All that flowed from and to a client has ended with its connection, and starts again once it is back. */
function loseLine(channel: MediaChannel, client: ChannelClient) {
  client.socket = null
  channel.tellConnection(client)
}

type AnsweredRequest = Exclude<keyof MediaRequests, 'leave' | 'handshake'>
type RequestOf<Name extends AnsweredRequest> = Parameters<MediaRequests[Name]>[0]
type AnswerOf<Name extends AnsweredRequest> = Name extends 'join' ? JoinedChannel : object

type TokenRequest = Pick<JoinRequest, 'token' | 'channel' | 'uid'> & { appId?: string }

/** A good token, and what it allows now; null while its person is not in the room. */
interface Pass {
  token: MediaTokenContent
  rights: MediaRights | null
}

/** What a token allows, or why it opens nothing. */
function readToken(network: MediaNetwork, { token, appId, channel, uid }: TokenRequest): Pass | MediaRefusal {
  const { platform } = network
  const content = openMediaToken(platform, token)
  const fits =
    content !== null &&
    content.channel === channel &&
    (uid === null || uid === undefined || (typeof uid !== 'object' && isSameUid(content.uid, uid))) &&
    (appId === undefined || appId === content.appId)
  if (!fits) return refuse('INVALID_TOKEN', 'The token does not belong to this app, channel and uid.')
  if (content.expiresAt <= platform.clock.now()) return refuse('TOKEN_EXPIRE', 'The token has expired.')
  const verdict = network.judge(content)
  if (verdict === 'out') return refuse('UID_BANNED', 'This client has no place in the channel.')
  return { token: content, rights: verdict === 'waiting' ? null : verdict }
}

function admitClient(
  network: MediaNetwork,
  socket: MediaSocket,
  request: JoinRequest,
  { token, rights }: Pass,
): { channel: MediaChannel; client: ChannelClient } | MediaRefusal {
  const channel = network.channelOf(token)
  const holder = channel.clientOf(token.uid)
  const isBack = holder !== undefined && holder.stay === request.stay
  if (holder && !isBack) {
    // A client that only comes back must not push out the one that has pushed it out.
    if (request.stay) return refuse('UID_BANNED', 'Another client has joined with this uid.')
    network.removeClient(channel, holder, 'UID_BANNED')
  }
  // On a phone that changes the network, nobody has noticed the end of the former connection yet.
  // The others still send over it.
  if (isBack && holder.socket) loseLine(channel, holder)
  const client: ChannelClient = isBack
    ? holder
    : {
        stay: randomUUID(),
        uid: normalizeRtcUid(token.uid) ?? token.uid,
        mode: request.mode === 'live' ? 'live' : 'rtc',
        role: 'audience',
        token,
        rights,
        hearsSince: network.platform.clock.now(),
        sent: readSent(request),
        wishes: new Map(),
        handshakes: new GuestTraffic(network.platform.clock.now),
        socket,
      }
  client.dropLostClient?.()
  client.socket = socket
  client.role = request.role === 'host' ? 'host' : 'audience'
  client.sent = readSent(request)
  client.token = token
  network.watchToken(channel, client, token.expiresAt)
  channel.clients.set(client.stay, client)
  channel.setRights(client, rights)
  return { channel, client }
}

/** A join counts as this many changes, because each speaker's page opens a connection for it. */
const JOIN_COUNTS = 2

/**
 * All clients of a person count together, because a new one is easily made. Their translated voices
 * count apart: other people order those.
 */
const personOf = ({ uid, holder }: MediaTokenContent): string =>
  'participantId' in holder ? `${holder.is} ${holder.roomId} ${holder.participantId}` : uid

function changesTooOften({ changes }: MediaNetwork, token: MediaTokenContent, weight = 1): boolean {
  return !changes.allow(personOf(token), weight)
}

const sendsAnything = ({ audio, video }: SentMedia) => audio !== 'off' || video !== 'off'

/**
 * How much of the channel's traffic limit one beginning uses, in bytes. So 250 in ten seconds are
 * too many, but each person can still begin three times. A hundred people may join at once.
 */
const BEGINNING_COUNTS = 8_000

/**
 * Every other page opens a connection when somebody begins to send. A crowd that begins again and
 * again would freeze those pages.
 */
function beginsTooOften({ beginnings }: MediaChannel, token: MediaTokenContent): boolean {
  const person = personOf(token)
  if (beginnings.isTooMuch(person)) return true
  beginnings.add(person, BEGINNING_COUNTS)
  return false
}

const LARGEST_CANDIDATE = 2_000
/** A longer one counts as several: browsers take long to read it. */
const USUAL_DESCRIPTION = 10_000

/** Pages describe one sound and one picture, in some 250 lines. */
const MAX_PER_DESCRIPTION: readonly (readonly [line: RegExp, most: number])[] = [
  [/^m=/gm, 4],
  [/^/gm, 500],
  // Browsers apply these to every codec, and compare all of them: a thousand keep one busy for half a minute.
  [/^a=rtcp-fb:\*/gm, 10],
]

const isUsualDescription = (sdp: string) =>
  MAX_PER_DESCRIPTION.every(([line, most]) => (sdp.match(line)?.length ?? 0) <= most)

/**
 * Pages open a connection for each description that they get. So nobody may keep another page busy
 * with many or long ones.
 */
function isAtPace({ descriptions, candidates }: MediaNetwork, pair: string, step: unknown): boolean {
  const { description, link } = recordOf(step)
  // Other pages find their connection by this name, and fail without one.
  if (!textOf(link)) return false
  const limit = description ? descriptions : candidates
  const sdp = description ? textOf(recordOf(description).sdp) : ''
  if (limit.waitSeconds(pair) > 0 || !isUsualDescription(sdp)) return false
  limit.count(pair, 1 + Math.floor(sdp.length / USUAL_DESCRIPTION))
  return Boolean(description) || findExcess(step, LARGEST_CANDIDATE) === null
}

const welcome = (
  { platform }: MediaNetwork,
  { channel, client }: { channel: MediaChannel; client: ChannelClient },
): JoinedChannel => ({
  stay: client.stay,
  uid: client.uid,
  members: channel.membersFor(client),
  now: platform.clock.now(),
})

const SEND_STATES = ['on', 'muted', 'disabled'] as const

function readSent({ audio, video, hasLowStream }: SentMedia): SentMedia {
  const stateOf = (value: unknown) => SEND_STATES.find((state) => state === value) ?? 'off'
  return { audio: stateOf(audio), video: stateOf(video), hasLowStream: hasLowStream === true }
}

function readWish(wish: unknown): Wish {
  const { audio, video } = isRecord(wish) ? wish : {}
  return { audio: audio === true, video: video === 'high' || video === 'low' ? video : 'off' }
}
