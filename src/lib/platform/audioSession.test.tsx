/*
 * Checks how sound is routed in a browser and in a simulated iOS app. Each test in the app
 * describes the phone's answers as plugin methods, loads the module anew and then compares its
 * outcomes with the calls that reached the phone.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'

/** A fresh page in an iOS app whose sound goes where `phone` says. */
async function openPage(plugin: Record<string, (args: never) => unknown>) {
  // The module remembers the last requested output, the queue of changes and whether the speaker
  // method is missing. Without a reset, one test's phone would shape the next one's answers.
  vi.resetModules()
  const phone = enterPhoneApp('ios', { AudioSession: plugin })
  return { phone, session: await import('@/lib/platform/audioSession') }
}

beforeEach(() => {
  window.localStorage.clear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

it('answers "not supported" in a browser', async () => {
  vi.resetModules()
  const session = await import('@/lib/platform/audioSession')
  const unsupported = { supported: false, applied: false }
  await expect(session.setAudioSessionMeetingActive(true)).resolves.toEqual(unsupported)
  await expect(session.applyStoredSpeakerOutput()).resolves.toEqual(unsupported)
  await expect(session.reapplySpeakerOutput()).resolves.toBeUndefined()
  await expect(session.repairIosReceiverRouting()).resolves.toEqual({ attempted: false })
})

it('remembers who prefers the receiver', async () => {
  const { phone, session } = await openPage({ setSpeakerEnabled: () => ({ applied: true }) })
  // The storage was just cleared, and a missing entry counts as a wish for the loudspeaker.
  expect(session.isIosSpeakerOutputPreferred()).toBe(true)
  session.setIosSpeakerOutputPreference(false)
  await session.applyStoredSpeakerOutput()
  expect(phone.argsOf('AudioSession.setSpeakerEnabled')).toMatchObject({ enabled: false })
  session.setIosSpeakerOutputPreference(true)
  // The loudspeaker is the default, so choosing it removes the entry rather than storing a value;
  // only the receiver is written down, as "0".
  expect(window.localStorage).toHaveLength(0)
})

it('changes the speaker one step at a time', async () => {
  const running: boolean[] = []
  const { session } = await openPage({
    setSpeakerEnabled: async ({ enabled }: { enabled: boolean }) => {
      running.push(enabled)
      // Each call notes how many have started and looks again after the wait. If all three ran at
      // once, the first would note 1 and later find 3, throw, and come back as not applied.
      const seen = running.length
      await new Promise((resolve) => setTimeout(resolve, 1))
      if (running.length !== seen) throw new Error('raced')
      return { applied: true }
    },
  })
  const outcomes = await Promise.all([true, false, true].map((on) => session.setAudioSessionSpeaker(on)))
  expect(outcomes.every(({ applied }) => applied)).toBe(true)
  expect(running).toEqual([true, false, true])
})

it('asks a phone without the speaker method only once', async () => {
  const { phone, session } = await openPage({})
  // The first failure marks the speaker method as missing, so the second request ends before it
  // reaches the phone.
  await session.setAudioSessionSpeaker(true)
  await expect(session.setAudioSessionSpeaker(true)).resolves.toEqual({ supported: false, applied: false })
  expect(phone.calls).toHaveLength(1)
})

describe('a receiver that iOS chose by itself', () => {
  // The phone reports `info` until the speaker is set and `repaired` from then on, because the
  // assignment both flips the flag and gives the value of `applied`.
  const routedTo = (info: object, repaired: object = info) => {
    let isRepaired = false
    return openPage({
      getInfo: () => (isRepaired ? repaired : info),
      setSpeakerEnabled: () => ({ applied: (isRepaired = true) }),
    })
  }
  const misrouted = {
    receiverRouting: true,
    speakerOn: true,
    outputPort: 'Receiver',
    category: 'PlayAndRecord',
  }

  it('is given up for the wanted loudspeaker', async () => {
    const { session } = await routedTo(misrouted, { receiverRouting: false, outputPort: 'Speaker' })
    // The repaired phone names no category, so the one read before the repair is kept.
    await expect(session.repairIosReceiverRouting()).resolves.toEqual({
      attempted: true,
      applied: true,
      deferred: false,
      beforePort: 'Receiver',
      afterPort: 'Speaker',
      afterReceiver: false,
      category: 'PlayAndRecord',
    })
  })

  // The first row fails the test for a wrong route; the second passes it and is stopped by
  // `shouldAbort`. In both, the phone is only asked for its state and never told to change it.
  it.each([
    ['the loudspeaker is off', { ...misrouted, speakerOn: false }, undefined],
    ['the meeting is over', misrouted, () => true],
  ])('stays when %s', async (_reason, info, shouldAbort) => {
    const { phone, session } = await routedTo(info)
    await expect(session.repairIosReceiverRouting({ shouldAbort })).resolves.toEqual({ attempted: false })
    expect(phone.calls).toEqual(['AudioSession.getInfo'])
  })
})
