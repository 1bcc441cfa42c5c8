import type { QuestionDraft } from '@/audience/questions/audience/submitAudienceQuestion'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

/** The questions that a host has not seen yet, for the tab. */
export const questionsTabStateOf = studioPart(() => createLiveRecord({ unread: 0 }))

/** What an attendee has typed and not asked: it stays while other tabs are open. */
export const typedQuestionOf = studioPart(() => createLive<Partial<QuestionDraft>>({}))
