import { io, type Socket } from 'socket.io-client'
import {
  type ChannelMember,
  type JoinRequest,
  MEDIA_NAMESPACE,
  type MediaNews,
  type MediaRequests,
  type Wish,
} from '@protocol/mediaSignaling'
import type { Any, TestPage } from '../TestPage'

export const LOUD = { audio: 'on', video: 'on', hasLowStream: true } as const
export const SILENT = { audio: 'off', video: 'off', hasLowStream: false } as const

/** A client of the media as anybody could write one: it sends and asks for whatever it likes. */
export class TestLine {
  readonly socket: Socket<MediaNews, MediaRequests>
  readonly members = new Map<string, ChannelMember>()
  /** What is wanted of this client, by the stays of those who want it. */
  readonly wanted = new Map<string, Wish | null>()
  isPutOut = false
  stay = ''

  constructor(origin: string) {
    this.socket = io(origin + MEDIA_NAMESPACE, {
      forceNew: true,
      transports: ['websocket'],
      reconnection: false,
    })
    this.socket.on('member', (member) => this.members.set(String(member.uid), member))
    this.socket.on('wanted', (by, wish) => this.wanted.set(by, wish))
    this.socket.on('put-out', () => {
      this.isPutOut = true
    })
  }

  /** Joins with what one of the room's doors has answered. Returns whether that let it in. */
  async join(door: Any, more: Partial<JoinRequest> = {}): Promise<boolean> {
    const { appId, mediaChannel: channel, token, uid } = door
    const place = { appId, channel, token, uid, mode: 'live', role: 'host' } as const
    const answer = await this.socket.emitWithAck('join', { ...place, ...SILENT, ...more })
    if (!answer.ok) return false
    for (const member of answer.members) this.members.set(String(member.uid), member)
    this.stay = answer.stay
    return true
  }

  send = (sent: typeof LOUD | typeof SILENT) => this.socket.emitWithAck('send', sent)

  /** How the sound and the picture of a page stand for this client. */
  from({ uid }: Pick<TestPage, 'uid'>): [ChannelMember['audio'], ChannelMember['video']] | null {
    const member = this.members.get(String(uid))
    return member ? [member.audio, member.video] : null
  }

  /** Asks for the sound of another client, and returns whether that one is told to send it. */
  async overhears(speaker: TestLine): Promise<boolean> {
    await this.socket.emitWithAck('receive', { from: speaker.stay, wish: { audio: true, video: 'high' } })
    // This answer comes after everything that the speaker was told before.
    await speaker.send(LOUD)
    return speaker.wanted.get(this.stay)?.audio === true
  }
}

/** The credentials of another client of a page: its screen share, or its companion. */
export async function askForClient(page: TestPage, uid: number) {
  const { token } = page.settings
  const body = { channelName: page.room, uid, admissionGrant: page.grant }
  return { ...(await page.platform.call('POST', '/api/agora/rtc-token/renew', { token, body })).body, uid }
}
