import { isRecord, recordOf, textOf } from '@protocol/fields'
import { randomUUID } from 'node:crypto'
import type {
  JoinedChannel,
  JoinRequest,
  MediaAnswer,
  MediaRefusal,
  MediaRequests,
  SentMedia,
  Wish,
} from '@protocol/mediaSignalling'
import { isSameUid, normalizeRtcUid } from '@protocol/mediaUids'
import { findExcess } from '../../ground/findExcess'
import { GuestTraffic } from '../rooms/GuestTraffic'
import { isOnStage, type MediaChannel } from './MediaChannel'
import type { MediaNetwork } from './mediaNetwork'
import type { MediaRights } from './MediaRights'
import type { MediaSocket, Seat } from './Seat'
import { type MediaTokenContent, openMediaToken, roomIdOf } from './tokens'

/** How long somebody whose connection broke keeps the seat. */
const SEAT_KEPT_MS = 10_000

const refuse = (code: string, message: string): MediaRefusal => ({ ok: false, code, message })
const NOT_JOINED = refuse('INVALID_OPERATION', 'The client is not joined to a channel.')
const TOO_FAST = refuse('INVALID_OPERATION', 'This client changes too often. Try again in a moment.')
const NO_HOST = refuse('INVALID_OPERATION', 'The audience cannot publish.')

/** Answers one client for as long as it is connected. */
export function answerMediaSocket(network: MediaNetwork, socket: MediaSocket) {
  let place: { channel: MediaChannel; seat: Seat } | null = null
  /** The place, as long as no newer connection of the same client has taken it over. */
  const here = () => (place?.seat.socket === socket ? place : null)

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
    const taken = takeSeat(network, socket, request, pass)
    if ('ok' in taken) return answer(taken)
    place = taken
    answer({ ok: true, ...welcome(network, taken) })
    taken.channel.tellConnection(taken.seat)
  })

  socket.on('leave', (answer) => {
    const left = here()
    if (left) {
      left.seat.socket = null
      left.channel.remove(left.seat, 'Quit')
      network.forgetIfEmpty(left.channel)
    }
    place = null
    if (typeof answer === 'function') answer()
  })

  on('renew-token', ({ token }, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const { channel, seat } = current
    const pass = readToken(network, { token, channel: channel.name, uid: seat.uid })
    if ('ok' in pass) return answer(pass)
    if (roomIdOf(pass.token) !== channel.roomId)
      return answer(refuse('INVALID_TOKEN', 'The token belongs to another room.'))
    seat.token = pass.token
    network.watchToken(channel, seat, pass.token.expiresAt)
    channel.setRights(seat, pass.rights)
    answer({ ok: true })
  })

  on('set-role', ({ role }, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const { channel, seat } = current
    if (changesTooOften(network, seat.token)) return answer(TOO_FAST)
    const isHeard = role === 'host' && seat.role !== 'host' && sendsAnything(seat.sent)
    if (isHeard && beginsTooOften(channel, seat.token)) return answer(TOO_FAST)
    channel.setRole(seat, role === 'host' ? 'host' : 'audience')
    answer({ ok: true })
  })

  on('send', (sent, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const { channel, seat } = current
    const wanted = readSent(sent)
    const begun = (['audio', 'video'] as const).filter(
      (media) => wanted[media] !== 'off' && seat.sent[media] === 'off',
    )
    if (begun.some((media) => !isOnStage(seat) || seat.rights?.[media] === 'off')) return answer(NO_HOST)
    if (changesTooOften(network, seat.token)) return answer(TOO_FAST)
    if (begun.length > 0 && beginsTooOften(channel, seat.token)) return answer(TOO_FAST)
    seat.sent = wanted
    channel.tellAbout(seat)
    answer({ ok: true })
  })

  on('receive', ({ from, wish }, answer) => {
    const current = here()
    if (!current) return answer(NOT_JOINED)
    const pair = `${current.seat.uid} ${from}`
    if (network.wishes.waitSeconds(pair) > 0) return answer(TOO_FAST)
    const isKnown = current.channel.setWish(current.seat, from, readWish(wish))
    if (isKnown) network.wishes.failed(pair)
    answer(isKnown ? { ok: true } : refuse('INVALID_REMOTE_USER', 'This user is not in the channel.'))
  })

  socket.on('handshake', (to, step) => {
    const current = here()
    const other = current?.channel.seats.get(to)
    if (!current || !other || !current.channel.areLinked(current.seat, other)) return
    if (!isAtPace(network, `${current.seat.uid} ${to}`, step)) return
    const person = personOf(current.seat.token)
    if (other.handshakes.isTooMuch(person)) return
    other.handshakes.add(person, Buffer.byteLength(JSON.stringify(step)))
    other.socket?.emit('handshake', current.seat.stay, step)
  })

  socket.on('disconnect', () => {
    const lost = here()
    if (!lost) return
    const { channel, seat } = lost
    loseLine(channel, seat)
    seat.dropLostSeat = network.platform.clock.after(SEAT_KEPT_MS, () => {
      channel.remove(seat, 'ServerTimeOut')
      network.forgetIfEmpty(channel)
      network.lost.emit(seat)
    })
  })

  /** Pages can send anything: what is no request with an answer is left alone. */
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

