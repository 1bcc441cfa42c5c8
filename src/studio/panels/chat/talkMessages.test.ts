/*
 * Checks that the messages handed to summaries begin with the present talk, judged by the server's
 * time of each message.
 */
import { expect, it } from 'vitest'
import { EMPTY_SNAPSHOT } from '@/realtime/room/client/state/RoomState'
import { createTestStudio } from '../../testing/createTestStudio'
import { talkMessagesOf } from './talkMessages'

it('gives summaries nothing of what earlier guests have written', () => {
  const say = (id: string, serverTs: number) => ({
    id,
    message: id,
    userId: 'gus',
    user: 'Gus',
    channel: 'Everyone',
    serverTs,
  })
  // Both messages come from the same user in the same channel, so only their times can tell them
  // apart.
  const chatHistory = [say('My divorce', 1_000), say('My debts', 3_000)]
  const { studio, room } = createTestStudio({ as: 'host', room: { chatHistory } })
  const read = () => talkMessagesOf(studio).map(({ message }) => message)
  expect(read()).toEqual(['My divorce', 'My debts'])
  // The talk now starts at 2,000: the message from 1,000 drops out and the one from 3,000 stays.
  room.patch({ snapshot: { ...EMPTY_SNAPSHOT, talkSince: 2_000 } })
  expect(read()).toEqual(['My debts'])
})
