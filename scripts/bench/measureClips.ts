/*
 * Times how long the platform takes to cut a clip, by posting a request and polling the clip until
 * its status is `ready`. The runs follow one another, so none competes with the next, and the
 * slowest is reported.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { startTestPlatform } from '../../local-platform/startTestPlatform'
import type { Figure } from './figures'

const RUNS = 5
const POLL_MS = 20
const PATH = '/api/entities/repurposed-clip'

/** From the request for a 30 s clip until it is ready to play. */
export async function measureClips(): Promise<Figure[]> {
  const platform = await startTestPlatform({ seed: 'checks' })
  try {
    const token = await platform.signIn()
    const [{ recordingId }] = (await platform.call('GET', PATH, { token })).body
    const times: number[] = []
    for (let run = 0; run < RUNS; run++) {
      const began = performance.now()
      // The range moves by a second each run, 0.5 to 30.5 and then 1.5 to 31.5, so no request
      // repeats an earlier one.
      const body = { recordingId, startTimeSeconds: run + 0.5, endTimeSeconds: run + 30.5 }
      let clip = (await platform.call('POST', PATH, { token, body })).body
      while (clip.status !== 'ready') {
        if (clip.status === 'failed') throw new Error(clip.errorMessage)
        await wait(POLL_MS)
        clip = (await platform.call('GET', `${PATH}/${clip.id}`, { token })).body
      }
      // Includes the wait between polls, so a time can be some 20 ms too long.
      times.push(performance.now() - began)
    }
    return [
      {
        what: `a clip of 30 s is cut, slowest of ${RUNS}`,
        measured: Math.max(...times),
        aim: 2_000,
        unit: 'ms',
      },
    ]
  } finally {
    await platform.stop()
  }
}