/** All that flowed from and to a client has ended with its connection, and starts anew once it is back. */
function loseLine(channel: MediaChannel, seat: Seat) {
  seat.socket = null
  channel.tellConnection(seat)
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

function takeSeat(
  network: MediaNetwork,
  socket: MediaSocket,
  request: JoinRequest,
  { token, rights }: Pass,
): { channel: MediaChannel; seat: Seat } | MediaRefusal {
  const channel = network.channelOf(token)
  const holder = channel.seatOf(token.uid)
  const isBack = holder !== undefined && holder.stay === request.stay
  if (holder && !isBack) {
    // A client that only comes back must not push out the one that has pushed it out.
    if (request.stay) return refuse('UID_BANNED', 'Another client has joined with this uid.')
    network.removeSeat(channel, holder, 'UID_BANNED')
  }
  // As on a phone that changes the network: nobody has missed the former connection yet, and the others still send over it.
  if (isBack && holder.socket) loseLine(channel, holder)
  const seat: Seat = isBack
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
  seat.dropLostSeat?.()
  seat.socket = socket
  seat.role = request.role === 'host' ? 'host' : 'audience'
  seat.sent = readSent(request)
  seat.token = token
  network.watchToken(channel, seat, token.expiresAt)
  channel.seats.set(seat.stay, seat)
  channel.setRights(seat, rights)
  return { channel, seat }
}

/** Each speaker's page opens a connection for whoever is new. */
const JOIN_COUNTS = 2

/** All clients of somebody together: a new one is there at once. Their voices in other languages are ordered by others. */
const personOf = ({ uid, holder }: MediaTokenContent): string =>
  'participantId' in holder ? `${holder.is} ${holder.roomId} ${holder.participantId}` : uid

function changesTooOften({ changes }: MediaNetwork, token: MediaTokenContent, weight = 1): boolean {
  const person = personOf(token)
  if (changes.waitSeconds(person) > 0) return true
  for (let counted = 0; counted < weight; counted += 1) changes.failed(person)
  return false
}

const sendsAnything = ({ audio, video }: SentMedia) => audio !== 'off' || video !== 'off'

/** So that 250 in ten seconds are much, and everybody may still begin three times: a hundred people may come at once. */
const BEGINNING_COUNTS = 8_000

/** Everybody's page opens a connection whenever somebody begins to send: a crowd that does it all the time stops them. */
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
const MOST_OF_A_DESCRIPTION: readonly (readonly [line: RegExp, most: number])[] = [
  [/^m=/gm, 4],
  [/^/gm, 500],
  // Browsers apply these to every codec, and compare all of them: a thousand keep one busy for half a minute.
  [/^a=rtcp-fb:\*/gm, 10],
]

const isUsualDescription = (sdp: string) =>
  MOST_OF_A_DESCRIPTION.every(([line, most]) => (sdp.match(line)?.length ?? 0) <= most)

/** Pages open a connection for each description that they get: nobody keeps another one's busy, or their line, with them. */
function isAtPace({ descriptions, candidates }: MediaNetwork, pair: string, step: unknown): boolean {
  const { description, link } = recordOf(step)
  // Other pages take it for what they have connected, and fail at what names nothing.
  if (!textOf(link)) return false
  const limit = description ? descriptions : candidates
  const sdp = description ? textOf(recordOf(description).sdp) : ''
  if (limit.waitSeconds(pair) > 0 || !isUsualDescription(sdp)) return false
  for (let counted = 0; counted <= sdp.length; counted += USUAL_DESCRIPTION) limit.failed(pair)
  return Boolean(description) || findExcess(step, LARGEST_CANDIDATE) === null
}

const welcome = (
  { platform }: MediaNetwork,
  { channel, seat }: { channel: MediaChannel; seat: Seat },
): JoinedChannel => ({
  stay: seat.stay,
  uid: seat.uid,
  members: channel.membersFor(seat),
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
