/*
 * Checks what app pages may do in their session and how downloads are named. `grants` asks as a
 * page requesting a permission does, `isAllowed` runs the separate check without a request, and
 * the two accept different lists.
 */
import { writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { startTestShell } from '../testing/startTestShell'
import { sanitizeDownloadFilename } from './downloadNames'

const APP = 'halvo-studio://app'

test('app pages may use camera, microphone, screen, clipboard and full screen, and keep the screen on; nobody may do anything else', async () => {
  const shell = await startTestShell()
  const session = shell.session()
  const granted = (permission: string, origin?: string) => session.grants(shell.page(), permission, origin)
  for (const permission of [
    'media',
    'camera',
    'microphone',
    'display-capture',
    'fullscreen',
    'clipboard-sanitized-write',
    'screen-wake-lock',
  ]) {
    // The permission stands in both arrays so that a failure in the loop names it.
    expect([permission, granted(permission)]).toEqual([permission, true])
    expect([permission, granted(permission, 'https://example.com/')]).toEqual([permission, false])
  }
  for (const permission of [
    'notifications',
    'geolocation',
    'clipboard-read',
    'usb',
    'local-network-access',
    'unknown',
  ]) {
    expect([permission, granted(permission), session.isAllowed(permission, APP)]).toEqual([
      permission,
      false,
      false,
    ])
  }
  expect(session.isAllowed('media', APP)).toBe(true)
  // `microphone` is only in the list for requests, so the check refuses it although a request is
  // granted.
  expect(session.isAllowed('microphone', APP)).toBe(false)
  expect(session.isAllowed('media', 'https://example.com')).toBe(false)
})

// None of these addresses has an origin of its own, so the result is empty and never equals the
// app's.
test.each(['data:text/html,hello', 'about:srcdoc', 'about:blank', ''])(
  'a frame at %j gets no camera through the page around it',
  async (address) => {
    const shell = await startTestShell()
    expect(shell.session().grants(shell.page(), 'media', address)).toBe(false)
  },
)

test('an app that talks to this machine may do so', async () => {
  // An API address on this machine is what adds the local network permissions; without it the same
  // request is refused above.
  const shell = await startTestShell({ settings: { API_URL: 'http://127.0.0.1:3000/api' } })
  expect(shell.session().grants(shell.page(), 'local-network-access')).toBe(true)
  expect(shell.session().grants(shell.page(), 'local-network-access', 'https://example.com/')).toBe(false)
})

test('downloads of one name never overwrite each other, also while the first still runs', async () => {
  const shell = await startTestShell()
  const start = (name: string) => shell.session().download(name)
  const save = (name: string) => {
    const item = start(name)
    writeFileSync(item.path, '')
    item.finish()
    return basename(item.path)
  }
  // Nothing is written for this download yet, so only the record of running downloads keeps
  // `report.pdf` taken. The next two find it taken and move on to 1 and 2.
  const running = start('report.pdf')
  expect(running.path).toBe(join(shell.folder, 'report.pdf'))
  expect([save('report.pdf'), save('report.pdf')]).toEqual(['report-1.pdf', 'report-2.pdf'])
  running.finish()
  // Only the last ending is split off, so the number lands before `.gz`.
  expect([save('archive.tar.gz'), save('archive.tar.gz')]).toEqual(['archive.tar.gz', 'archive.tar-1.gz'])
})

// `..` loses its dots and is left empty, hence the fallback name. The last row keeps its ending
// within 180 characters: 176 and the four of `.pdf`.
test.each([
  ['report?.pdf', 'report_.pdf'],
  ['notes. ', 'notes'],
  ['../../etc/passwd', 'passwd'],
  ['CON.txt', 'halvo-download'],
  ['nul', 'halvo-download'],
  ['console.txt', 'console.txt'],
  ['', 'halvo-download'],
  ['..', 'halvo-download'],
  ['a\u0000b\u007f.txt', 'a_b_.txt'],
  ['x'.repeat(300), 'x'.repeat(180)],
  [`${'x'.repeat(300)}.pdf`, `${'x'.repeat(176)}.pdf`],
])('a download named %j is saved as %j', (suggested, saved) => {
  expect(sanitizeDownloadFilename(suggested)).toBe(saved)
})
