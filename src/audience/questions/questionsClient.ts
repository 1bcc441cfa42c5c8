import type { QaQuestion } from '@protocol/room/questions'
import { apiRequest } from '@/lib/api/apiRequest'
import { EntityClient } from '@/lib/api/entityClient'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'

const questions = new EntityClient('WebinarQuestion')

const pathOf = (id: string) => `/entities/webinar-question/${encodeURIComponent(id)}`
/** People in a room need no account: their grant says who they are. */
const inRoom = (folderId: string) => ({ headers: admissionGrantHeaders(folderId) })

/** The start of the keys of a room's cached lists of questions. */
export const questionsKeyOf = (folderId: string) => ['webinar-questions', folderId] as const

/** What those who run a room do with its questions. Each call rejects when it fails. */
export const hostQuestionsClient = {
  list: (folderId: string, signal: AbortSignal) =>
    webinarsApi.getSessionQuestions<QaQuestion>(folderId, { signal, ...inRoom(folderId) }),
  update: (folderId: string, id: string, fields: object) =>
    apiRequest<QaQuestion>('PUT', pathOf(id), fields, inRoom(folderId)),
  remove: (folderId: string, id: string) => apiRequest('DELETE', pathOf(id), null, inRoom(folderId)),
}

export interface NewQuestion extends Pick<
  QaQuestion,
  'question' | 'asker_name' | 'asker_email' | 'anonymous'
> {
  viewerAdmissionToken?: string
}

/** What everybody in a room does with its questions. */
export const audienceQuestionsClient = {
  list: (folderId: string, options: { signal: AbortSignal; viewerAdmissionToken?: string }) =>
    webinarsApi.getAudienceQuestions<QaQuestion>(folderId, { ...options, ...inRoom(folderId) }),
  ask(folderId: string, question: NewQuestion) {
    const body = {
      folder_id: folderId,
      ...question,
      votes: 0,
      upvoted_by: [],
      status: 'pending',
      priority: 0,
    }
    return questions.create<Partial<QaQuestion>>(body, inRoom(folderId))
  },
  upvote: (folderId: string, id: string, voterId: string) =>
    apiRequest('POST', `${pathOf(id)}/upvote`, { voterId }, inRoom(folderId)),
}
