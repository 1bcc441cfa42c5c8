/*
 * Asks two questions in a live room, one before and one after the webinar is tied to that room,
 * and checks that the later one is filed under the webinar and marks the registration of the
 * person who asked.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../../live/startLiveTest'
import { entityKind } from '../../workspace/entities/entityRules'

const test = startLiveTest()

it('files a question under the webinar that its room holds, and notes who asked', async () => {
  const token = await test.platform.signIn()
  const asHost = async (method: string, path: string, body?: object) =>
    (await test.platform.call(method, `/api/entities/${path}`, { body, token })).body
  const webinar = { title: 'Ask us', session_type: 'webinar', scheduled_start: '2099-01-01T10:00:00Z' }
  const { id } = await asHost('POST', 'scheduled-meeting', webinar)
  const email = 'gus@example.com'
  await asHost('POST', 'webinar-registration', { webinar_id: id, email })
  await test.host().enter()
  const gus = await test.page('Gus').enter()
  const ask = (question: string) =>
    test.platform.call('POST', '/api/entities/webinar-question', {
      body: { folder_id: 'demo', question, asker_name: 'Gus', asker_email: email },
      headers: { 'X-Halvo-Admission': gus.grant ?? '' },
    })

  await ask('Is this on?')
  // The first question reveals the room's stored id, which the next step needs.
  const [{ roomId }] = await asHost('GET', `webinar-question?asker_email=${email}`)
  // `followQuestions` finds the session by this field, so it must be set before the second
  // question.
  test.platform.records.of(entityKind('scheduled-meeting')).update(id, { heldInRoomId: roomId })
  await ask('Why?')
  // Array lengths must match too, so the first question must not appear here.
  expect(await asHost('GET', `webinar-question?folder_id=${id}&asker_email=${email}`)).toMatchObject([
    { question: 'Why?' },
  ])
  expect(await asHost('GET', `webinar-registration?folder_id=${id}`)).toMatchObject([{ askedQuestion: true }])
})
