/*
 * Builds the chat and its notice preferences for a studio. The chat works on the studio's own room
 * and media state, and gets a live description of the person who is using it. That description is
 * derived from several sources, because name, rights and presence can change during a session.
 */
import { createChatNotificationPreferences } from '@/audience/chat/notices/chatNotificationSettings'
import { Chat } from '@/audience/chat/store/Chat'
import { chatBlockOf } from '@/audience/chat/store/chatRights'
import type { ChatViewer } from '@/audience/chat/store/ChatSources'
import { oxaOf } from '../../assistant/oxaOf'
import { deriveLive } from '../../state/deriveLive'
import { isLeaving, type Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'

function readViewer(studio: Studio): ChatViewer {
  const { participantId, mediaUid, name, user } = studio.entry.get()
  const { snapshot, hostControls } = studio.room.get()
  const { role, canManage } = studio.role.get()
  // Participants are keyed by media uid. Before there is a snapshot, or when it lacks this person,
  // the name falls back to the one from the entry and the avatar to null.
  const own = snapshot?.participants[mediaUid]
  const oxa = oxaOf(studio).store.get()
  // `||` lets an empty name in the snapshot fall back too. Presence ends as soon as the person is
  // leaving or the session has ended, whichever comes first.
  return {
    id: participantId,
    uid: String(mediaUid),
    name: own?.name || name,
    avatar: own?.avatar ?? null,
    accountUserId: user?.id ?? null,
    commandsOxa: oxa.state !== null && oxa.canCommand,
    moderates: canManage,
    isPresent: !isLeaving(studio) && !studio.session.get().isEnded,
    block: chatBlockOf(role, hostControls),
  }
}

/** The Studio's chat. */
export const chatOf = studioPart((studio) => {
  const { entry, room, media, leaving, session } = studio
  return new Chat({
    room,
    media,
    viewer: deriveLive([entry, room, leaving, session, oxaOf(studio).store], () => readViewer(studio)),
  })
})

/** What in the chat should catch this person's attention. */
export const chatPreferencesOf = studioPart(({ entry }) =>
  createChatNotificationPreferences(entry.get().user?.id ?? null),
)
