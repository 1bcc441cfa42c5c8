import { OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import { isViewerId } from '@protocol/room/viewers'
import { computeLive } from '@/lib/live/computeLive'
import type { Live } from '@/lib/live/Live'
import { buildChatDirectory, findInDirectory, type ChatDirectory } from '../../directory/chatDirectory'
import { buildMentionCandidates, type MentionCandidate } from '../../directory/mentionCandidates'
import { findMentions, type ChatMention, type Mentioned } from '../mentions/mentions'
import { partnerOf, privateChannel, type ChatMessage } from '../messages/chatMessage'
import type { ChatSources } from './ChatSources'

const OXA: MentionCandidate = {
  id: OXA_PARTICIPANT_ID,
  name: 'Oxa',
  agoraUid: '',
  avatar: null,
  isAgent: true,
}

/** Who is who in the chat. It stays the same object until somebody comes, goes or is renamed. */
export interface ChatPeople {
  self: Mentioned
  /** Every id under which the viewer may have written or reacted. */
  ownIds: readonly string[]
  directory: ChatDirectory
  /** The others who are in the room, the assistant first for those who may ask her. */
  candidates: readonly MentionCandidate[]
}

/** The people of a chat, kept up to date. */
export const createChatPeople = ({ room, media, viewer }: ChatSources): Live<ChatPeople> =>
  computeLive(
    [room, media, viewer],
    () => [room.get().snapshot?.participants, room.get().chatHistory, media.get().participants, viewer.get()],
    (
      [snapshotParticipants, messages, tiles, { id, uid, name, commandsOxa }],
      before: ChatPeople | undefined,
    ) => {
      const known = {
        snapshotParticipants,
        localParticipantId: id,
        localAgoraUid: uid,
        localDisplayName: name,
      }
      const directory = buildChatDirectory({ ...known, liveParticipants: tiles, messages })
      const own = findInDirectory(directory, id)
      const people = {
        self: { id, name },
        ownIds: own ? [own.id, ...(own.aliasIds ?? [])] : [id],
        directory,
        candidates: [
          ...(commandsOxa ? [OXA] : []),
          ...buildMentionCandidates({ ...known, agoraParticipants: tiles }),
        ],
      }
      return before && JSON.stringify(before) === JSON.stringify(people) ? before : people
    },
  )

/**
 * The key of a conversation, with the main id of its person. A conversation with another device of
 * the viewer's own keeps its key.
 */
export function mainChannel({ directory, ownIds }: ChatPeople, channel: string): string {
  const person = findInDirectory(directory, partnerOf(channel))
  return person && !ownIds.includes(person.id) ? privateChannel(person.id) : channel
}

/** Whether the viewer wrote the message, on this page or another. */
export const isOwnMessage = ({ ownIds }: ChatPeople, { _own, userId }: ChatMessage): boolean =>
  !!_own || ownIds.includes(userId)

/** The mentions that the sender picked, or else the names that stand in the text. */
export const mentionsOf = (
  { directory, self }: ChatPeople,
  { mentions, message }: ChatMessage,
): ChatMention[] => (mentions?.length ? mentions : findMentions(message, [self, ...directory]))

/** Whether somebody else's message names the viewer. */
export const mentionsViewer = (people: ChatPeople, message: ChatMessage): boolean =>
  !isOwnMessage(people, message) && mentionsOf(people, message).some(({ id }) => people.ownIds.includes(id))

/** The name of whoever has this id; undefined for somebody unknown. */
export const nameOfId = ({ directory, self }: ChatPeople, id: string): string | undefined =>
  id === self.id ? self.name : findInDirectory(directory, id)?.name

/** Whether the other person of a private conversation is no longer in the room. */
export function hasPartnerLeft(people: ChatPeople, channel: string): boolean {
  const main = mainChannel(people, channel)
  const partner = partnerOf(channel)
  return (
    partner !== null &&
    // Attendees on the Viewer are on no list of the room's, and read their messages when they come back.
    !isViewerId(partner) &&
    partner !== OXA_PARTICIPANT_ID &&
    !people.candidates.some(({ id }) => mainChannel(people, privateChannel(id)) === main)
  )
}
