/*
 * Lets several clients meet in a test room and checks who is in it, who runs it and what each page
 * shows after absences, locks, removals and restarts. A person is made by room.host or room.guest,
 * enters, and then acts through client.actions; until waits for a state to arrive on that person's
 * page. Long absences are played with moveClock and lost connections with fault or a plain
 * disconnect. The steps wait for one another, because many checks hold only once a page has seen
 * the step before.
 */
import { describe, expect, it, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { collectToasts } from '@/lib/testing/collectToasts'
import { startTestRoom } from './testing/startTestRoom'

const room = startTestRoom()

describe('people', () => {
  it('who were away until the meeting was over open it again with the next host', async () => {
    const hana = await room.host('Hana').enters()
    hana.client.socket.disconnect()
    // The room keeps her place for a while, then closes.
    await room.moveClock(3_600_000)
    // A short real pause between the two jumps of the clock gives the room time to act on the
    // first.
    await wait(200)
    await room.moveClock(7_200_000)
    hana.client.socket.connect()
    await hana.until('a new session', ({ isRoomJoinConfirmed }) => isRoomJoinConfirmed)
    await expect(hana.client.actions.emitHostControlsUpdate({ meetingLocked: true })).resolves.toMatchObject({
      ok: true,
    })
    // Her first entry is one of the four, so the way back may take three joins at most.
    expect(hana.sent.joins).toBeLessThanOrEqual(4)
  })

  it('run their room again after an absence that cost them their place, even when it is locked', async () => {
    const hana = await room.host('Hana').enters()
    const ben = await room.guest('Ben').enters()
    await hana.client.actions.emitHostControlsUpdate({ meetingLocked: true })
    hana.client.socket.disconnect()
    // The clock must not move before the room has noticed the loss, and Ben's page shows when it
    // has.
    await ben.until('the lost connection', ({ snapshot }) =>
      Object.values(snapshot?.participants ?? {}).some((one) => one.connectionState === 'disconnected'),
    )
    await room.moveClock(45_000)
    await ben.until('an empty room', () => ben.readPeople().length === 1)
    hana.client.socket.connect()
    await hana.until('her room', ({ currentHostId }) => currentHostId === hana.participantId)
    await ben.until('Hana', ({ currentHostId }) => currentHostId === hana.participantId)
    // The pages already call her host; an accepted mute shows that the room does so too.
    await expect(hana.client.actions.emitForceMute(ben.participantId)).resolves.toMatchObject({ ok: true })
  })

  it('come back into a room that was locked behind them', async () => {
    const hana = await room.host('Hana').enters()
    const ben = await room.guest('Ben').enters()
    await hana.client.actions.emitHostControlsUpdate({ meetingLocked: true })
    await room.fault({ switch: 'room.close', participantId: ben.participantId })
    // Ben is still confirmed when the fault is set, so without this wait the next one could pass
    // before he has lost anything.
    await ben.until('the lost connection', ({ isRoomJoinConfirmed }) => !isRoomJoinConfirmed)
    await ben.until('the room again', ({ isRoomJoinConfirmed }) => isRoomJoinConfirmed)
  })

  it('begin anew with an empty chat when the session starts over, and nobody has to leave', async () => {
    const hana = await room.host('Hana').enters()
    const ben = await room.guest('Ben').enters()
    ben.says('before')
    await hana.until('the message', ({ chatHistory }) => chatHistory.length === 1)
    // Kept for comparison: the chat has to be empty under another session id, not just empty.
    const before = hana.sees.liveSessionId
    await room.fault({ switch: 'room.restart-session' })
    await hana.until(
      'an empty chat',
      ({ chatHistory, liveSessionId }) => chatHistory.length === 0 && liveSessionId !== before,
    )
    await ben.until('the new session', ({ liveSessionId }) => liveSessionId === hana.sees.liveSessionId)
    const said = ben.says('after')
    await hana.until('the new message', ({ chatHistory }) => chatHistory.length === 1)
    // The message from the earlier session must not come back along with the new one.
    expect(hana.readChat()).toEqual([said])
    expect(hana.readPeople()).toEqual(['Ben', 'Hana'])
  })

  it('are in the room on one page: the newer one', async () => {
    const first = await room.host('Hana').enters()
    // Hana is alone here, so the first participant is she. Both of her pages are then given the
    // same account id.
    const { accountUserId } = Object.values(first.sees.snapshot?.participants ?? {})[0] ?? {}
    first.client.updateInputs({ ...first.client.inputs, accountUserId })
    const second = await room.host('Hana', { accountUserId }).enters()
    await first.until('its end', ({ isForceDisconnected }) => isForceDisconnected)
    // Leaves time for a page that would try to get back in: the first has to stay out and the
    // second has to stay connected.
    await wait(500)
    expect(first.sees.forceDisconnectDetails?.reason).toBe('joined-from-another-device')
    expect(second.sees).toMatchObject({ isRoomJoinConfirmed: true, isForceDisconnected: false })
    expect(second.readPeople()).toEqual(['Hana'])
  })

  it('are back when they come back, though they left during a break', async () => {
    const hana = await room.host('Hana').enters()
    const ben = await room.guest('Ben').enters()
    await ben.client.actions.emitBRB(true)
    await hana.until('his break', ({ brbParticipants }) => brbParticipants.length === 1)
    ben.leaves()
    await hana.until('an empty room', () => hana.readPeople().length === 1)
    // With the same participant id and grant, this stands for Ben's own tab coming back, not for
    // another guest called Ben.
    const sameTab = room.guest('Ben', { participantId: ben.participantId })
    sameTab.grant = ben.grant
    await sameTab.enters()
    await hana.until('Ben', () => hana.readPeople().length === 2)
    // His break was on when he left, and it must not be listed again now that he is back.
    expect(hana.sees.brbParticipants).toEqual([])
  })

  it('can be made co-host or presenter again when they come back as a guest', async () => {
    const hana = await room.host('Hana').enters()
    const { emitCohostSet, emitRoleAssign, emitKickParticipant } = hana.client.actions
    const ben = await room.guest('Ben', { device: 'his' }).enters()
    const dan = await room.guest('Dan', { device: 'another' }).enters()
    await emitRoleAssign(dan.participantId, 'presenter')
    await hana.until('her presenter', ({ roleAssignments }) => dan.participantId in roleAssignments)
    // Dan is removed while he is still presenter, which the last part of this test builds on.
    await emitKickParticipant(dan.participantId)
    await emitCohostSet(ben.participantId, true)
    const isCohost = () => hana.sees.cohostIds.includes(ben.participantId)
    await hana.until('her co-host', isCohost)
    ben.client.socket.disconnect()
    await hana.until('the lost connection', ({ snapshot }) =>
      Object.values(snapshot?.participants ?? {}).some((one) => one.connectionState === 'disconnected'),
    )
    // The next guest enters while Ben is away, so Ben comes back without his role.
    await room.guest('Cleo', { device: 'hers' }).enters()
    ben.client.socket.connect()
    // Ben has to lose the role first. If he were still listed, the wait after the second cohost
    // call would prove nothing.
    await hana.until('a guest', () => !isCohost())
    await emitCohostSet(ben.participantId, true)
    await hana.until('her co-host again', isCohost)

    // Six minutes after his removal, Dan gets in with his old id and grant. He comes as a plain
    // guest, so no assigned role may be left.
    await room.moveClock(6 * 60_000)
    const sameTab = room.guest('Dan', { device: 'another', participantId: dan.participantId })
    sameTab.grant = dan.grant
    await sameTab.enters()
    // Pages know people by their media uid, too.
    await hana.until('another guest', ({ roleAssignments }) => Object.keys(roleAssignments).length === 0)
  })

  it('are told that they have become the host, and in whose place', async () => {
    const toasts = collectToasts()
    const hana = await room.host('Hana').enters()
    const ben = await room.guest('Ben').enters()
    // Hana was host from the start and Ben is a guest, so entering alone must show no message.
    expect(toasts.shown).toEqual([])
    await hana.client.actions.emitHostTransfer(ben.participantId)
    await vi.waitFor(() =>
      expect(toasts.shown).toMatchObject([
        { title: "You're now the host", description: 'You run the room in place of Hana.' },
      ]),
    )
  })

  it('stay out once the host has removed them', async () => {
    const hana = await room.host('Hana').enters()
    const ben = await room.guest('Ben').enters()
    // Without this, the later wait for a single person could pass before Ben had ever been listed.
    await hana.until('Ben', () => hana.readPeople().length === 2)
    await expect(hana.client.actions.emitKickParticipant(ben.participantId)).resolves.toMatchObject({
      ok: true,
    })
    await ben.until('the door', ({ isForceDisconnected }) => isForceDisconnected)
    await hana.until('an empty room', () => hana.readPeople().length === 1)
    // The one join is his first entry, so his page has not asked to come in again.
    expect(ben.sent.joins).toBe(1)
  })

  it('do not flood a server that starts anew', async () => {
    const everyone = [await room.host('Hana').enters()]
    // Guests 1 to 19 and the host make the 20 people that are counted below.
    for (let guest = 1; guest < 20; guest += 1) everyone.push(await room.guest(`Guest ${guest}`).enters())
    await room.restart()
    for (const person of everyone)
      await person.until('everybody', ({ isRoomJoinConfirmed, snapshot }) => {
        // Being listed is not enough: people whose connection is still down do not count towards
        // the 20.
        const people = Object.values(snapshot?.participants ?? {})
        return (
          isRoomJoinConfirmed && people.filter((one) => one.connectionState === 'connected').length === 20
        )
      })
    // One join before the restart and exactly one after it, for each page. A third would mean that
    // a page had asked again.
    expect(everyone.map(({ sent }) => sent.joins)).toEqual(everyone.map(() => 2))
  })
})
