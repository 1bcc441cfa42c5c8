import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestPlatform, type TestPlatform } from '../../startTestPlatform'

let platform: TestPlatform
let token: string
beforeAll(async () => {
  platform = await startTestPlatform()
  token = await platform.signIn()
})
afterAll(() => platform.stop())

const use = (name: string, body: object) =>
  platform.call('POST', `/api/integrations/${name}`, { token, body })
const outbox = async () => (await platform.call('GET', '/local/outbox')).body

it('puts one mail for each receiver into the outbox, also while mail is held back', async () => {
  await use('send-email', { to: 'a@example.com, b@example.com', subject: 'Hello', body: 'Text' })
  expect(await outbox()).toMatchObject([
    { to: 'b@example.com', subject: 'Hello', text: 'Text' },
    { to: 'a@example.com' },
  ])
  await platform.call('POST', '/local/faults', { body: { switch: 'mail.captured', times: 1 } })
  const held = await use('send-email', { to: 'c@example.com', text: 'Later' })
  expect(held).toMatchObject({ status: 409, body: { code: 'STUDIO_MAIL_CAPTURED' } })
  expect(await outbox()).toHaveLength(3)
})

it('answers a language model’s question in the shape that was asked for', async () => {
  const schema = {
    type: 'object',
    properties: {
      title: { type: 'string' },
      options: { type: 'array', minItems: 2, items: { type: 'string' } },
      tone: { enum: ['calm', 'loud'] },
      seconds: { type: 'integer', minimum: 5 },
    },
  }
  const { body } = await use('invoke-llm', { prompt: 'A poll about tea', response_json_schema: schema })
  expect(JSON.parse(body.response)).toEqual({
    title: expect.stringContaining('tea'),
    options: [expect.any(String), expect.any(String)],
    tone: 'calm',
    seconds: 5,
  })
})

it('draws a picture whose words cannot become markup', async () => {
  const { body } = await use('generate-image', { prompt: '<script>alert(1)</script> at sea' })
  const picture = await (await fetch(body.image_url)).text()
  expect(picture).toContain('at sea')
  expect(picture).not.toContain('<script')
})
