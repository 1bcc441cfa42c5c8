/*
 * Plays the same live scene twice against a running room: a host and a guest enter, then the host
 * sends a lock press, its reversal and a chat message through the delivery helpers. Before each
 * send, `live.fault` sets the answers to that event to be held, so the helpers must settle without
 * a prompt answer. The host's socket traffic and each result go into one timed log, which is
 * printed for reading.
 */
import { expect, it } from 'vitest'
import { recordServerClockSample } from '@/realtime/room/socket/serverClock'
import { sendPressWithDelivery } from '@/realtime/room/delivery/sendPressWithDelivery'
import { sendChatWithDelivery } from '@/realtime/room/delivery/chatDelivery'
import { startLiveTest } from './startLiveTest'

const live = startLiveTest()

it.each([1, 2])(
  'delivers to the real room',
  async () => {
    const host = await live.host().enter()
    const guest = await live.page('Gus').enter()
    const sessionId = (await host.snapshot()).body.snapshot.sessionId as string
    const socket = host.socket as any
    socket.roomJoinConfirmed = true
    recordServerClockSample(Date.now())
    const out: string[] = []
    // An entry is whole milliseconds from `performance.now()` and the arguments as JSON, cut at
    // 200 characters.
    const log = (...a: unknown[]) =>
      out.push(Math.round(performance.now()) + ' ' + JSON.stringify(a).slice(0, 200))
    socket.onAnyOutgoing((e: string) => log(e))
    socket.onAny((e: string, x: any) => log('<', e, x))
    socket.on('disconnect', (r: string) => log('DISCONNECT', r))
    // Prints at 25 seconds, before the 34-second limit, so a run that hangs still shows its log.
    setTimeout(() => console.log(out.join('\n')), 25000)
    await live.fault({ on: 'meeting-state:participant-lock', loseAnswer: 'hold', times: 2 })
    const press = (locked: boolean) =>
      sendPressWithDelivery({
        socket,
        key: 'lock:g',
        event: 'meeting-state:participant-lock',
        payload: { meetingId: host.room, participantId: guest.participantId, locked },
        sessionId,
        getSessionId: () => sessionId,
        askRoom: true,
      })
    log(await press(true))
    log((await guest.all('meeting-state:people-changed')).length)
    await live.fault({ on: 'meeting-state:participant-lock', loseAnswer: 'hold', times: 200 })
    log('posted')
    log('asked', await press(false))
    log((await guest.all('meeting-state:people-changed')).length)
    await live.fault({ on: 'meeting-state:chat-message', loseAnswer: 'hold', times: 1 })
    log('posted')
    // The chat helper reports through `onUpdate`, so this promise ends at a server time or a final
    // failure.
    await new Promise<void>((resolve) =>
      sendChatWithDelivery({
        socket,
        meetingId: host.room,
        sessionId,
        message: { id: 'c1', userId: host.participantId, channel: 'Everyone', message: 'hi', _own: true },
        isReady: () => true,
        getSessionId: () => sessionId,
        onUpdate: (_id, c) => {
          log(c)
          if (c.serverTs || c._delivery === 'failed') resolve()
        },
      }),
    )
    await new Promise((r) => setTimeout(r, 6000))
  },
  34000,
)
