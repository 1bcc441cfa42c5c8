/* oxlint-disable no-restricted-imports -- it runs in Node, with the real room server */
import { setMaxListeners } from 'node:events'
import { expect, it, onTestFinished } from 'vitest'
import { startKillablePlatform } from '../../../../local-platform/hostile/startKillablePlatform'
import { PASSWORD } from '../../../../local-platform/startTestPlatform'
import { TestPerson, standInForBrowser } from './testing/startTestRoom'

/** Each round ends with the platform killed while messages and presses are on their way. */
const ROUNDS = [
  { messages: 335, presses: 67 },
  { messages: 335, presses: 67 },
  { messages: 330, presses: 66 },
]

async function openMeeting() {
  setMaxListeners(500)
  standInForBrowser()
  const platform = await startKillablePlatform()
  const login = { email: 'host@example.com', password: PASSWORD }
  const { token } = (await platform.call('POST', '/api/auth/login', { body: login })).body
  const hana = await new TestPerson(() => platform, 'Hana', { token, accountUserId: 'host' }).enters()
  const guests = ['Ben', 'Cleo', 'Dan', 'Eve'].map((name) =>
    new TestPerson(() => platform, name, { device: name }).enters(),
  )
  const people = [hana, ...(await Promise.all(guests))]
  onTestFinished(async () => {
    for (const person of people) person.leaves()
    await platform.stop()
  })
  const readRoom = async () =>
    (await platform.call('GET', '/api/agora/meeting-state/demo', { token })).body.snapshot
  return { platform, hana, people, readRoom }
}

it(
  'loses and doubles nothing that was confirmed, with links cut and the platform killed',
  { timeout: 120_000 },
  async () => {
    const { platform, hana, people, readRoom } = await openMeeting()
    let pressed = 0

    for (const [round, { messages, presses }] of ROUNDS.entries()) {
      const said: string[] = []
      const say = (count: number) => {
        for (let at = 0; at < count; at += 1)
          said.push(people[at % people.length]!.says(`${round}-${said.length}`))
      }
      // Each press counts the layout's version up, so one that is lost or doubled shows.
      const press = () => hana.client.actions.emitStageLayout((pressed += 1) % 2 ? 'focus' : 'gallery')
      const isLocked = round % 2 === 0
      await hana.client.actions.emitHostControlsUpdate({ meetingLocked: isLocked })

      // The room takes 40 messages of one person in ten seconds: neither half of a round has more.
      say(160)
      for (let at = 1; at < presses - 1; at += 1) expect(await press()).toMatchObject({ ok: true })
      const cut = { switch: 'room.close', abrupt: true, participantId: people[round + 1]!.participantId }
      // This press is carried out, but its answer is still due when the platform dies.
      const unanswered = { on: 'meeting-state:stage-layout-set', loseAnswer: 'hold', times: 1 }
      await platform.call('POST', '/local/faults', { body: [cut, unanswered] })
      const repeated = press()
      say(60)
      await hana.until('her press', ({ stageLayout }) => stageLayout.version === pressed)
      say(messages - 220)
      await platform.kill()
      await platform.start()
      expect(await repeated).toMatchObject({ ok: true })
      expect(await press()).toMatchObject({ ok: true })

      await Promise.all(
        people.map((person) =>
          person.until('all messages', ({ chatHistory }) => {
            // On a busy machine, the restart can take longer than the 15 s for which messages are
            // resent by themselves.
            for (const { id, _retryable } of chatHistory) if (_retryable) person.client.actions.retryChat(id)
            const arrived = new Set(chatHistory.filter(({ serverTs }) => serverTs).map(({ id }) => id))
            return said.every((id) => arrived.has(id))
          }),
        ),
      )
      const stored = await readRoom()
      const storedIds: string[] = stored.chatMessages.map(({ id }: { id: string }) => id).slice(-messages)
      expect(storedIds.toSorted()).toEqual(said.toSorted())
      expect(stored).toMatchObject({
        stageLayout: { version: pressed },
        hostControls: { meetingLocked: isLocked },
      })
      for (const person of people) {
        await person.until(
          'the same room',
          ({ stageLayout, hostControls }) =>
            stageLayout.version === pressed && hostControls.meetingLocked === isLocked,
        )
        // A page keeps its own messages where they were written, so sort by the room's stamps
        // first.
        const shown = person.sees.chatHistory.toSorted((a, b) => Number(a.serverTs) - Number(b.serverTs))
        expect(shown.map(({ id }) => id).slice(-messages)).toEqual(storedIds)
        expect(person.readPeople()).toEqual(['Ben', 'Cleo', 'Dan', 'Eve', 'Hana'])
      }
      await platform.call('POST', '/local/clock', { body: { aheadMs: 11_000 } })
    }
    expect(pressed).toBe(200)
  },
)
