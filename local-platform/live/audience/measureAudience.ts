/*
 * Fills a room on a test platform with simulated attendees, then times chat messages from the host
 * until the last attendee has them. Seating runs in a fixed number of parallel loops, and the
 * messages follow one at a time once everybody is seated. The results are returned beside their
 * aims, without being judged here.
 */
import { startKillablePlatform } from '../../hostile/startKillablePlatform'
import { PASSWORD } from '../../startTestPlatform'
import { TestPage } from '../TestPage'
import { MAX_SEATS } from './seats'

const AT_ONCE = 50

/** Admission, media token and socket, as the Viewer asks for them. */
async function takeSeat(page: TestPage) {
  // The same id must go into the admission and the join. The admission comes first, because its
  // token is sent to the door and again over the socket.
  const viewerSessionId = page.participantId
  const body = { viewerSessionId, name: page.name }
  const { admissionToken } = (await page.platform.call('POST', '/api/webinar-viewer/demo/admit', { body }))
    .body
  await page.askDoor({ role: 'audience', viewerAdmissionToken: admissionToken })
  await page.connect()
  const ack = await page.ask('meeting-state:viewer-join', { viewerSessionId, admissionToken })
  if (!ack.ok) throw new Error(`${page.name} got no seat: ${ack.reason}`)
}

async function timeMessage(host: TestPage, attendees: TestPage[], id: string): Promise<number> {
  // The listeners must be in place before the host sends, or a fast broadcast could be missed and
  // its promise would never resolve.
  const heard = attendees.map(
    ({ socket }) => new Promise((resolve) => socket.once('meeting-state:chat-message-broadcast', resolve)),
  )
  const startedAt = performance.now()
  await Promise.all([
    host.ask('meeting-state:chat-message', { message: { id, message: 'Welcome!' } }),
    ...heard,
  ])
  return performance.now() - startedAt
}

/**
 * Measures how long a full audience takes to join and to hear the host. All its pages share one
 * process, beside the platform's.
 */
export async function measureAudience() {
  const platform = await startKillablePlatform()
  const signIn = { body: { email: 'host@example.com', password: PASSWORD } }
  const { token } = (await platform.call('POST', '/api/auth/login', signIn)).body
  const host = new TestPage(platform, 'Host', { token })
  const attendees = Array.from(
    { length: MAX_SEATS },
    (_, index) => new TestPage(platform, `Attendee ${index}`),
  )
  try {
    // This platform serves no pages, so a capturing browser would find no Studio to open.
    await platform.call('POST', '/local/faults', { body: [{ switch: 'broadcast.withheld' }] })
    await host.enter()
    await host.ask('meeting-state:session-update', { webinarStarted: true })
    // One iterator shared by all the loops, so each page is seated once. Looping over the array
    // itself would make every loop seat everybody.
    const waiting = attendees.values()
    const seatNext = async () => {
      for (const page of waiting) await takeSeat(page)
    }
    const startedAt = performance.now()
    await Promise.all(Array.from({ length: AT_ONCE }, seatNext))
    const seatedMs = Math.round(performance.now() - startedAt)

    const times: number[] = []
    for (let count = 0; count < 5; count += 1)
      times.push(await timeMessage(host, attendees, `message-${count}`))
    // The places fit exactly five times: sorted, 40, 50, 60, 90 and 200 give 60 as the middle and
    // 200 as the slowest.
    const [, , middle = 0, , slowest = 0] = times.toSorted((one, other) => one - other).map(Math.round)
    return [
      { what: `${MAX_SEATS} attendees are seated`, measured: seatedMs / 1000, aim: 10, unit: 's' },
      { what: 'a message reaches all of them', measured: middle, aim: 250, unit: 'ms' },
      { what: 'the slowest message', measured: slowest, aim: 250, unit: 'ms' },
    ]
  } finally {
    // Runs after a failed seat, too, so the platform does not stay running.
    for (const page of [host, ...attendees]) page.close()
    await platform.stop()
  }
}
