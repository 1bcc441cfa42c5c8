import type { FaultQuestion, MediaFault } from '@protocol/mediaSignaling'
import type { MediaUid } from '@protocol/mediaUids'
import type { Fault } from '../../ground/faults'
import { badRequest } from '../../ground/refusal'
import type { ChannelClient } from './ChannelClient'
import type { MediaChannel } from './MediaChannel'
import type { MediaNetwork } from './mediaNetwork'
import { isMeantFor } from './tokens'

/*
 * Faults that tests ask for with POST /local/faults. All of them take `channel` and `uid`; without one, everybody is
 * meant.
 *
 * At once:
 *   media.cut {seconds}                the connection is gone for that long
 *   media.putOut                       like somebody who was banned
 *   media.tokenLife {seconds}          the token runs out then, and so does each later one until the switch is off
 *   media.exception {code}             the client reports a problem, 1001 for a camera that sends badly
 *   media.fallback {of, change}        "fallback" or "recover" of the video of `of`
 *   media.message {text | base64}      a stream message, as `uid`
 * Until switched off:
 *   media.holdBack {media}             "audio" or "video" of the uid reaches nobody, while subscriptions stand
 * Played by the page, `times` counted here:
 *   media.join, .publish, .unpublish, .subscribe, .setMuted, .setClientRole, .renewToken
 *                                      {code, message} refuses, {delayMs} delays, {never: true} never settles
 *   media.effect {effect, problem}     "incompatible", "loaderror", "overload" or "no-frames"
 */

interface HeldMedia {
  channel: string
  uid: MediaUid
  media: 'audio' | 'video'
}

export interface MediaSwitches {
  isHeldBack: (held: HeldMedia) => boolean
  isCut: (channel: string, uid: MediaUid) => boolean
  /** The fault that a page is to play for what it is about to do. */
  answer: (question: FaultQuestion) => MediaFault | null
  readonly isArmed: boolean
}

type Strike = (client: ChannelClient, fault: Fault, channel: MediaChannel) => void

const PAGE_FAULT = /^media\.(join|publish|unpublish|subscribe|setMuted|setClientRole|renewToken|effect)$/
const secondsOf = (fault: Fault) => {
  const seconds = Number(fault.seconds)
  if (!(seconds >= 0)) throw badRequest(`"${fault.switch}" needs "seconds".`)
  return seconds
}

export function createMediaSwitches(network: MediaNetwork): MediaSwitches {
  const { faults, clock } = network.platform
  const cutUntil = new Map<string, number>()
  const keyOf = (channel: string, uid: MediaUid) => `${uid}@${channel}`

  const strikes: Record<string, Strike> = {
    'media.cut': (client, fault, { name }) => {
      cutUntil.set(keyOf(name, client.uid), clock.now() + secondsOf(fault) * 1000)
      // As when a cable is pulled: a farewell would tell the page not to come back.
      client.socket?.conn.close()
    },
    'media.putOut': (client, _, channel) => network.removeClient(channel, client, 'UID_BANNED'),
    'media.exception': ({ socket, uid }, { code, message }) =>
      socket?.emit('exception', { code: Number(code), msg: message ?? '', uid }),
    'media.fallback': ({ socket }, fault) =>
      socket?.emit('fallback', Number(fault.of), fault.change === 'recover' ? 'recover' : 'fallback'),
  }

  const strikeNow = () => {
    for (const [name, strike] of Object.entries(strikes)) {
      for (let fault = faults.switched(name); fault; fault = faults.switched(name)) {
        faults.drop(fault)
        for (const { channel, client } of clientsOf(network, fault)) strike(client, fault, channel)
      }
    }
    for (let fault = faults.switched('media.message'); fault; fault = faults.switched('media.message')) {
      faults.drop(fault)
      for (const channel of network.channels)
        if (channel.name === fault.channel) channel.say(Number(fault.uid), messageOf(fault))
    }
  }

  const switches: MediaSwitches = {
    get isArmed() {
      return faults.list().some((fault) => PAGE_FAULT.test(fault.switch ?? ''))
    },
    isHeldBack: ({ media, ...client }) =>
      faults
        .list()
        .some(
          (fault) => fault.switch === 'media.holdBack' && fault.media === media && isMeantFor(fault, client),
        ),
    isCut: (channel, uid) => (cutUntil.get(keyOf(channel, uid)) ?? 0) > clock.now(),
    answer: ({ on, effect, moment, ...client }) =>
      faults.switched(`media.${on}`, (fault) => {
        if (!isMeantFor(fault, client)) return false
        if (on !== 'effect') return true
        return fault.effect === effect && (fault.problem === 'incompatible') === (moment === 'load')
      }),
  }

  const shortened = new WeakSet<Fault>()
  /** Shortens the tokens that clients have already. Later ones are short from the start. */
  const shortenTokens = () => {
    for (const fault of faults.list()) {
      if (fault.switch !== 'media.tokenLife' || shortened.has(fault)) continue
      shortened.add(fault)
      const expiresAt = clock.now() + secondsOf(fault) * 1000
      for (const { channel, client } of clientsOf(network, fault))
        network.watchToken(channel, client, expiresAt)
    }
  }

  faults.onChange(() => {
    strikeNow()
    shortenTokens()
    network.sockets.emit('faults', switches.isArmed)
    for (const channel of network.channels)
      for (const client of channel.clients.values()) channel.tellAbout(client)
  })
  return switches
}

function clientsOf(network: MediaNetwork, fault: Fault) {
  return [...network.channels].flatMap((channel) =>
    [...channel.clients.values()]
      .filter((client) => isMeantFor(fault, { channel: channel.name, uid: client.uid }))
      .map((client) => ({ channel, client })),
  )
}

const messageOf = ({ text, base64 }: Fault) =>
  typeof base64 === 'string'
    ? Buffer.from(base64, 'base64')
    : Buffer.from(typeof text === 'string' ? text : '')
