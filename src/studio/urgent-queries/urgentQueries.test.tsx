import { expect, it, onTestFinished } from 'vitest'
import type { ChatMessage } from '@/audience/chat/messages/chatMessage'
import { chatPreferencesOf } from '../panels/chat/chatOf'
import { createTestStudio } from '../testing/createTestStudio'
import { followUrgentQueries, isUrgentText, urgentQueriesOf } from './UrgentQueries'

it.each([
  ["I can't hear you", true],
  ['No puedo escuchar nada', true],
  ['Preciso de ajuda', true],
  ['That was helpful, thanks', false],
  ["I can't wait to see it", false],
])('judges "%s"', (words, isUrgent) => expect(isUrgentText(words)).toBe(isUrgent))

it('queues only new urgent messages of others, and lets go of those that are deleted or cleared', () => {
  const said = (id: string, fields?: object) =>
    ({ id, userId: 'gus', message: 'Urgent!', serverTs: id.length, ...fields }) as ChatMessage
  const { studio, room } = createTestStudio({ as: 'host', room: { chatHistory: [said('old')] } })
  const mounted = new AbortController()
  onTestFinished(() => mounted.abort())
  followUrgentQueries(studio, mounted.signal)
  const queued = () =>
    urgentQueriesOf(studio)
      .get()
      .map(({ id }) => id)
  expect(chatPreferencesOf(studio).get().urgentQueries).toBe(true)

  const quiet = [
    said('old'),
    said('own', { userId: 'me' }),
    said('replay', { _historyReplay: true }),
    said('oxa', { isOxa: true }),
  ]
  room.patch({ chatHistory: [...quiet, said('first'), said('second')] })
  expect(queued()).toEqual(['first', 'second'])
  room.patch({ chatHistory: [...quiet, said('first', { isDeleted: true }), said('second')] })
  expect(queued()).toEqual(['second'])
  room.patch({ chatHistory: [] })
  expect(queued()).toEqual([])
})
