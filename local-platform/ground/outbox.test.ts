/*
 * Follows two mails, a password reset and one with hostile fields, through a running platform to
 * their files, then calls `letter` alone to check its size limits. The printed lines lead to the
 * files that the first test reads.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { startTestPlatform } from '../startTestPlatform'
import { letter } from './letters'

it('stores each mail as a private page, and prints everything but the link in the terminal', async () => {
  const lines: string[] = []
  const platform = await startTestPlatform({ controls: false, onMessage: (line) => lines.push(line) })
  onTestFinished(() => platform.stop())
  await platform.call('POST', '/api/auth/recovery', { body: { email: 'host@example.com' } })
  const body = {
    to: '../../x@example.com',
    subject: 'Hi\u001b[2J',
    html: '"></iframe><script>steal()</script>',
  }
  await platform.call('POST', '/api/integrations/send-email', { token: await platform.signIn(), body })

  // A printed line is the headline, a line break, two spaces and the path, so the second part is
  // the path.
  const [reset = '', hostile = ''] = lines.map((line) => line.split('\n  ')[1])
  expect(lines[0]).toBe(`Mail to host@example.com: Set a new password for Halvo Studio\n  ${reset}`)
  expect(readFileSync(reset, 'utf8')).toMatch(/\/ResetPassword\?.*#token=[\w-]{43}/)
  expect(statSync(reset).mode & 0o777).toBe(0o600)
  expect(readdirSync(join(platform.dataFolder, 'outbox'))).toHaveLength(2)
  expect(lines[1]).not.toContain('\u001b')
  expect(readFileSync(hostile, 'utf8')).not.toContain('<script>')
})

it("writes no mail of a megabyte, however long the host's name or text is", () => {
  const name = '<b>'.repeat(300_000)
  // One huge line, 300,001 tiny ones, and lines that grow as HTML: 500 quotation marks with line
  // breaks take 5,000 characters, so ten such lines use up the 50,000.
  for (const lines of [[name], name.split('b'), Array<string>(1_000).fill('"\n'.repeat(500))]) {
    const { html = '' } = letter({ to: '', subject: name, fromName: name, lines, facts: [['Host', name]] })
    expect(html.length).toBeLessThan(300_000)
  }
  // About 4,500 characters as HTML in 120 lines: within both limits, so nothing may be cut.
  const recap = Array.from({ length: 120 }, (_, line) => `${line}: "What about the price?"`)
  expect(letter({ to: '', subject: 'Recap', lines: recap }).text).toBe(recap.join('\n\n'))
})
