import type { QuestionDraft } from '@/audience/questions/audience/submitAudienceQuestion'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { deriveLive } from '../../state/deriveLive'
import { studioPart } from '../../state/studioPart'

/** The questions that a host has not seen yet. */
export const unreadQuestionsOf = studioPart(() => createLiveRecord({ unread: 0 }))

/** What the tab shows, and whether there is one: attendees have none in a session without questions. */
export const questionsTabStateOf = studioPart((studio) => {
  const { room, role } = studio
  const unread = unreadQuestionsOf(studio)
  return deriveLive([unread, room, role], () => ({
    ...unread.get(),
    isHidden: room.get().hostControls.questionsOff === true && !role.get().canManage,
  }))
})

/** What an attendee has typed and not asked: it stays while other tabs are open. */
export const typedQuestionOf = studioPart(() => createLive<Partial<QuestionDraft>>({}))
