/*
 * Checks how many uploads of one workspace may wait at a time. The PDF check is replaced by one
 * that hangs until the test fails it, so the uploads pile up: ten of thirty are refused while
 * another workspace still gets its turn.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { BadFile } from '../../ground/apart/BadFile'
import { runApart } from '../../ground/apart/runApart'
import { startTestPlatform } from '../../startTestPlatform'

vi.mock(import('../../ground/apart/runApart'))

it('keeps only some uploads of one workspace in memory while they wait for their turns', async () => {
  const platform = await startTestPlatform({ seed: 'checks' })
  onTestFinished(platform.stop)
  const failures: (() => void)[] = []
  vi.mocked(runApart).mockImplementation(
    () => new Promise((_, reject) => failures.push(() => reject(new BadFile('Not a PDF')))),
  )
  const upload = async (token: string, index = 0, kind = 'documents') => {
    const headers = { 'Content-Type': 'application/pdf' }
    const body = `%PDF-1.7 ${index}`
    return (await platform.call('POST', `/api/contracts-v1/${kind}`, { token, headers, body })).body.code
  }
  const [host, other] = [await platform.signIn(), await platform.signIn('other@example.com')]
  const codes: string[] = []
  const uploads = Array.from({ length: 30 }, async (_, index) => codes.push(await upload(host, index)))
  await vi.waitUntil(() => codes.length === 10)
  const others = upload(other)
  // The host's 30 uploads less the 10 refused ones, plus the one of the other workspace, make 21
  // hanging checks.
  await vi.waitUntil(() => failures.length === 21)
  expect(new Set(codes)).toEqual(new Set(['uploads_busy']))
  // Attachments count towards the same limit as documents.
  expect(await upload(host, 0, 'attachments')).toBe('uploads_busy')
  for (const fail of failures) fail()
  await Promise.all(uploads)
  expect([await others, codes.at(-1)]).toEqual(['invalid_pdf', 'invalid_pdf'])
})
