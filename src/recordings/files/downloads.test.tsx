/*
 * Runs the download code against a faked API and records what the browser would have been told to
 * do. It covers the outcome for a token, for refusals and for server errors, and the reading of a
 * file's size.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { downloadRecordingFile, fetchRecordingFileSize } from './downloads'

// Spies and stubbed globals are undone separately; either one left over would leak into the next
// case.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const ELSEWHERE = 'https://files.example.com/a.mp4'

test.each([
  ['a token', { token: 'a b' }, {}, 'downloaded', 'link /api/recording/r1/download?dt=a%20b'],
  ['a refusal', refusal(404), {}, 'unavailable', undefined],
  ['a server error', refusal(500), {}, 'opened', `tab ${ELSEWHERE}`],
  ['a server error for the original', refusal(500), { version: 'original' }, 'unavailable', undefined],
  ['no token, and a script as address', {}, { directUrl: 'javascript:alert(1)' }, 'unavailable', undefined],
] as const)(
  '%s ends as the right download, and the page stays',
  async (_, answer, more, outcome, expected) => {
    fakeApiAnswer(answer)
    const opened: string[] = []
    // The comma expression notes the address, then returns null as window.open may.
    vi.spyOn(window, 'open').mockImplementation((address) => (opened.push(`tab ${String(address)}`), null))
    // Needs a function, not an arrow, because this is the clicked link. A link without the
    // download attribute is noted as a navigation, which no case expects.
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
      opened.push(`${this.hasAttribute('download') ? 'link' : 'navigation'} ${this.pathname}${this.search}`)
    })
    const { href } = window.location
    expect(await downloadRecordingFile({ recordingId: 'r1', directUrl: ELSEWHERE, ...more })).toBe(outcome)
    expect(opened).toEqual(expected ? [expected] : [])
    expect(window.location.href).toBe(href)
  },
)

// "0" is not above zero, "12.5" is not an integer, and "" turns into 0 through Number.
test.each(['0', '12.5', ''])('a size of "%s" is none', async (size) => {
  fakeApiAnswer(() => new Response(null, { headers: { 'Content-Length': size } }))
  await expect(fetchRecordingFileSize({ recordingId: 'r1' })).rejects.toThrow('Recording size is unavailable')
})
